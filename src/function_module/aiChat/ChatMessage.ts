import { StoreMgr } from '@core/globals'
import type { Fields } from '@core/httpRequest'
import { Tools } from '@core/tools'
import { StoredModel } from '@nk/blockchain/model'
import type { NewRecord } from '@store/storeMgr'
import { resultOf, type Callback } from './CertificateHttpRequest'
import { ChatNetwork, type Receipt, type Repeat } from './ChatNetwork'
import { CHATTYPE, MessageInfo, SEND_STATE, takeFilled } from './records'
import type { SocialProperties } from './userAccountNetwork'

type Stored = NewRecord<'ChatMessageMgr'>
const fields = ['ChatId', 'MessageId', 'Type', 'State', 'SenderUid', 'RecipientUid', 'SendTime', 'MUId'] as const

/** A text, a red packet or an NFT transfer. */
export class ChatMessage extends StoredModel<Stored> {
  declare ChatId: string
  /** The service's id; a random one until the service has answered. */
  declare MessageId: string
  declare Type: number
  /** 0: not read yet. */
  declare State: number
  declare SenderUid: string
  declare RecipientUid: string
  declare SendTime: number | null
  declare MessageInfo: MessageInfo
  /** Made by the sender's phone, so that a message whose answer was lost can be found on the service. */
  declare MUId: string

  // For a list of messages to draw; never stored
  declare _id: string
  declare text?: string
  declare image?: string
  declare createdAt: number | null
  declare user: { _id: string }
  declare userInfo?: Partial<SocialProperties>
  declare WaitAi?: number

  declare private client?: ChatNetwork

  static sortCompare = (a: ChatMessage, b: ChatMessage): number => (b.SendTime ?? 0) - (a.SendTime ?? 0)

  protected override setDefaults(): void {
    this.ChatId = this.MessageId = this.SenderUid = this.RecipientUid = this.MUId = ''
    this.Type = this.State = 0
    this.SendTime = null
    this.MessageInfo = new MessageInfo()
    this.show()
  }

  override initWithSourceData(source: Partial<Stored>): void {
    this.take(source)
    this.show('////')
  }

  private take(source: Partial<Stored>) {
    takeFilled<ChatMessage, (typeof fields)[number]>(this, source, ...fields)
    const content = Tools.JSONParse<MessageInfo>(source.MessageInfo)
    if (content) this.MessageInfo = new MessageInfo(content)
  }

  /** Sets the fields that are drawn. `image` marks what is no text. */
  show(image?: string): void {
    const isText = this.Type === CHATTYPE.TEXT
    this._id = this.MUId
    this.createdAt = this.SendTime
    this.user = { _id: this.SenderUid }
    this.text = isText ? this.MessageInfo.Content : undefined
    this.image = isText ? undefined : image
  }

  protected override get store() {
    return StoreMgr.ChatMessageMgr
  }
  override get DBKey(): string | null {
    return this.MUId || null
  }
  protected override record(): Stored | null {
    const { ChatId, MessageId, Type, State, SenderUid, RecipientUid, SendTime, MUId } = this
    if (!ChatId) return null
    const content = { MessageInfo: JSON.stringify(this.MessageInfo) }
    return { CompositeKey: MUId, ChatId, MessageId, Type, State, SenderUid, RecipientUid, SendTime, ...content, MUId }
  }

  get isSent(): boolean {
    return this.MessageInfo.SendState === SEND_STATE.SENT
  }
  private get network(): ChatNetwork {
    return (this.client ??= new ChatNetwork())
  }

  updateChatMessageWithInfo(info: Partial<Stored>): void {
    this.take(info)
    this.updatePureProperty({ ...info })
  }

  updateMessageInfoState(state: string): void {
    this.MessageInfo.SendState = state
    this.updatePureProperty({ MessageInfo: JSON.stringify(this.MessageInfo) })
  }

  updateDataFromSend({ messageId, muid }: Receipt): void {
    this.MessageId = messageId
    this._id = muid
    this.MessageInfo.SendState = SEND_STATE.SENT
    this.updatePureProperty({ MessageId: messageId, MessageInfo: JSON.stringify(this.MessageInfo) })
  }

  /** @param info what the service learns of a red packet or an NFT transfer */
  sendMessage(info: Fields = {}): Promise<this> | undefined {
    const addressed = { ...info, muid: this.MUId, recipientUid: this.RecipientUid }
    if (this.Type === CHATTYPE.TEXT) return this.sendTextMessage()
    if (this.Type === CHATTYPE.REDPACKET) return this.sendRedPacketMessage(addressed)
    return this.Type === CHATTYPE.NFTTRANSFER ? this.sendNftRedPacketMessage(addressed) : undefined
  }
  sendTextMessage(): Promise<this> {
    return this.send(CHATTYPE.TEXT, (done) =>
      this.network.sendText(this.RecipientUid, this.text ?? '', this.MUId, done),
    )
  }
  sendRedPacketMessage(info: Fields): Promise<this> {
    return this.send(CHATTYPE.REDPACKET, (done) => this.network.sendRedPacket(info, done))
  }
  sendNftRedPacketMessage(info: Fields): Promise<this> {
    return this.send(CHATTYPE.NFTTRANSFER, (done) => this.network.sendNftRedPacket(info, done))
  }

  private async send(kind: number, request: (done: Callback<Receipt>) => void): Promise<this> {
    try {
      this.updateDataFromSend(await (this.Type === kind ? resultOf(request) : Promise.reject('未实现')))
      return this
    } catch (failure) {
      this.updateMessageInfoState(SEND_STATE.FAILED)
      throw failure
    }
  }

  /** Whether the service has the message after all; then it counts as sent. Rejects with false. */
  async isMessageRepeat(): Promise<boolean> {
    const asked = resultOf<Repeat>((done) => this.network.getMessageRepeat(this.ChatId, this.MUId, done))
    const { isRepeat, messageId } = await asked.catch(() => Promise.reject(false))
    if (!isRepeat) return false
    this.MessageId = messageId
    this.MessageInfo.SendState = SEND_STATE.SENT
    this.SendTime = Date.now()
    this.updatePureProperty({ ...this.record() })
    return true
  }

  readMessage(): Promise<boolean> {
    if (this.State !== 0) return Promise.resolve(false)
    return new Promise((resolve) => this.network.readMessage(this.MessageId, ({ error }) => resolve(!error)))
  }

  async acceptRedPacket(): Promise<void> {
    await resultOf((done) => this.network.acceptRedPacket(this.MessageId, done))
  }
  async refuseRedPacket(): Promise<void> {
    await resultOf((done) => this.network.refuseRedPacket(this.MessageId, done))
  }
  async acceptNftRedPacket(): Promise<void> {
    await resultOf((done) => this.network.acceptNftRedPacket(this.MessageId, done))
  }
  async refuseNftRedPacket(): Promise<void> {
    await resultOf((done) => this.network.refuseNftRedPacket(this.MessageId, done))
  }

  /** Resolves with the assistant's answer. */
  sendAIMessage(): Promise<string> {
    return resultOf((done) => this.network.sendAIMessage(this.text ?? '', done))
  }
}
