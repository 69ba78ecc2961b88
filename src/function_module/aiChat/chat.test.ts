import { expect, onTestFinished, test, vi } from 'vitest'
import { redEvave } from '@app/redEvave'
import { install, RedEvave, StoreMgr } from '@core/globals'
import { openStores } from '@store/storeMgr'
import { openWorld } from '@test/world'
import { ANSWER, chatServer } from '../../../dev/chat'
import { listen, type Server } from '../../../dev/servers'
import { aiChat } from './aiChat'
import type { ChatMessage } from './ChatMessage'
import { ChatNetwork } from './ChatNetwork'
import { CHATTYPE } from './records'

const PIN = '27&18 28'
let users = 0

/** @param between stands between the phone and the service */
async function start(between = (handle: Server) => handle) {
  const service = chatServer()
  const { url, close } = await listen({ ...service.servers, '/api/chat/v1': between(service.handle) })
  onTestFinished(close)
  const { wallet } = await openWorld({ url })
  const root = await RedEvave.loadAiChat()
  root.logOut()
  for (const manager of [
    StoreMgr.ChatMgr,
    StoreMgr.ChatMessageMgr,
    StoreMgr.InstantMessgaerMgr,
    StoreMgr.UserAccountMgr,
  ])
    manager.delete(manager.list())
  const register = async () => {
    const LoginID = `user_${String(++users).padStart(3, '0')}`
    const { AccountID } = await root.UserAccountMgr.registerNewAccount({ LogonID: LoginID, PIN })
    return { LoginID, PIN, UID: AccountID! }
  }
  return { service, root, wallet, alice: await register(), bob: await register() }
}

async function restart() {
  await StoreMgr.flushed()
  install({ StoreMgr: await openStores() })
  install({ RedEvave: new redEvave() })
  return RedEvave.loadAiChat()
}

const shown = (messages: ChatMessage[]) =>
  messages.map(({ SenderUid, text, MessageInfo: { Amount, Symbol, TokenId, SendState } }) =>
    [SenderUid, text ?? (TokenId || `${Amount} ${Symbol}`), SendState].join(' | '),
  )

test('two users write to each other, and their history is there after a restart', async () => {
  const { root, alice, bob } = await start()
  await root.logIn(alice)
  root.ChatMgr.getChatFromUID(bob.UID)
  const redPacket = { chainId: '1', txId: '0xab', amount: '1000000000000000000001', decimal: '18', coinName: 'ETH' }
  const nft = { chainId: '1', txId: '0xcd', contract: '0xef', tokenId: '255', title: 'Cat' }
  await root.ChatMgr.createMessageData({ text: '1 + 1 & 100%' }, CHATTYPE.TEXT, bob).sendMessage()
  await root.ChatMgr.createMessageData(redPacket, CHATTYPE.REDPACKET, bob).sendMessage(redPacket)
  await root.ChatMgr.createMessageData(nft, CHATTYPE.NFTTRANSFER, bob).sendMessage(nft)
  const fromAlice = ['9 | 255 | 1', '9 | 1000000000000000000001 ETH | 1', '9 | 1 + 1 & 100% | 1']

  await root.logIn(bob)
  const [chat] = await root.ChatMgr.getChatList()
  expect(chat).toMatchObject({ DBKey: '15@915', OppositeUid: '9', Unread: true, LatestMessage: { TokenId: '255' } })
  const [transfer, packet, text] = await chat!.getChatMessageList()
  expect(shown(chat!.Messages)).toEqual(fromAlice)
  expect(shown(await chat!.getMoreChatMessageList(transfer!))).toEqual(fromAlice.slice(1))
  expect([await text!.readMessage(), await root.ChatMgr.getMessageUnread()]).toEqual([true, 2])
  await packet!.acceptRedPacket()
  await transfer!.refuseNftRedPacket()
  await expect(packet!.refuseRedPacket()).rejects.toMatchObject({ msg: 'Answered already', data: { code: 409 } })
  expect(await chat!.getRedPacketMessageInfo(packet!.MessageId)).toBe(1)
  expect(await chat!.getNftMessageInfo(transfer!.MessageId)).toBe(2)
  expect(root.ChatMgr.getChatFromUID(alice.UID)).toBe(chat)
  await root.ChatMgr.createMessageData({ text: 'Thanks' }, CHATTYPE.TEXT, alice).sendMessage()
  await expect.poll(() => chat!.OppositeInfo?.NickName).toBe(alice.LoginID)

  const again = await restart()
  expect(again.CurrentUser?.LoginID).toBe(bob.LoginID)
  const history = ['15 | Thanks | 1', ...fromAlice]
  expect(shown(await again.ChatMgr.ChatLists[0]!.getDefaultChatMessageList())).toEqual(history)
  await again.logIn(alice)
  const hers = again.ChatMgr.getChatFromUID(bob.UID)
  expect(shown(await hers.getDefaultChatMessageList())).toEqual(fromAlice)
  expect(shown(await hers.getChatMessageList())).toEqual(history)

  expect(await again.ChatMgr.deleteMessage(hers.Messages[0]!)).toBe(true)
  expect(shown(await hers.getChatMessageList())).toEqual(fromAlice)
  expect(await again.ChatMgr.deleteChat(hers)).toBe(true)
  expect([(await restart()).ChatMgr.ChatLists, StoreMgr.ChatMessageMgr.list()]).toEqual([[], []])
})

test('a message that got no answer shows as failed, and is neither lost nor listed twice', async () => {
  let fault: 'arrives' | 'lost' | null = null
  const { root, alice, bob } = await start((handle) => (path, ...request) => {
    if (!fault || !path.endsWith('/send/text')) return handle(path, ...request)
    if (fault === 'arrives') handle(path, ...request)
    return new Response(null, { status: 502 })
  })
  await root.logIn(alice)
  for (fault of ['arrives', 'lost'] as const)
    await expect(root.ChatMgr.createMessageData({ text: fault }, CHATTYPE.TEXT, bob).sendMessage()).rejects.toBeTruthy()
  fault = null

  const { ChatMgr } = await restart() // no list names the chat yet
  await ChatMgr.getChatList()
  const chat = ChatMgr.getChatFromUID(bob.UID)
  const [lost, arrived] = await chat.getDefaultChatMessageList()
  expect(shown(chat.FailMessages)).toEqual(['9 | lost | 2', '9 | arrives | 2'])
  expect([await lost!.isMessageRepeat(), await arrived!.isMessageRepeat()]).toEqual([false, true])
  chat.updataMessagesKeyList(arrived!.MUId)
  ChatMgr.createMessageData({ text: 'lost' }, CHATTYPE.TEXT, bob, lost)
  await chat.getChatMessageList()
  await ChatMgr.createMessageData({ text: 'lost' }, CHATTYPE.TEXT, bob, lost).sendMessage()
  expect(shown(await chat.getDefaultChatMessageList())).toEqual(['9 | lost | 1', '9 | arrives | 1'])
})

test('no store holds in the clear what logs a user in', async () => {
  const { root, alice } = await start()
  const { ServerCertification: token, Authentication } = await root.logIn(alice)
  const stored = [
    await StoreMgr.AppAsyncStore.load({ key: aiChat.ASYNC_STORE_KEY }),
    JSON.stringify(StoreMgr.UserAccountMgr.list()),
  ]
  for (const text of stored) {
    expect(text).toContain(alice.LoginID)
    expect([PIN, Authentication.PIN!, token!].filter((secret) => text.includes(secret))).toEqual([])
  }
  expect((await restart()).CurrentUser).toMatchObject({ ServerCertification: token, Authentication })
})

test('an expired token logs out for good, and nobody is called back', async () => {
  const { service, root, alice } = await start()
  await root.logIn(alice)
  service.expireTokens()
  const [client, callback] = [new ChatNetwork(), vi.fn()]
  client.getMessageUnread(callback)
  const next = await new Promise((resolve) => client.sendAIMessage('Still there?', resolve))
  expect([next, callback.mock.calls, root.CurrentUser]).toEqual([{ error: false, msg: null, data: ANSWER }, [], null])

  client.getMessageUnread(callback)
  expect(callback.mock.calls).toEqual([[{ error: true, msg: 'server certification null', data: null }]])
  await expect((await restart()).updateChatListFromNetWork()).rejects.toBe('No ServerCertification')
})

test('a question gets its answer, and the message that waits for it is never stored', async () => {
  const { root, alice } = await start()
  await root.logIn(alice)
  const chat = root.ChatMgr.getChatFromUID('Robot001')
  const question = root.ChatMgr.createMessageData({ text: 'What is gas?' }, CHATTYPE.TEXT, { UID: 'Robot001' })
  await chat.getAIChatMessageList()
  chat.createAIWaitMessage(alice.UID)
  chat.createAIWaitMessage(alice.UID)
  expect(chat.Messages.map(({ MUId }) => MUId.length)).toEqual([32, 24])
  expect(await question.sendAIMessage()).toBe(ANSWER)
  expect(StoreMgr.ChatMessageMgr.list()).toHaveLength(1)
  chat.deleteAIWaitMessage()
  expect(chat.Messages.map(({ text }) => text)).toEqual(['What is gas?'])
  await chat.deleteAIAllMessages()
  expect(StoreMgr.ChatMessageMgr.list()).toEqual([])
})

test('refusals are told in words, and only another PIN empties the wallets of an account', async () => {
  const { root, wallet, alice } = await start()
  const accounts = root.UserAccountMgr
  await expect(accounts.registerNewAccount({ LogonID: alice.LoginID, PIN })).rejects.toBe('This name is taken')
  await expect(root.logIn({ LoginID: 'stranger', PIN })).rejects.toBe('Nobody has registered this name')
  await expect(root.logIn({ ...alice, PIN: '000000' })).rejects.toBe('Wrong PIN')
  const names = ['a123456', 'a12345', 'a'.repeat(21), 'a'.repeat(22), '_abcdefg', 'abc defg']
  expect(names.filter(accounts.isLoginIDSpellingCorrect)).toEqual(['a123456', 'a'.repeat(21)])

  await (await root.logIn(alice)).setDefaultWallet(wallet)
  const account = await root.logIn(alice)
  account.updateLoginInfo({ AccountID: alice.UID, ServerCertification: 'renewed' })
  expect([account.DefaultWalletID, account.WalletMgr.Wallets]).toEqual([wallet.WalletID, [wallet]])
  account.updateLoginInfo({ AccountID: alice.UID, PIN: '314159' })
  expect((await accounts.loadUserAccount(alice.UID)).WalletMgr.Wallets).toEqual([])
})
