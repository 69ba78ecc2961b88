import { openWorld } from '@test/world'
import { expect, test } from 'vitest'
import { DefiPushMessageMgr, type MessageSource } from './DefiPushMessageMgr'

test('messages are kept, newest first, each once', async () => {
  await openWorld()
  const day = 86_400_000
  const message = (MessageID: string, age: number, BriefIntro = 'news') => ({
    MessageID,
    PublishTime: Date.now() - age * day,
    BriefIntro,
  })
  let messageList = [message('old', 31), message('a', 2)]
  const answer: MessageSource['getPushNotifyMessageList'] = (_, callback) =>
    callback({ error: false, data: { messageList } })
  const source = { getPushNotifyMessageList: answer, getMorePushNotifyMessageList: answer }

  const list = new DefiPushMessageMgr(source)
  await list.getPushMessageList()
  messageList = [message('a', 2, 'corrected'), message('b', 1)]
  list.TransListUpdateTime = null
  const all = await list.getPushMessageList()
  expect(all.map(({ MessageID, BriefIntro }) => [MessageID, BriefIntro])).toEqual([
    ['b', 'news'],
    ['a', 'corrected'],
    ['old', 'news'],
  ])
  all[0]!.setHaveRead()

  const restarted = new DefiPushMessageMgr(null)
  expect(await restarted.loadSavedMessage()).toHaveLength(2)
  expect(restarted.unreadMessageCount).toBe(1)
  await expect(restarted.getPushMessageList()).rejects.toThrow('No push message server')
})
