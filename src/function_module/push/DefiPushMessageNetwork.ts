import { _t, DeFiBusinessUtil } from '@core/globals'
import { type Fields, HttpRequestBase } from '@core/httpRequest'
import { answer, ask, type Callback, RefusedError } from '@nk/blockchain/model'

export type MessageInfo = Readonly<Record<'MessageID' | 'BriefIntro' | 'DetailInfo', string> & { PublishTime: number }>
/** The held messages, newest first. */
type Held = { readonly currentMessageList?: readonly { readonly MessageID: string | null }[] }
export type MessagePage = { readonly messageList: readonly MessageInfo[] }

const PAGE_SIZE = 50
const NO_MESSAGES = 1000
/** By the server's `type`. */
const titles = ['belowThreshold', 'startAuction', 'hadSold', 'recoveryOwnership'] as const

/** The client of the server that has the messages of DeFi products. */
export class DefiPushMessageNetwork extends HttpRequestBase {
  constructor(readonly API_URL: string) {
    super()
  }

  static _messageTitleFromType(type: unknown): string {
    const title = titles.find((_, number) => String(number) === String(type))
    return title ? _t(`PushMessagePage.${title}`) : String(type ?? '')
  }
  static decodeMessageData(item: unknown): MessageInfo | null {
    if (!item) return null
    const { id, update_time, type, push_content }: Fields = Object(item)
    const MessageID = typeof id === 'string' || typeof id === 'number' ? String(id) : ''
    const PublishTime = Number(update_time)
    if (!MessageID || !Number.isSafeInteger(PublishTime) || PublishTime <= 0) {
      console.log('error: a message without its id or time')
      return null
    }
    const DetailInfo = typeof push_content === 'string' ? push_content : ''
    return { MessageID, PublishTime, BriefIntro: this._messageTitleFromType(type), DetailInfo }
  }
  static decodeMessageListData(items: unknown): MessageInfo[] {
    const page: unknown[] = Array.isArray(items) ? items.slice(0, PAGE_SIZE) : [] // hundreds of thousands would stop the app
    return page.flatMap((item) => this.decodeMessageData(item) ?? [])
  }

  getPushNotifyMessageList({ currentMessageList }: Held, callback: Callback<MessagePage>): void {
    answer(callback, this.page(currentMessageList?.[0]?.MessageID, 'asc'))
  }
  getMorePushNotifyMessageList({ currentMessageList }: Held, callback: Callback<MessagePage>): void {
    answer(callback, this.page(currentMessageList?.at(-1)?.MessageID, 'desc'))
  }
  getPushNotifyMessage(id: string, callback: Callback<MessageInfo | null>): void {
    const item = this.post(DeFiBusinessUtil.getDeFiPushMessageDetailUrlParams(id), [200])
    answer(
      callback,
      item.then((data) => DefiPushMessageNetwork.decodeMessageData(data)),
    )
  }

  private async page(id: string | null | undefined, direction: 'asc' | 'desc'): Promise<MessagePage> {
    const fields = DeFiBusinessUtil.getDeFiPushMessageListUrlParams({
      pageSize: PAGE_SIZE,
      ...(id && { id, direction }),
    })
    return { messageList: DefiPushMessageNetwork.decodeMessageListData(await this.post(fields, [200, NO_MESSAGES])) }
  }

  private async post(data: Fields | null, goodCodes: readonly unknown[]): Promise<unknown> {
    if (!data) throw new RefusedError('Error: not enough params to update!')
    const reply = await ask<Fields | null>((callback) =>
      this.pushRequest({ model: 'POST', url: this.API_URL, data, callback }),
    )
    if (!goodCodes.includes(reply?.code)) throw new RefusedError(String(reply?.message ?? _t('common.unclearAnswer')))
    return reply?.data
  }
}
