import { _t } from '@core/globals'
import { LIMIT } from '@core/spans'
import { reasonOf, Tools } from '@core/tools'
import { platform } from '@platform'
import type { Tag } from '../../../platform/nfc'

export interface Detection {
  /** "error" after a failed read. */
  readonly NFCID: string
  readonly text: string
  readonly failure?: unknown
}

const isNamed = (failure: unknown, name: string) => failure instanceof DOMException && failure.name === name
/** The wait for a tag was given up, which needs no message. */
export const isGivenUp = (failure: unknown): boolean => isNamed(failure, 'AbortError')
export const isUnreadable = (failure: unknown): boolean => isNamed(failure, 'DataError')

/** Reads and writes the one text record of a key card. One action runs at a time: the next ends the one before. */
export class nfcManager {
  /** As `isSupported` has last found. */
  supported = false
  private session: AbortController | null = null
  private tag: Tag | null = null

  get supportWriting(): boolean {
    return this.supported && !platform.nfc.isReadOnly
  }
  async isSupported(): Promise<boolean> {
    return (this.supported = await platform.nfc.isSupported())
  }
  stop(): void {
    this.stopNDEFAction()
  }

  /** The handler gets nothing once the detection was stopped. */
  startDetection(handler: (result: Detection) => void): void {
    const reading = this.readNDEFText()
    const { session } = this
    const tell = (result: Detection) => this.session === session && handler(result)
    reading.then(
      ({ nfcID, text }) => tell({ NFCID: nfcID, text }),
      (failure: unknown) => tell({ NFCID: 'error', text: '', failure }),
    )
  }
  stopDetection(): void {
    this.stopNDEFAction()
  }

  /** Waits for a tag, which stays connected for a write. */
  async readNDEFText(): Promise<{ nfcID: string; text: string }> {
    this.stopNDEFAction()
    const { signal } = (this.session = new AbortController())
    const tag = await platform.nfc.connect(signal)
    signal.throwIfAborted()
    this.tag = tag
    return { nfcID: tag.id, text: tag.text }
  }

  /**
   * A browser waits for a tag to write, and doesn't say which one it wrote. So the tag is asked for right before: another
   * card that has come meanwhile would lose its wallet. And it is a success only once the same tag has shown the text.
   */
  async writeNDEFText(text: string): Promise<void> {
    const { tag, session } = this
    if (!tag || !session) throw new Error(_t('nfcManager.notWritten'))
    const sameTag = async () => {
      const held = await platform.nfc.connect(session.signal)
      if (held.id !== tag.id) throw new Error(_t('nfcManager.notWritten'))
      return held
    }
    const write = async () => {
      const held = await sameTag()
      await held.write(text).catch((error: unknown) => {
        throw isGivenUp(error) ? error : new Error(`${_t('nfcManager.notWritten')}: ${reasonOf(error)}`)
      })
      return sameTag()
    }
    const written = await Tools.timeoutForPromise(write(), LIMIT.patient)
    if (written.text !== text) throw new Error(_t('nfcManager.notWritten'))
  }

  stopNDEFAction(): void {
    this.session?.abort()
    this.session = this.tag = null
  }

  setAlertMessage(text: string, isOk = true): void {
    platform.nfc.setMessage?.(text, isOk)
  }
}

export const NFCManager = new nfcManager()
