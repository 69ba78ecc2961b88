import { APP_EVENT, sendAppEvent } from '@core/events'
import { StoreMgr } from '@core/globals'
import { DAY, MINUTE } from '@core/spans'
import { Tools } from '@core/tools'
import { ask, fresh, type Source } from '@nk/blockchain/model'
import { DefiPushMessage, messageClient } from './DefiPushMessage'
import type { DefiPushMessageNetwork, MessagePage } from './DefiPushMessageNetwork'

const POLLING = 2 * MINUTE
const SCREENFUL = 7
const KEPT_FOR = 30 * DAY

const isOld = ({ PublishTime }: DefiPushMessage) => Date.now() - PublishTime > KEPT_FOR

/** The messages of the products, newest first. */
export class DefiPushMessageMgr {
  Messages: DefiPushMessage[] = []
  TransListUpdateTime: number | null = null
  private CycleUpdateMsgTimer: ReturnType<typeof setInterval> | null = null
  private DefiMessageNetwork: DefiPushMessageNetwork | null = null
  private restoring: Promise<unknown> | null = null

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
  /** For the end of a list. One that doesn't fill the screen has no older messages. */
  getNextPushMessages(): Promise<DefiPushMessage[]> {
    return this.Messages.length < SCREENFUL ? this.getPushMessageList() : this.getMorePushMessageList()
  }
  private load(operation: 'getPushNotifyMessageList' | 'getMorePushNotifyMessageList'): Promise<DefiPushMessage[]> {
    const remembered = () => this.Messages
    return fresh(this, 'TransListUpdateTime', 1000, 500, remembered, async () => {
      await this.restore() // else what was read would come back as unread
      const network = (this.DefiMessageNetwork ??= await messageClient())
      const request = { currentMessageList: this.Messages }
      const { messageList } = await ask<MessagePage>((callback) => network[operation](request, callback))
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
      message.HadRead = isOld(message) // the last start has dropped it, and whether it was read
      message.saveToDataBase()
      this.Messages.push(message)
    }
    this.Messages.sort((a, b) => b.PublishTime - a.PublishTime)
  }

  /** Loads the stored messages, once. Never rejects. */
  async restore(): Promise<void> {
    await (this.restoring ??= this.loadSavedMessage().catch((error: unknown) =>
      console.log('load DeFi push message error: ', error),
    ))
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
