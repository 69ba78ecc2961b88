import { randomUUID } from 'node:crypto'
import type { Server, Servers } from './servers.ts'

interface User {
  uid: number
  username: string
  password: string
}
interface Message {
  chatId: string
  messageId: number
  muid: string
  type: number
  /** 0 until the recipient has read it. */
  state: number
  senderUid: number
  recipientUid: number
  sendTime: number
  /** Of a transfer, `state` is 0 while it waits, 1 when accepted and 2 when refused. */
  message: Record<string, unknown>
}
type Fields = Record<string, string>

const ok = (data?: unknown) => ({ code: 0, message: 'success', data })
const refused = (code: number, msg: string) => ({ code, msg, message: msg })
const page = <T>(list: T[], index = '0', size = '20') => list.slice(+index * +size, (+index + 1) * +size)

export const ANSWER = 'I am the local assistant, and this is all that I can say.'

const relay: Server = (path, { messages, token }) => {
  if (path !== '/chatgpt/v1/messages') return undefined
  return messages && token ? { code: 200, data: `\n\n${ANSWER}` } : refused(400, 'No question or no token')
}

/** The chat service and the AI relay, in memory. */
export function chatServer() {
  const users: User[] = []
  const sessions = new Map<string, User>()
  let messages: Message[] = []
  let lastId = 0

  const named = (username?: string) => users.find((user) => user.username === username)
  const open: Record<string, (fields: Fields) => unknown> = {
    '/user/username/available': ({ username }) => ok(!named(username)),
    '/user/register'({ username, password }) {
      if (!username || !password) return refused(702, 'Name or password is missing')
      if (named(username)) return refused(703, 'occupied')
      users.push({ uid: 9 + 6 * users.length, username, password })
      return ok()
    },
    '/user/login'({ username, password }) {
      const user = named(username)
      if (!user) return refused(704, 'unknown')
      if (user.password !== password) return refused(711, 'Wrong PIN')
      const token = randomUUID()
      sessions.set(token, user)
      return ok({ uid: user.uid, token })
    },
    '/user/details'({ uid }) {
      const user = users.find((one) => one.uid === Number(uid))
      return user ? ok({ uid: user.uid, nickName: user.username, gender: 0 }) : refused(704, 'unknown')
    },
    '/register': () => ({ code: 200, data: randomUUID() }),
    '/idValid': () => ({ code: 200, data: true }),
  }

  /** What a user who is logged in may ask. Messages are listed oldest first. */
  function certified({ uid }: User, fields: Fields): Record<string, () => unknown> {
    const own = messages.filter(({ senderUid, recipientUid }) => senderUid === uid || recipientUid === uid)
    const inChat = own.filter(({ chatId }) => chatId === fields.chatId)
    const asked = own.find(({ messageId }) => messageId === Number(fields.messageId))
    const unread = own.filter(({ recipientUid, state }) => recipientUid === uid && state === 0)
    const drop = (gone: (Message | undefined)[]) => {
      messages = messages.filter((message) => !gone.includes(message))
      return ok()
    }
    const stateOfTransfer = () => (asked ? ok({ state: asked.message.state }) : refused(404, 'No such message'))

    function send(type: number) {
      const { recipientUid: to, muid = '', message: content, ...transfer } = fields
      const recipientUid = Number(to)
      if (!users.some((user) => user.uid === recipientUid)) return refused(704, 'No such recipient')
      const chatId = `${Math.min(uid, recipientUid)}${Math.max(uid, recipientUid)}`
      const message = type === 0 ? { content } : { ...transfer, state: 0 }
      const messageId = own.find((one) => one.muid === muid)?.messageId ?? ++lastId
      if (!own.some((one) => one.muid === muid))
        messages.push({
          chatId,
          messageId,
          muid,
          type,
          state: 0,
          senderUid: uid,
          recipientUid,
          sendTime: Date.now(),
          message,
        })
      return ok({ messageId, muid })
    }
    function decide(type: number, state: number) {
      if (asked?.type !== type || asked.recipientUid !== uid) return refused(403, 'This is not yours to answer')
      if (asked.message.state !== 0) return refused(409, 'Answered already')
      asked.message.state = state
      return ok({ state })
    }

    return {
      '/chat/list'() {
        const latest = [...new Map(own.map((message) => [message.chatId, message])).values()]
        const chats = latest.map(({ chatId, type, senderUid, recipientUid, sendTime, message }) => ({
          chatId,
          oppositeUid: senderUid === uid ? recipientUid : senderUid,
          updateTime: sendTime,
          unread: unread.some((one) => one.chatId === chatId),
          latestMessageType: type,
          message: { ...message, coinName: undefined, symbol: message.coinName },
        }))
        return ok(
          page(
            chats.toSorted((a, b) => b.updateTime - a.updateTime),
            fields.pIndex,
            fields.pSize,
          ),
        )
      },
      '/chat/message/list': () => ok(page(inChat.toReversed(), fields.pIndex, fields.pSize).toReversed()),
      '/chat/message/load'() {
        const [from, size] = [Number(fields.messageId), Number(fields.size)]
        if (fields.dir === '0') return ok(inChat.filter(({ messageId }) => messageId < from).slice(-size))
        return ok(inChat.filter(({ messageId }) => messageId > from).slice(0, size))
      },
      '/chat/delete': () => drop(inChat),
      '/chat/message/delete': () => drop([asked]),
      '/chat/message/read'() {
        if (asked?.recipientUid === uid) asked.state = 1
        return ok()
      },
      '/chat/message/isRepeat'() {
        const found = inChat.find(({ muid }) => muid === fields.muid)
        return ok({ isRepeat: !!found, messageId: found?.messageId })
      },
      '/chat/message/send/text': () => send(0),
      '/chat/message/send/redPacket': () => send(1),
      '/chat/message/send/nftTransfer': () => send(2),
      '/chat/message/accept/redPacket': () => decide(1, 1),
      '/chat/message/refuse/redPacket': () => decide(1, 2),
      '/chat/message/accept/Nft': () => decide(2, 1),
      '/chat/message/refuse/Nft': () => decide(2, 2),
      '/chat/message/unread': () => ok(unread.length),
      '/chat/message/redPacket': stateOfTransfer,
      '/chat/message/Nft': stateOfTransfer,
      '/wallet/address/get': () => refused(404, 'This user has named no address'),
      '/chains/prop': () => ok([]),
    }
  }

  const handle: Server = (path, fields, { token }) => {
    if (Object.hasOwn(open, path)) return open[path]!(fields)
    const user = sessions.get(String(token))
    return user ? certified(user, fields)[path]?.() : refused(710, 'Log in again')
  }
  const servers: Servers = { '/api/chat/v1': handle, '/relay': relay }
  return { servers, handle, expireTokens: () => sessions.clear() }
}
