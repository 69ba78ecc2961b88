import { AppConfig, RedEvave } from '@core/globals'
import type { Fields } from '@core/httpRequest'
import { CertificateHttpRequest, requestOf, type Call, type Callback } from './CertificateHttpRequest'
import { anyData, chatListDataToObject, decodeChatMessageData, decodeChatMessageListData } from './records'
import { isPlain, textOf, wholeOf, type ChatRecord, type MessageRecord, type Plain } from './records'

export const MESSAGE_PAGE = 20

export interface Receipt {
  messageId: string
  muid: string
}
export interface Repeat {
  isRepeat: boolean
  messageId: string
}

const itsText = ({ message }: Plain) => textOf(message)
const messages = ({ data }: Plain) => decodeChatMessageListData(data).toReversed()
const state = ({ data }: Plain) => (isPlain(data) ? wholeOf(data.state) : undefined)
const receipt = ({ data }: Plain) =>
  isPlain(data) ? { messageId: textOf(data.messageId), muid: textOf(data.muid) } : undefined
const repeat = ({ data }: Plain) =>
  isPlain(data) ? { isRepeat: Boolean(data.isRepeat), messageId: textOf(data.messageId) } : undefined
const answer = (path: string) => ({ way: 'FORM', path, pick: anyData, why: 'msg', keepsRefusal: true }) as const

const calls = {
  chatList: { way: 'GET', path: '/chat/list', pick: ({ data }) => chatListDataToObject(data) },
  messageList: { way: 'GET', path: '/chat/message/list', pick: messages },
  moreMessages: { way: 'GET', path: '/chat/message/load', pick: messages },
  deleteChat: { way: 'FORM', path: '/chat/delete', pick: itsText },
  deleteMessage: { way: 'FORM', path: '/chat/message/delete', pick: itsText },
  read: { way: 'FORM', path: '/chat/message/read', pick: itsText },
  repeat: { way: 'PLAIN_GET', path: '/chat/message/isRepeat', pick: repeat },
  text: { way: 'FORM', path: '/chat/message/send/text', pick: receipt },
  redPacket: { way: 'JSON', path: '/chat/message/send/redPacket', pick: receipt, why: 'msg' },
  nft: { way: 'JSON', path: '/chat/message/send/nftTransfer', pick: receipt },
  acceptRedPacket: answer('/chat/message/accept/redPacket'),
  refuseRedPacket: answer('/chat/message/refuse/redPacket'),
  acceptNft: answer('/chat/message/accept/Nft'),
  refuseNft: answer('/chat/message/refuse/Nft'),
  unread: { way: 'GET', path: '/chat/message/unread', pick: anyData },
  redPacketState: { way: 'GET', path: '/chat/message/redPacket', pick: state },
  nftState: { way: 'GET', path: '/chat/message/Nft', pick: state },
  address: { way: 'GET', path: '/wallet/address/get', pick: anyData, why: 'msg' },
  chains: { way: 'GET', path: '/chains/prop', pick: anyData, why: 'msg' },
  relay: {
    way: 'JSON',
    path: '/chatgpt/v1/messages',
    success: 200,
    pick: ({ data }) => (typeof data === 'string' ? data.trimStart() : undefined),
  },
} satisfies Record<string, Call<unknown>>

/** The client of the chat service and of the AI relay. */
export class ChatNetwork extends CertificateHttpRequest {
  static readonly chatListDataToObject = chatListDataToObject
  static readonly decodeChatMessageListData = decodeChatMessageListData
  static readonly decodeChatMessageData = decodeChatMessageData

  constructor(readonly ApiUrl = AppConfig.NetworkConfig.UserAccount ?? AppConfig.NetworkConfig.AiChat ?? '') {
    super()
  }

  private call<T>(call: Call<T>, fields: Fields, callback?: Callback<T>): void {
    const token = RedEvave.AiChat?.ServerCertification ?? ''
    this.pushCertificateRequest(requestOf(this.ApiUrl, call, fields, callback, token))
  }

  getChatList(pIndex: number, pSize: number, callback: Callback<ChatRecord[]>): void {
    this.call(calls.chatList, { pIndex, pSize }, callback)
  }
  getMessageListByChatId(chatId: string, pIndex: number, callback: Callback<MessageRecord[]>): void {
    this.call(calls.messageList, { chatId, pIndex, pSize: MESSAGE_PAGE }, callback)
  }
  /** @param dir 0: older messages, else newer ones */
  getMoreChatMessageList(chatId: string, messageId: string, dir: number, callback: Callback<MessageRecord[]>): void {
    this.call(calls.moreMessages, { chatId, messageId, dir, size: MESSAGE_PAGE }, callback)
  }
  deleteChat(chatId: string, callback: Callback<string>): void {
    this.call(calls.deleteChat, { chatId }, callback)
  }
  deleteMessage(messageId: string, callback: Callback<string>): void {
    this.call(calls.deleteMessage, { messageId }, callback)
  }
  readMessage(messageId: string, callback: Callback<string>): void {
    this.call(calls.read, { messageId }, callback)
  }
  getMessageRepeat(chatId: string, muid: string, callback: Callback<Repeat>): void {
    this.call(calls.repeat, { chatId, muid }, callback)
  }
  sendText(recipientUid: string, message: string, muid: string, callback?: Callback<Receipt>): void {
    this.call(calls.text, { recipientUid, message, muid }, callback)
  }
  sendRedPacket(info: Fields, callback?: Callback<Receipt>): void {
    this.call(calls.redPacket, info, callback)
  }
  sendNftRedPacket(info: Fields, callback?: Callback<Receipt>): void {
    this.call(calls.nft, info, callback)
  }
  acceptRedPacket(messageId: string, callback: Callback<unknown>): void {
    this.call(calls.acceptRedPacket, { messageId }, callback)
  }
  refuseRedPacket(messageId: string, callback: Callback<unknown>): void {
    this.call(calls.refuseRedPacket, { messageId }, callback)
  }
  acceptNftRedPacket(messageId: string, callback: Callback<unknown>): void {
    this.call(calls.acceptNft, { messageId }, callback)
  }
  refuseNftRedPacket(messageId: string, callback: Callback<unknown>): void {
    this.call(calls.refuseNft, { messageId }, callback)
  }
  getMessageUnread(callback: Callback<unknown>): void {
    this.call(calls.unread, {}, callback)
  }
  getRedPacketMessageInfo(messageId: string, callback: Callback<number>): void {
    this.call(calls.redPacketState, { messageId }, callback)
  }
  getNftMessageInfo(messageId: string, callback: Callback<number>): void {
    this.call(calls.nftState, { messageId }, callback)
  }
  getRedPacketAddress(uid: string, chainId: string, callback?: Callback<unknown>): void {
    this.call(calls.address, { uid, chainId }, callback)
  }
  getRedPacketConfig(callback: Callback<unknown>): void {
    this.call(calls.chains, {}, callback)
  }

  /** The relay knows no users: it gets the build's token, never a log-in. */
  sendAIMessage(question: string, callback?: Callback<string>): void {
    const fields = { messages: question, token: AppConfig.Settings.chat.relayToken }
    this.pushRequest(requestOf(AppConfig.NetworkConfig.AIChat ?? '', calls.relay, fields, callback))
  }
}
