import { RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { StoredModel } from '@nk/blockchain/model'
import type { NewRecord } from '@store/storeMgr'
import { messageOf, resultOf } from './CertificateHttpRequest'
import { ChatMessage } from './ChatMessage'
import { ChatNetwork, MESSAGE_PAGE } from './ChatNetwork'
import { CHATTYPE, MessageInfo, SEND_STATE, takeFilled, type MessageRecord } from './records'
import type { SocialProperties } from './userAccountNetwork'

type Stored = NewRecord<'ChatMgr'>
type KeyList = 'MessagesKeyList' | 'FailMessagesKeyList'
/** Content and keys may also be given as they are in memory. */
export type ChatUpdate = Partial<Omit<Stored, 'LatestMessage' | 'MessagesKeyList'>> & {
  LatestMessage?: string | MessageInfo | null
  MessagesKeyList?: string | readonly string[]
}

const WAIT_ID = 'chatAiwaitmessageid'
const ASSISTANT = 'Robot001'

export function keysOf(text: string | null | undefined): string[] | null {
  const keys = Tools.JSONParse(text)
  return Array.isArray(keys) ? keys.filter((key) => typeof key === 'string') : null
}
const asText = (value: unknown) => (typeof value === 'string' ? value : value ? JSON.stringify(value) : undefined)
const keyOf = ({ MUId }: ChatMessage) => MUId

/** Stored chats and messages, in the order of their keys. A key without a record is passed over. */
export const MessageMgr = {
  chatsWithKeyList: (keys: readonly string[]): Chat[] =>
    keys.flatMap((key) => StoreMgr.ChatMgr.get(key) ?? []).map((record) => new Chat(record)),
  chatMessagesWithKeyList: (keys: readonly string[]): ChatMessage[] =>
    keys
      .flatMap((key) => StoreMgr.ChatMessageMgr.checkoutChatMessageById(key) ?? [])
      .map((record) => new ChatMessage(record)),
}

/** A conversation with another user or with the assistant. Its lists have the newest message first. */
export class Chat extends StoredModel<Stored> {
  declare ChatId: string
  declare OppositeUid: string
  declare UpdateTime: number
  declare Unread: boolean
  declare LatestMessageType: number
  declare LatestMessage: MessageInfo
  declare MessagesKeyList: string[]
  declare FailMessagesKeyList: string[]
  Messages: ChatMessage[] = []
  FailMessages: ChatMessage[] = []

  /** Fixed here: an answer that comes after a log-out must not land in the next user's chats. */
  private readonly owner = RedEvave.AiChat?.CurrentUser?.SocialProperties?.UID ?? ''
  private readonly network = new ChatNetwork()

  constructor(source?: Partial<Stored>) {
    super(source)
    void this.OppositeInfo
  }

  protected override setDefaults(): void {
    this.ChatId = this.OppositeUid = ''
    this.UpdateTime = this.LatestMessageType = 0
    this.Unread = false
    this.LatestMessage = new MessageInfo()
    this.MessagesKeyList = []
    this.FailMessagesKeyList = []
  }

  override initWithSourceData(source: Partial<Stored>): void {
    takeFilled<Chat, 'ChatId' | 'OppositeUid' | 'UpdateTime'>(this, source, 'ChatId', 'OppositeUid', 'UpdateTime')
    this.Unread = source.Unread ?? this.Unread
    this.LatestMessageType = source.LatestMessageType ?? this.LatestMessageType
    const content = Tools.JSONParse<MessageInfo>(source.LatestMessage)
    if (content) this.LatestMessage = new MessageInfo(content)
    this.MessagesKeyList = keysOf(source.MessagesKeyList) ?? this.MessagesKeyList
    this.FailMessagesKeyList = keysOf(source.FailMessagesKeyList) ?? this.FailMessagesKeyList
  }

  protected override get store() {
    return StoreMgr.ChatMgr
  }
  override get DBKey(): string | null {
    return this.ChatId ? `${this.owner}@${this.ChatId}` : null
  }
  protected override record(): Stored {
    const { ChatId, OppositeUid, UpdateTime, Unread, LatestMessageType } = this
    return {
      CompositeKey: this.DBKey ?? '',
      ChatId,
      OppositeUid,
      UpdateTime,
      Unread,
      LatestMessageType,
      LatestMessage: JSON.stringify(this.LatestMessage),
      MessagesKeyList: JSON.stringify(this.MessagesKeyList),
      FailMessagesKeyList: JSON.stringify(this.FailMessagesKeyList),
    }
  }
  override removeFromDataBase(): boolean {
    if (this.DBKey) this.cleanAllMessage()
    return super.removeFromDataBase()
  }

  /** The other user's profile. While it is unknown, reading it asks the service. */
  get OppositeInfo(): SocialProperties | null {
    const profiles = RedEvave.AiChat?.SocialPersonnelMgr
    if (!profiles || !this.OppositeUid || this.OppositeUid === ASSISTANT) return null
    const known = profiles.personnelWithKeyLocal(this.OppositeUid)
    if (!known) profiles.personnelWithKey(this.OppositeUid).catch(() => console.log('load user data null'))
    return known
  }

  updateChatWithInfo(info: ChatUpdate | null | undefined): void {
    if (!info) return
    const stored = { ...info, LatestMessage: asText(info.LatestMessage), MessagesKeyList: asText(info.MessagesKeyList) }
    this.initWithSourceData(stored)
    this.updatePureProperty(stored)
  }

  // The lists of keys

  private setKeys(list: KeyList, keys: string[]) {
    this[list] = keys
    this.updatePureProperty({ [list]: JSON.stringify(keys) })
  }
  private addKey(list: KeyList, key: string) {
    if (key && !this[list].includes(key)) this.setKeys(list, [key, ...this[list]])
  }
  private removeKey(list: KeyList, key: string) {
    const others = this[list].filter((one) => one !== key)
    if (others.length < this[list].length) this.setKeys(list, others)
  }

  addMessagesKeyFromKey(key: string): void {
    this.addKey('MessagesKeyList', key)
  }
  addFailMessagesKeyFromKey(key: string): void {
    this.addKey('FailMessagesKeyList', key)
  }
  removeMessagesKeyFromKey(key: string): void {
    this.removeKey('MessagesKeyList', key)
  }
  removeFailMessagesKeyFromKey(key: string): void {
    this.removeKey('FailMessagesKeyList', key)
  }
  putKeyFirst(key: string): void {
    this.setKeys('MessagesKeyList', [...new Set([key, ...this.MessagesKeyList])])
  }
  /** For a failed message that has been sent after all. */
  updataMessagesKeyList(key: string): void {
    this.removeFailMessagesKeyFromKey(key)
    this.putKeyFirst(key)
  }
  inSaveMessageKeyList(key: string): boolean {
    return this.MessagesKeyList.includes(key)
  }
  inSaveFailMessageKeyList(key: string): boolean {
    return this.FailMessagesKeyList.includes(key)
  }

  // Messages in memory and in the store

  inSaveMessageList(muid: string): ChatMessage | null {
    return (muid && this.Messages.find(({ MUId }) => MUId === muid)) || null
  }
  chatMessageInSaveList(message: ChatMessage): boolean {
    return this.Messages.includes(message)
  }
  filterAllImageAndVideo(): ChatMessage[] {
    return this.Messages.filter(({ Type }) => Type === CHATTYPE.IMAGE || Type === CHATTYPE.VIDEO)
  }
  removeMessage(message: ChatMessage | null | undefined): void {
    message?.removeFromDataBase()
  }
  cleanAllMessage(): void {
    for (const key of [...this.MessagesKeyList, ...this.FailMessagesKeyList])
      if (!StoreMgr.ChatMessageMgr.delete(key)) console.log('cleanAllMessage is error ', key)
  }
  async getMessagesListFromKeyList(keys: readonly string[]): Promise<ChatMessage[]> {
    return MessageMgr.chatMessagesWithKeyList(keys)
  }

  /** Opens the conversation from the store: what was never sent stands first, as failed. */
  async getDefaultChatMessageList(): Promise<ChatMessage[]> {
    const earlier = MessageMgr.chatMessagesWithKeyList(this.FailMessagesKeyList).filter(({ isSent }) => !isSent)
    const newest = MessageMgr.chatMessagesWithKeyList(this.MessagesKeyList.slice(0, MESSAGE_PAGE))
    for (const message of newest) if (!message.MUId) message.MUId = message._id = message.MessageId
    const sent = newest.filter(({ MessageId, isSent }) => MessageId && isSent)
    const failed = newest.filter((message) => !sent.includes(message) && !this.inSaveFailMessageKeyList(message.MUId))

    this.FailMessages = [...failed, ...earlier]
    for (const message of this.FailMessages) {
      message.updateMessageInfoState(SEND_STATE.FAILED)
      message.updateChatMessageWithInfo({ SendTime: Date.now() })
    }
    this.Messages = sent
    this.setKeys('FailMessagesKeyList', [...failed.map(keyOf), ...this.FailMessagesKeyList])
    this.setKeys('MessagesKeyList', sent.map(keyOf))
    return [...this.FailMessages, ...this.Messages]
  }

  /** The stored messages that follow one. */
  async readRealmMoreChatMessageList(from: ChatMessage, count = MESSAGE_PAGE): Promise<ChatMessage[]> {
    const next = this.MessagesKeyList.indexOf(from.MUId) + 1
    return next > 0 ? this.getMessagesListFromKeyList(this.MessagesKeyList.slice(next, next + count)) : []
  }

  // Pages of the service

  private keep(record: MessageRecord): ChatMessage {
    const message = new ChatMessage({ ...record, ChatId: this.ChatId })
    message.userInfo = RedEvave.AiChat?.SocialPersonnelMgr.checkoutInstance(message.SenderUid)
    message.saveToDataBase()
    return message
  }

  async getChatMessageList(pIndex = 0): Promise<ChatMessage[]> {
    const asked = resultOf<MessageRecord[]>((done) => this.network.getMessageListByChatId(this.ChatId, pIndex, done))
    const records = await asked.catch((failure: unknown) => Promise.reject(new Error(messageOf(failure))))
    if (records.length === 0) return []
    const page = records.map((record) => {
      const known = this.inSaveMessageList(record.MUId)
      known?.updateChatMessageWithInfo(record)
      return known ?? this.keep(record)
    })
    // The service doesn't know what is still to be sent, or has failed since the conversation was opened
    const unsent = MessageMgr.chatMessagesWithKeyList(this.MessagesKeyList).filter(({ isSent }) => !isSent)
    this.Messages = page
    this.setKeys('MessagesKeyList', [...new Set([...unsent, ...page].map(keyOf))])
    return page
  }

  async getMoreChatMessageList({ MessageId }: ChatMessage, dir = 0): Promise<ChatMessage[]> {
    const records = await new Promise<MessageRecord[]>((resolve) =>
      this.network.getMoreChatMessageList(this.ChatId, MessageId, dir, ({ error, data }) => resolve(error ? [] : data)),
    )
    const page = records.map((record) => this.keep(record))
    this.setKeys('MessagesKeyList', [...new Set([...this.MessagesKeyList, ...page.map(keyOf)])])
    return page
  }

  getRedPacketMessageInfo(messageId: string): Promise<number> {
    const asked = resultOf<number>((done) => this.network.getRedPacketMessageInfo(messageId, done))
    return asked.catch(() => Promise.reject())
  }
  getNftMessageInfo(messageId: string): Promise<number> {
    return resultOf<number>((done) => this.network.getNftMessageInfo(messageId, done)).catch(() => Promise.reject())
  }

  // The assistant's conversation, which only this phone keeps

  async getAIChatMessageList(): Promise<ChatMessage[]> {
    this.Messages = MessageMgr.chatMessagesWithKeyList(this.MessagesKeyList.slice(0, MESSAGE_PAGE))
    return this.Messages
  }

  async readRealmMoreAIChatMessageList(from: ChatMessage, count = MESSAGE_PAGE): Promise<ChatMessage[]> {
    const page = await this.readRealmMoreChatMessageList(from, count)
    this.Messages = [...this.Messages, ...page]
    return page
  }

  async deleteAIAllMessages(): Promise<void> {
    for (const message of this.Messages) message.removeFromDataBase()
    this.Messages = []
    this.setKeys('MessagesKeyList', [])
  }

  /** Stands first while an answer is awaited. Never stored. */
  createAIWaitMessage(RecipientUid: string): void {
    const waiting = this.Messages.findLast(({ MessageId }) => MessageId === WAIT_ID) ?? this.waitMessage(RecipientUid)
    this.Messages = [waiting, ...this.Messages.filter((message) => message !== waiting)]
  }

  deleteAIWaitMessage(): void {
    this.Messages = this.Messages.filter(({ MessageId }) => MessageId !== WAIT_ID)
  }

  private waitMessage(RecipientUid: string): ChatMessage {
    const ids = { ChatId: this.ChatId, MessageId: WAIT_ID, MUId: Tools.genUUID(32) }
    const message = new ChatMessage({ ...ids, State: 1, SenderUid: ASSISTANT, RecipientUid, SendTime: Date.now() })
    return Object.assign(message, { WaitAi: 0, text: '1' })
  }
}
