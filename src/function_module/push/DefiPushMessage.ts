import { StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import { type Source, StoredModel, take } from '@nk/blockchain/model'

type MessageRecord = NewRecord<'PushDeFiMessageMgr'>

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
  setHaveRead(HadRead = true): void {
    this.HadRead = HadRead
    this.updatePureProperty({ HadRead })
  }
}
