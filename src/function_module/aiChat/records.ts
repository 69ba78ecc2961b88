// What the chat service says, as the records that the model stores.

export const CHATTYPE = { TEXT: 0, REDPACKET: 1, NFTTRANSFER: 2, IMAGE: 3, VIDEO: 4 } as const
export const SEND_STATE = { SENDING: '0', SENT: '1', FAILED: '2' } as const

export type Plain = Readonly<Record<string, unknown>>
export const isPlain = (value: unknown): value is Plain => typeof value === 'object' && value !== null
/** For an answer whose data may be anything, or missing. */
export const anyData = ({ data }: Plain) => data ?? null

/** The service writes ids as numbers in one reply and as texts in the next. */
export const textOf = (value: unknown, otherwise = ''): string =>
  value && (typeof value === 'string' || typeof value === 'number') ? String(value) : otherwise
export const wholeOf = (value: unknown): number => (Number.isSafeInteger(Number(value)) ? Number(value) : 0)

/** Copies the fields that the source has filled: what is absent, empty or 0 leaves the default. */
export function takeFilled<T, K extends keyof T>(target: T, source: { [P in K]?: T[P] | null }, ...fields: K[]): void {
  for (const field of fields) target[field] = source[field] || target[field]
}

/** The content of a message. */
export class MessageInfo {
  Content = ''
  ChainId = ''
  TxId = ''
  State = 0
  Contract = ''
  Amount = ''
  Symbol = ''
  Decimal = '18'
  TokenId = ''
  ImageUrl = ''
  Title = ''
  Value = '0'
  SendState: string = SEND_STATE.SENT

  constructor(source?: Partial<MessageInfo> | null) {
    if (source)
      takeFilled<MessageInfo, keyof MessageInfo>(this, source, ...(Object.keys(this) as (keyof MessageInfo)[]))
  }
}

const summaryOf = (message: Plain, symbol: unknown) => ({
  Content: textOf(message.content),
  ChainId: textOf(message.chainId),
  TxId: textOf(message.txId),
  State: wholeOf(message.state),
  Contract: textOf(message.contract),
  Amount: textOf(message.amount),
  Symbol: textOf(symbol),
  TokenId: textOf(message.tokenId),
})

const entriesOf = (list: unknown): Plain[] => (Array.isArray(list) ? list.filter(isPlain) : [])
const contentOf = (entry: Plain): Plain => (isPlain(entry.message) ? entry.message : {})

export type ChatRecord = ReturnType<typeof chatListDataToObject>[number]
export function chatListDataToObject(list: unknown) {
  return entriesOf(list).map((entry) => ({
    ChatId: textOf(entry.chatId),
    OppositeUid: textOf(entry.oppositeUid),
    UpdateTime: wholeOf(entry.updateTime),
    Unread: Boolean(entry.unread),
    LatestMessageType: wholeOf(entry.latestMessageType),
    LatestMessage: JSON.stringify(summaryOf(contentOf(entry), contentOf(entry).symbol)),
  }))
}

export type MessageRecord = NonNullable<ReturnType<typeof decodeChatMessageData>>
export function decodeChatMessageData(entry: unknown) {
  if (!isPlain(entry)) return null
  const message = contentOf(entry)
  return {
    ChatId: textOf(entry.chatId),
    MessageId: textOf(entry.messageId),
    Type: wholeOf(entry.type),
    State: wholeOf(entry.state),
    SenderUid: textOf(entry.senderUid),
    RecipientUid: textOf(entry.recipientUid),
    SendTime: wholeOf(entry.sendTime),
    MessageInfo: JSON.stringify({
      ...summaryOf(message, message.coinName),
      Decimal: textOf(message.decimal, '18'),
      ImageUrl: textOf(message.imageUrl),
      Title: textOf(message.title),
      Value: textOf(message.value, '0'),
    }),
    MUId: textOf(entry.muid) || textOf(entry.messageId),
  }
}

export const decodeChatMessageListData = (list: unknown): MessageRecord[] =>
  entriesOf(list).flatMap((entry) => decodeChatMessageData(entry) ?? [])
