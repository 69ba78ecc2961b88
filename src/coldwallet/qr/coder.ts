import type { WalletType } from '@nk/blockchain/chain/registry'
import type { WalletToBind } from './bind'
import type { DeviceService } from './cold'
import { readFrame, type Frame } from './frame'

export { NorvikQRCodeAction } from './protocol'

/** What became of a scanned page. */
export const NorvikQRCodePagingInfo = {
  ERR_INVALID_MESSAGE_FORMAT: 'ERR_INVALID_MESSAGE_FORMAT',
  ERR_INVALID_MESSAGE_ID: 'ERR_INVALID_MESSAGE_ID',
  ERR_MISSING_PRE_INFORMATION: 'ERR_MISSING_PRE_INFORMATION',
  ERR_DIFFERENT_TOTAL_PAGE_IN_ONE_MESSAGE: 'ERR_DIFFERENT_TOTAL_PAGE_IN_ONE_MESSAGE',
  ERR_INCORRECT_ORDER: 'ERR_INCORRECT_ORDER',
  SUCCESS_RECEIVE_AND_NEED_NEXT_PAGE: 'SUCCESS_RECEIVE_AND_NEED_NEXT_PAGE',
  FINISH_RECEIVE_MESSAGE: 'FINISH_RECEIVE_MESSAGE',
} as const
const INFO = NorvikQRCodePagingInfo

/** All pages of a message, joined. */
export interface Message {
  version: number
  walletType: WalletType | null
  walletID: string
  rawStr: string
}

/** The message that is being collected, and the number of the page that it needs next. */
export interface Progress {
  walletID: string
  messageID: string
  isSupportBle: boolean
  needNumber: number
}

type Finished = typeof INFO.FINISH_RECEIVE_MESSAGE
type Refused = typeof INFO.ERR_INVALID_MESSAGE_FORMAT | typeof INFO.ERR_INVALID_MESSAGE_ID
export type PageResult =
  | { message: Finished; data: Message }
  | { message: Refused; data: null }
  | { message: Exclude<keyof typeof INFO, Finished | Refused>; data: Progress }

/** A message's payload after reading. Screens branch on the action. */
export interface ParsedMessage {
  walletType: WalletType
  version: number
  walletID?: string
  action?: string | null
  function?: string
  data?: unknown
}

/** A payload as the records of this app. */
export type Localized = WalletToBind | DeviceService

/** Reads what stands in the messages of one kind of wallet. */
interface MessageReader {
  parseData(message: Message): ParsedMessage | null
  /** Turns a payload into this app's own records. */
  localizationCSWalletQRCode?(payload: ParsedMessage): Promise<Localized> | null
}
/** Filled by `readers.ts`. */
export const readers: Partial<Record<WalletType, MessageReader>> = {}

/** Joins the pages of one message after another. Each scanner has its own. */
export class NorvikQRCoder {
  private pages: Frame[] = []

  isNorvikQRCode(text: string): boolean {
    return readFrame(text) !== null
  }

  decodeQRCodeString(text: string): PageResult {
    const frame = readFrame(text)
    if (!frame) return { message: INFO.ERR_INVALID_MESSAGE_FORMAT, data: null }
    if (frame.currentPage === 1 && frame.msgID !== this.pages[0]?.msgID) this.pages = []
    const first = this.pages[0] ?? frame
    const progress = (message: Exclude<keyof typeof INFO, Finished | Refused>): PageResult => ({
      message,
      data: {
        walletID: first.walletID,
        messageID: first.msgID,
        isSupportBle: first.isSupportBle,
        needNumber: this.pages.length + 1,
      },
    })
    if (this.pages.length === 0 && frame.currentPage > 1) return progress(INFO.ERR_MISSING_PRE_INFORMATION)
    if (frame.msgID !== first.msgID) return { message: INFO.ERR_INVALID_MESSAGE_ID, data: null }
    if (frame.totalPage !== first.totalPage) return progress(INFO.ERR_DIFFERENT_TOTAL_PAGE_IN_ONE_MESSAGE)
    if (frame.currentPage !== this.pages.length + 1) return progress(INFO.ERR_INCORRECT_ORDER)

    this.pages.push(frame)
    if (frame.currentPage < frame.totalPage) return progress(INFO.SUCCESS_RECEIVE_AND_NEED_NEXT_PAGE)
    const rawStr = this.pages.map((page) => page.data).join('')
    this.pages = []
    const { version, walletType, walletID } = first
    return { message: INFO.FINISH_RECEIVE_MESSAGE, data: { version, walletType, walletID, rawStr } }
  }

  static parseData(message: Message): ParsedMessage | null {
    return (message.walletType && readers[message.walletType]?.parseData(message)) ?? null
  }

  static async localizationCSWalletQRCode(payload: ParsedMessage | null): Promise<Localized> {
    const result = payload && readers[payload.walletType]?.localizationCSWalletQRCode?.(payload)
    if (!result) throw new Error('This code holds nothing to take over')
    return result
  }
}
