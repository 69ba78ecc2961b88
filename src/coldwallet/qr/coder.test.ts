import { settings } from '@app/okuwallet/settings'
import { AppSetting } from '@core/globals'
import { seal } from '@test/peers/seal'
import { openWorld } from '@test/world'
import { beforeAll, expect, test } from 'vitest'
import { NorvikQRCoder } from './coder'
import { families, readFrame, splitText, writeFrames } from './frame'

beforeAll(() => openWorld())

const lengths = (length: number, size: number) => splitText('x'.repeat(length), size).map((page) => page.length)

test('pages differ in length by at most one character, the longer ones first', () => {
  expect(lengths(0, 600)).toEqual([])
  expect(lengths(600, 600)).toEqual([600])
  expect(lengths(601, 600)).toEqual([301, 300])
  expect(lengths(1201, 600)).toEqual([401, 400, 400])
  expect(lengths(101, 50)).toEqual([34, 34, 33])
})

test('reads what a device enciphered with another library', () => {
  const sealed = seal('2|Ab_9|0wallet-7|3|2|{"a"|', settings.codes.device)
  expect(sealed).toHaveLength(56)
  const page = { walletID: '0wallet-7', msgID: 'Ab_9', totalPage: 3, currentPage: 2, data: '{"a"|', version: 2 }
  expect(readFrame(`cold2:${sealed}`)).toEqual({ ...page, walletType: 'Cold', isSupportBle: false })
  expect(readFrame(`hot2:${sealed}`)?.data).toBe('{"a"|')
  for (const text of [
    `cold4:${sealed}`,
    `hot1:${sealed}`,
    `cold2: ${sealed}`,
    `cold2:${sealed}\n`,
    'hot2:AAAAAAAAAAAAAAAA',
  ])
    expect(readFrame(text), text).toBeNull()
})

const json = (fields: object) =>
  JSON.stringify({ source: 'hot', ver: 3, wid: '0000', id: 'aaaa', total: 1, index: 1, data: 'x', ...fields })

test.each([
  ['7|abcd|0000|1|1|x', { version: 7, walletType: 'Cold', data: 'x' }],
  ['1|abcd|OBW-1234|1|1|x', { walletType: 'OB', walletID: '1234' }],
  ['1|abcd|XYZ-OBW-1234|1|1|x', { walletType: 'OB', walletID: 'XYZ-OBW-1234' }],
  [json({}), { walletType: 'HD', version: 3 }],
  [json({ source: 'cold', ble: 1 }), { walletType: 'Cold', isSupportBle: true }],
  [json({ source: { toString: 1 } }), null],
  [json({ source: 'constructor' }), { walletType: null }],
  [json({ source: 'multisig', ver: 1 }), { walletType: 'MultisigAccount' }],
  [json({ ver: 501, wid: 'OBW-0abc' }), { walletType: 'OB', walletID: '0abc' }],
  ['1|abc|0000|1|1|x', null],
  ['1|abcde|0000|1|1|x', null],
  ['1|abcd|000|1|1|x', null],
  ['1|abcd|0000|01|1|x', null],
  ['1|abcd|0000|1|0|x', null],
  ['1|abcd|0000|1|2|x', null],
  ['1|abcd|0000|1|1|', null],
  [json({ index: 2 }), null],
  [json({ total: '1' }), null],
  [json({ data: '' }), null],
  ['{"from":"REZo"}', null],
  ['null', null],
  ['', null],
])('frame %s', (text, frame) => {
  if (frame) expect(readFrame(text)).toMatchObject(frame)
  else expect(readFrame(text)).toBeNull()
})

test.each(Object.entries(families))('a long message comes back whole: %s', (_, family) => {
  const message = JSON.stringify({ function: 'wallet', data: '💰|é'.repeat(400) })
  for (const EncryptQRCode of [true, false]) {
    Object.assign(AppSetting.setting, { EncryptQRCode, QRCodeSizePerPage: 599 })
    const frames = writeFrames(family, message, { walletID: '0wallet' })
    expect(frames.length).toBeGreaterThan(3)
    expect(frames.join()).not.toMatch(/[\ud800-\udfff]/)
    const isSealed = 'tag' in family && EncryptQRCode
    expect(frames.every((frame) => frame.includes('0wallet') !== isSealed)).toBe(true)
    const coder = new NorvikQRCoder()
    const last = frames.map((frame) => coder.decodeQRCodeString(frame)).at(-1)!
    expect(last).toMatchObject({ message: 'FINISH_RECEIVE_MESSAGE', data: { version: family.version } })
    expect(JSON.parse((last.data as { rawStr: string }).rawStr)).toEqual(JSON.parse(message))
  }
  expect(writeFrames(family, message, { onePage: true })).toHaveLength(1)
})

test('joins pages in their order and keeps them when a wrong one comes between', () => {
  const coder = new NorvikQRCoder()
  const scan = (id: string, page: number, total = 3) => {
    const { message, data } = coder.decodeQRCodeString(`2|${id}|0wallet|${total}|${page}|<${page}>`)
    return data && 'needNumber' in data ? [message, data.needNumber] : [message, data]
  }
  expect(coder.decodeQRCodeString('hello')).toEqual({ message: 'ERR_INVALID_MESSAGE_FORMAT', data: null })
  expect(scan('aaaa', 2)).toEqual(['ERR_MISSING_PRE_INFORMATION', 1])
  expect(scan('aaaa', 1)).toEqual(['SUCCESS_RECEIVE_AND_NEED_NEXT_PAGE', 2])
  expect(scan('aaaa', 1)).toEqual(['ERR_INCORRECT_ORDER', 2])
  expect(scan('aaaa', 3)).toEqual(['ERR_INCORRECT_ORDER', 2])
  expect(scan('bbbb', 2)).toEqual(['ERR_INVALID_MESSAGE_ID', null])
  expect(scan('aaaa', 2, 4)).toEqual(['ERR_DIFFERENT_TOTAL_PAGE_IN_ONE_MESSAGE', 2])
  expect(scan('aaaa', 2)).toEqual(['SUCCESS_RECEIVE_AND_NEED_NEXT_PAGE', 3])
  const message = { version: 2, walletType: 'Cold', walletID: '0wallet', rawStr: '<1><2><3>' }
  expect(scan('aaaa', 3)).toEqual(['FINISH_RECEIVE_MESSAGE', message])
  expect(scan('cccc', 1)).toEqual(['SUCCESS_RECEIVE_AND_NEED_NEXT_PAGE', 2])
  expect(scan('dddd', 1)).toEqual(['SUCCESS_RECEIVE_AND_NEED_NEXT_PAGE', 2])
  expect(scan('dddd', 2, 2)).toEqual(['ERR_DIFFERENT_TOTAL_PAGE_IN_ONE_MESSAGE', 2])
})
