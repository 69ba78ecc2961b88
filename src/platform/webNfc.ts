import type { Tag } from './nfc'

// Web NFC is in Chrome on Android alone, and not in the compiler's types

interface Reading {
  readonly serialNumber: string
  readonly message: { readonly records: readonly { recordType: string; encoding?: string; data?: DataView }[] }
}
interface Reader {
  addEventListener(type: 'reading' | 'readingerror', listener: (event: Reading) => void): void
  scan(options: { signal: AbortSignal }): Promise<void>
  write(text: string, options: { signal: AbortSignal }): Promise<void>
}
declare const NDEFReader: new () => Reader

/** In milliseconds: a tag that is there takes less. */
const WRITE_TIME = 5000

const idOf = ({ serialNumber }: Reading) => serialNumber.replaceAll(':', '').toLowerCase()

function textOf({ message }: Reading): string {
  const record = message.records.find(({ recordType }) => recordType === 'text')
  return record?.data ? new TextDecoder(record.encoding).decode(record.data) : ''
}

/** The first use asks for a permission, which the browser does only right after a tap. */
const lacksTap = (error: unknown) =>
  error instanceof DOMException && error.name === 'NotAllowedError' && !navigator.userActivation.isActive

export function connect(signal: AbortSignal): Promise<Tag> {
  return new Promise((resolve, reject) => {
    signal.throwIfAborted()
    signal.addEventListener('abort', () => reject(signal.reason))
    const reader = new NDEFReader()
    let lastSeen: string
    reader.addEventListener('reading', (reading) => {
      const id = (lastSeen = idOf(reading))
      // The browser writes to whichever tag is there, or comes next
      const write = async (text: string) => {
        signal.throwIfAborted()
        if (lastSeen !== id) throw new Error('Another card is at the phone')
        const life = new AbortController()
        signal.addEventListener('abort', () => life.abort(signal.reason))
        setTimeout(() => life.abort(new Error('The card has left')), WRITE_TIME)
        await reader.write(text, { signal: life.signal })
      }
      resolve({ id, text: textOf(reading), write })
    })
    reader.addEventListener('readingerror', () => reject(new DOMException('The tag cannot be read', 'DataError')))
    reader.scan({ signal }).catch((error: unknown) => {
      reject(lacksTap(error) ? new DOMException('No tap came before', 'AbortError') : error)
    })
  })
}
