import { Images, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { StoredModel } from '@nk/blockchain/model'
import type { NewRecord } from '@store/storeMgr'
import { messageOf, resultOf } from './CertificateHttpRequest'
import { Chat, keysOf, MessageMgr, type ChatUpdate } from './Chat'
import { ChatMessage } from './ChatMessage'
import { ChatNetwork } from './ChatNetwork'
import { CHATTYPE, decodeChatMessageData, MessageInfo, SEND_STATE, type ChatRecord } from './records'

type Stored = NewRecord<'InstantMessgaerMgr'>

/** A row of the chat tab. */
export interface ChatEntry {
  UID: string
  Icon: string
  Title: string
  Description?: string
  unReadBadgeStyle?: boolean
}

type Field = 'text' | 'chainId' | 'txId' | 'amount' | 'decimal' | 'coinName'
type NftField = 'contract' | 'tokenId' | 'imageUrl' | 'title' | 'value'
/** What the user wants to send, in the service's words. */
export type Draft = Partial<Record<Field | NftField, string>>

function contentOf(kind: number, draft: Draft): Partial<MessageInfo> {
  const transfer = { ChainId: draft.chainId, TxId: draft.txId }
  if (kind === CHATTYPE.TEXT) return { Content: draft.text }
  if (kind === CHATTYPE.REDPACKET)
    return { ...transfer, Amount: draft.amount || '0', Decimal: draft.decimal, Symbol: draft.coinName }
  if (kind !== CHATTYPE.NFTTRANSFER) return {}
  const { contract: Contract, tokenId: TokenId, imageUrl: ImageUrl, title: Title, value: Value } = draft
  return { ...transfer, Contract, TokenId, ImageUrl, Title, Value }
}

const latestOf = ({ ChatId, Type, MessageInfo: LatestMessage, SendTime }: ChatMessage) => ({
  ChatId,
  LatestMessageType: Type,
  LatestMessage,
  UpdateTime: SendTime ?? 0,
})

const FIRST_PAGE = 40
const FURTHER_PAGE = 20

/** The chats of one user. */
export class ChatMgr extends StoredModel<Stored> {
  declare UID: string
  /** In the stored order. */
  declare ChatKeyLists: Chat[]
  /** As last loaded or refreshed, the latest activity first. */
  declare ChatLists: Chat[]
  CurrentChat: Chat | null = null
  private readonly network = new ChatNetwork()

  protected override setDefaults(): void {
    this.UID = ''
    this.ChatKeyLists = []
    this.ChatLists = []
  }

  override initWithSourceData({ UID, ChatKeyList }: Partial<Stored>): void {
    this.UID = UID || this.UID
    const keys = keysOf(ChatKeyList)
    if (keys) this.ChatKeyLists = MessageMgr.chatsWithKeyList(keys)
    void this.getDBChatList()
  }

  protected override get store() {
    return StoreMgr.InstantMessgaerMgr
  }
  override get DBKey(): string | null {
    return this.UID || null
  }
  protected override record(): Stored {
    return { UID: this.UID, ChatKeyList: this.chatKeyListString(this.ChatKeyLists) }
  }

  sortCompare(this: void, a: Chat, b: Chat): number {
    return b.UpdateTime - a.UpdateTime
  }
  /** The smaller number first, so that both users come to the same id. */
  chatIdFormUID(other: string, own: string): string {
    return Number(other) > Number(own) ? `${own}${other}` : `${other}${own}`
  }
  chatKeyListString(chats: readonly Chat[]): string {
    return JSON.stringify(chats.flatMap(({ DBKey }) => DBKey ?? []))
  }
  chatInSaveList(chatId: string, chats: readonly Chat[] = this.ChatLists): Chat | null {
    return chats.find(({ ChatId }) => Tools.isSameAddress(ChatId, chatId)) ?? null
  }

  debug_getChatList(): ChatEntry[] {
    const { fomo3d, guessMe, sushi } = Images.dappGame
    return [fomo3d, guessMe, sushi].map((Icon, i) => ({ UID: `c0${i + 1}`, Title: `TestChat${i + 1}`, Icon }))
  }

  private keepList(chats: readonly Chat[]) {
    this.ChatKeyLists = [...chats]
    this.saveToDataBase()
  }

  /** The chat of that id, wherever it is known: a new one in its place would lose its messages. */
  private known(chatId: string): Chat | null {
    const inMemory = [...this.ChatLists, ...this.ChatKeyLists, ...(this.CurrentChat ? [this.CurrentChat] : [])]
    return this.chatInSaveList(chatId, inMemory) ?? MessageMgr.chatsWithKeyList([`${this.UID}@${chatId}`])[0] ?? null
  }

  /** Updates a chat, or makes it, and stores it. */
  private merge(info: ChatUpdate & { ChatId: string }, OppositeUid = info.OppositeUid): Chat {
    const chat = this.known(info.ChatId) ?? new Chat({ ChatId: info.ChatId, OppositeUid })
    chat.updateChatWithInfo(info)
    chat.saveToDataBase()
    void chat.OppositeInfo
    return chat
  }

  getChatFromUID(uid: string): Chat {
    const chat = this.merge({ ChatId: this.chatIdFormUID(uid, this.UID) }, uid)
    if (!this.ChatKeyLists.includes(chat)) this.keepList([...this.ChatKeyLists, chat])
    this.CurrentChat = chat
    return chat
  }

  /**
   * Stores a message in the current chat. The caller sends it.
   * @param again a message that could not be sent: it keeps its ids
   */
  createMessageData(draft: Draft, kind: number = CHATTYPE.TEXT, to: { UID: string }, again?: ChatMessage): ChatMessage {
    const ChatId = this.CurrentChat?.ChatId ?? this.chatIdFormUID(to.UID, this.UID)
    const message = again ?? new ChatMessage({ ChatId, MessageId: Tools.genUUID(32), MUId: Tools.genUUID(24) })
    Object.assign(message, { State: 0, Type: kind, SenderUid: this.UID, RecipientUid: to.UID, SendTime: Date.now() })
    message.MessageInfo = new MessageInfo({ ...contentOf(kind, draft), SendState: SEND_STATE.SENDING })
    message.show('///')
    const chat = this.CurrentChat ?? this.initChatFromMessage(message)
    if (message.saveToDataBase()) chat.putKeyFirst(message.MUId)
    return message
  }

  initChatFromMessage(message: ChatMessage): Chat {
    this.CurrentChat = this.merge({ ...latestOf(message), Unread: false }, message.RecipientUid)
    return this.CurrentChat
  }

  // The list

  async getDBChatList(): Promise<Chat[]> {
    this.ChatLists = [...this.ChatKeyLists]
    return this.ChatLists
  }

  private async _getChatList(pIndex = 0, pSize = FIRST_PAGE): Promise<Chat[]> {
    const records = await resultOf<ChatRecord[]>((done) => this.network.getChatList(pIndex, pSize, done)).catch(
      (failure: unknown) => {
        console.log('_getChatList error: ', messageOf(failure))
        return Promise.reject(messageOf(failure))
      },
    )
    return records.filter(({ ChatId }) => ChatId).map((record) => this.merge(record))
  }

  /** The service's first page in place of the list. */
  async getChatList(): Promise<Chat[]> {
    this.ChatLists = (await this._getChatList()).toSorted(this.sortCompare)
    this.keepList(this.ChatLists)
    return this.ChatLists
  }

  /** The same page, merged: no chat leaves the list. */
  async updateChatListFromNetWork(): Promise<Chat[]> {
    const page = await this._getChatList()
    this.ChatLists = [...new Set([...this.ChatLists, ...page])].toSorted(this.sortCompare)
    return this.ChatLists
  }

  async getMoreChatList(): Promise<Chat[]> {
    const { length } = this.ChatLists
    if (length % FURTHER_PAGE !== 0) return Promise.reject('no more chat list data (when pre check)')
    const page = await this._getChatList(length / FURTHER_PAGE, FURTHER_PAGE)
    this.ChatLists = [...new Set([...this.ChatLists, ...page])]
    return this.ChatLists
  }

  getMessageUnread(): Promise<unknown> {
    return new Promise((resolve) => this.network.getMessageUnread(({ error, data }) => resolve(error ? false : data)))
  }

  // Messages that the service pushes

  /** Null for what is no message of the current chat. */
  newChatMessageFromWebSocket(pushed: unknown): ChatMessage | null {
    const [record, chat] = [decodeChatMessageData(pushed), this.CurrentChat]
    if (!record || record.ChatId !== chat?.ChatId) return null
    const message = new ChatMessage(record)
    if (!message.saveToDataBase()) return null
    chat.LatestMessage = message.MessageInfo
    chat.LatestMessageType = message.Type
    chat.putKeyFirst(message.MUId)
    return message
  }

  updataChatFromWebSocket(pushed: unknown): Chat[] {
    const record = decodeChatMessageData(pushed)
    if (!record?.ChatId) return this.ChatLists
    const chat = this.merge({ ...latestOf(new ChatMessage(record)), Unread: true }, record.SenderUid)
    this.ChatLists = [...new Set([...this.ChatLists, chat])].toSorted(this.sortCompare)
    if (!this.ChatKeyLists.includes(chat)) this.keepList([...new Set([...this.ChatKeyLists, ...this.ChatLists])])
    return this.ChatLists
  }

  // Deleting: false when the service refuses

  async deleteChat(chat: Chat): Promise<boolean> {
    const isGone = await new Promise((resolve) => this.network.deleteChat(chat.ChatId, ({ error }) => resolve(!error)))
    if (!isGone) return false
    chat.removeFromDataBase()
    this.CurrentChat = null
    this.keepList(this.ChatKeyLists.filter(({ DBKey }) => DBKey !== chat.DBKey))
    return true
  }

  async deleteMessage(message: ChatMessage): Promise<boolean> {
    const { isSent, MessageId, MUId } = message
    const asked = () => new Promise((resolve) => this.network.deleteMessage(MessageId, ({ error }) => resolve(!error)))
    if (isSent && !(await asked())) return false
    message.removeFromDataBase()
    this.CurrentChat?.removeMessagesKeyFromKey(MUId)
    this.CurrentChat?.removeFailMessagesKeyFromKey(MUId)
    return true
  }
}
