import type { Texts } from './languages'

/** The chat tab and the accounts of the chat service. */
export const chat = {
  aiChat: {
    aiChat: ['AI chat', 'AI 聊天', 'AI 聊天', 'AI チャット'],
    chat: ['Chats', '聊天', '聊天', 'チャット'],
    unread: ['Unread', '未读', '未讀', '未読'],
    noChats: ["Let's chat", '来聊聊吧', '來聊聊吧', 'チャットを始めましょう'],
  },
  registerPage: {
    logonIdIsOccupied: ['This name is taken', '该账号已被注册', '此帳號已被註冊', 'この ID はすでに使われています'],
    loginIdIsNotRegister: [
      'Nobody has registered this name',
      '该账号尚未注册',
      '此帳號尚未註冊',
      'この ID は登録されていません',
    ],
    foundNoAccount: ['There is no such account', '未找到该账户', '找不到此帳戶', 'アカウントが見つかりません'],
  },
} as const satisfies Texts
