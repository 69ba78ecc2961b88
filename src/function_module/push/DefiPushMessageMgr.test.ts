import { openDeFiWorld } from '@test/defi'
import { expect, test } from 'vitest'
import { DAY } from '@core/spans'
import { DefiPushMessageMgr } from './DefiPushMessageMgr'

const item = (id: number, age: number, type = 0) => ({
  id,
  update_time: Date.now() - age * DAY,
  type,
  push_content: 'news',
})
const rows = ({ Messages }: DefiPushMessageMgr) =>
  Messages.map(({ MessageID, BriefIntro, DetailInfo, HadRead }) => [MessageID, BriefIntro, DetailInfo, HadRead])

test('messages are kept, newest first, each once, and stay read after a restart', async () => {
  const { replies, switchOff } = await openDeFiWorld()
  const list = new DefiPushMessageMgr()
  replies.push({ code: 200, data: [item(1, 31), null, { id: 9, update_time: 'soon' }, item(2, 2, 2)] })
  await list.getPushMessageList()
  expect(list.Messages.map(({ MessageID }) => MessageID)).toEqual(['2', '1'])
  expect(list.unreadMessageCount, 'an old one would be news again after each start').toBe(1)
  list.Messages[0]!.setHaveRead()

  const restarted = new DefiPushMessageMgr()
  replies.push({ code: 200, data: [{ ...item(2, 2, 2), push_content: 'corrected' }, item(3, 1, 9)] })
  await restarted.getPushMessageList()
  expect(rows(restarted)).toEqual([
    ['3', '9', 'news', false],
    ['2', 'Sold', 'corrected', true],
  ])

  restarted.TransListUpdateTime = null
  replies.push({ code: 500, message: 'closed for today' })
  await expect(restarted.getPushMessageList()).rejects.toThrow('closed for today')
  switchOff()
  await expect(restarted.getPushMessageList()).rejects.toThrow('not enough params')
  expect(restarted.unreadMessageCount).toBe(1)
})

test('the end of a short list asks for newer messages, that of a long one for older ones', async () => {
  const { messages, heard } = await openDeFiWorld()
  const list = new DefiPushMessageMgr()
  const next = async (...more: ReturnType<typeof item>[]) => {
    messages.push(...more)
    list.TransListUpdateTime = null
    await list.getNextPushMessages()
    const { id, direction, pageSize } = heard.at(-1)!
    return [id, direction, pageSize, list.Messages.length]
  }
  messages.splice(0, Infinity, ...[16, 15, 14, 13, 12, 11].map((id) => item(id, 20 - id)))
  expect(await next()).toEqual([undefined, undefined, 50, 6])
  expect(await next(item(10, 10))).toEqual(['16', 'asc', 50, 6])
  expect(await next(item(17, 3))).toEqual(['16', 'asc', 50, 7])
  expect(await next()).toEqual(['11', 'desc', 50, 8])

  messages[0]!.push_content = 'corrected'
  await list.messageInSaveList('16')!.updateMessageFromNetwork()
  expect(list.messageInSaveList('16')!.DetailInfo).toBe('corrected')
})
