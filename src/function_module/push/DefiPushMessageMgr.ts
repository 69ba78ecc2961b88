import { APP_EVENT, sendAppEvent } from '@core/events'
import { StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { ask, type Callback, fresh, type Source } from '@nk/blockchain/model'
import { DefiPushMessage } from './DefiPushMessage'

type Request = { readonly currentMessageList: readonly DefiPushMessage[] }
type Answer = { readonly messageList: readonly Source[] }
/** The client of the server that has the messages. */
export interface MessageSource {
  getPushNotifyMessageList(request: Request, callback: Callback<Answer>): void
  getMorePushNotifyMessageList(request: Request, callback: Callback<Answer>): void
}

const POLLING = 120_000
const KEPT_FOR = 30 * 24 * 3600 * 1000

const isOld = ({ PublishTime }: DefiPushMessage) => Date.now() - PublishTime > KEPT_FOR

/** The messages of the products, newest first. */
export class DefiPushMessageMgr {
  Messages: DefiPushMessage[] = []
  TransListUpdateTime: number | null = null
  private CycleUpdateMsgTimer: ReturnType<typeof setInterval> | null = null

  constructor(readonly DefiMessageNetwork: MessageSource | null) {}

  get unreadMessageCount(): number {
    return this.Messages.filter(({ HadRead }) => !HadRead).length
  }
  messageInSaveList(id: unknown): DefiPushMessage | null {
    return this.Messages.find(({ MessageID }) => MessageID === id) ?? null
  }

  startPollingMessage(): void {
    if (this.CycleUpdateMsgTimer) return console.log('Error. Timer is duplicate create!')
    const update = () =>
      this.getPushMessageList().catch((error: unknown) => console.log('get DeFi push message error: ', error))
    this.CycleUpdateMsgTimer = Tools.runInterval(update, POLLING)
  }
  stopPollingMessage(): void {
    if (this.CycleUpdateMsgTimer) clearInterval(this.CycleUpdateMsgTimer)
    this.CycleUpdateMsgTimer = null
  }

  getPushMessageList(): Promise<DefiPushMessage[]> {
    return this.load('getPushNotifyMessageList')
  }
  getMorePushMessageList(): Promise<DefiPushMessage[]> {
    return this.load('getMorePushNotifyMessageList')
  }
  private load(operation: keyof MessageSource): Promise<DefiPushMessage[]> {
    const remembered = () => this.Messages
    return fresh(this, 'TransListUpdateTime', 1000, 500, remembered, async () => {
      const network = this.DefiMessageNetwork
      if (!network) throw new Error('No push message server')
      const request = { currentMessageList: this.Messages }
      const { messageList } = await ask<Answer>((callback) => network[operation](request, callback))
      this.merge(messageList)
      sendAppEvent(APP_EVENT.getDefiNewPushMessage, this.Messages)
      return this.Messages
    })
  }
  private merge(infos: readonly Source[]): void {
    for (const info of infos) {
      const known = this.messageInSaveList(info.MessageID)
      if (known) {
        known.updateMessageByInfo(info)
        continue
      }
      const message = new DefiPushMessage(info)
      message.saveToDataBase()
      this.Messages.push(message)
    }
    this.Messages.sort((a, b) => b.PublishTime - a.PublishTime)
  }

  async loadSavedMessage(): Promise<DefiPushMessage[]> {
    if (this.Messages.length > 0) throw new Error('load message after Messages init!!!')
    const saved = StoreMgr.PushDeFiMessageMgr.getAllMessage().map((record) => new DefiPushMessage(record))
    this.Messages = saved.filter((message) => !isOld(message))
    Tools.runDelay(() => {
      for (const message of saved) if (isOld(message)) message.removeFromDataBase()
    }, 5000)
    return this.Messages
  }

  async deleteMessage({ MessageID }: DefiPushMessage): Promise<{ error: boolean; message: string }> {
    const message = this.messageInSaveList(MessageID)
    if (!message) return { error: true, message: 'Can not found message in local list' }
    this.Messages = this.Messages.filter((other) => other !== message)
    message.removeFromDataBase()
    return { error: false, message: 'Delete success' }
  }
}
