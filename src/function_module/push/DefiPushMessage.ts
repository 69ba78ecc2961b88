import { DeFiBusinessUtil, StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import { ask, type Source, StoredModel, take } from '@nk/blockchain/model'
import type { MessageInfo } from './DefiPushMessageNetwork'

type MessageRecord = NewRecord<'PushDeFiMessageMgr'>

/** The client's code comes with the first request: the first screen has no use for it. */
export async function messageClient() {
  const { DefiPushMessageNetwork } = await import('./DefiPushMessageNetwork')
  return new DefiPushMessageNetwork(DeFiBusinessUtil.DeFiPushMessageAPIUrl)
}

/** News of a product. */
export class DefiPushMessage extends StoredModel<MessageRecord> {
  declare MessageID: string | null
  declare PublishTime: number
  declare BriefIntro: string
  declare DetailInfo: string
  declare HadRead: boolean
  readonly MessageType = 'BusinessDeFiMessage'

  protected override setDefaults(): void {
    Object.assign(this, { MessageID: null, PublishTime: 0, BriefIntro: '', DetailInfo: '', HadRead: false })
  }
  override initWithSourceData(source: Source<MessageRecord>): void {
    take(this, source, 'MessageID', 'PublishTime', 'BriefIntro', 'DetailInfo', 'HadRead')
  }

  override get DBKey(): string | null {
    return this.MessageID && `${this.MessageID}@DefiPushMessage`
  }
  protected override get store() {
    return StoreMgr.PushDeFiMessageMgr
  }
  protected override record(): MessageRecord | null {
    const { DBKey: CompositeKey, MessageID, PublishTime, BriefIntro, DetailInfo, HadRead } = this
    return CompositeKey && MessageID ? { CompositeKey, MessageID, PublishTime, BriefIntro, DetailInfo, HadRead } : null
  }

  updateMessageByInfo(info: Source<MessageRecord>): void {
    if (info.MessageID !== this.MessageID) return
    take(this, info, 'PublishTime', 'BriefIntro', 'DetailInfo')
    this.saveToDataBase()
  }
  /** A failure changes nothing. */
  async updateMessageFromNetwork(): Promise<void> {
    try {
      const client = await messageClient()
      const info = await ask<MessageInfo | null>((done) => client.getPushNotifyMessage(this.MessageID ?? '', done))
      if (info) this.updateMessageByInfo(info)
    } catch (error) {
      console.log('update DeFi push message error: ', error)
    }
  }
  setHaveRead(HadRead = true): void {
    this.HadRead = HadRead
    this.updatePureProperty({ HadRead })
  }
}
