import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { AppConfig } from '@core/globals'
import { platform } from '@platform'
import { type CardPhone, finalReport, openCards, readWallet } from '@test/cards'
import { CARD_PASSWORD, CARD_WORDS, emptyCard, issuedCard, type KeyCard, secretsOfCard } from '@test/peers/keyCard'
import {
  type CardReport,
  startReadNFCCardData,
  startReadNFCCardWallet,
  startVerifyNFCCardPassword,
  stopReadingNFCCardWallet,
} from './reader'
import { cardStringToInfo } from './record'

let phone: CardPhone
let card: KeyCard

beforeEach(async () => {
  phone = await openCards()
  phone.reader.tap((card = issuedCard(phone.server)))
})

const read = async (aim: string | null = null) =>
  (await finalReport((tell) => startReadNFCCardWallet(aim, tell))).message
const answerWith = (change: object) =>
  phone.line.mockImplementationOnce((...request) => {
    const { data } = phone.server.handle(...request) as { data: object }
    return { code: 0, data: { ...data, ...change } }
  })

test.each([
  ['HZ1234567', 'HZ1234567', null, null],
  ['HZ1234', null, null, null],
  ['|', null, null, null],
  ['HZ1234567|', 'HZ1234567', null, null],
  ['HZ1234567|0abc', 'HZ1234567', null, null],
  ['HZ1234567|0abc|x|y', 'HZ1234567', '0abc', 'x|y'],
])('the text %s is split at its first two bars', (text, CardID, WalletID, EncryptData) => {
  expect(cardStringToInfo(text)).toEqual({ CardID, WalletID, EncryptData })
})

test('card, password and server open a wallet that other code has written', async () => {
  const [CardID, WalletID] = card.text.split('|')
  expect(await readWallet(phone, card)).toEqual({
    WalletID,
    CardID,
    NFCID: card.id,
    Index: [...phone.server.records.keys()][0],
    Mnemonic: CARD_WORDS,
    Key0: secretsOfCard(card).Key0,
    Key1: CARD_PASSWORD,
    NeedResetPw: false,
    SupportToken: ['BTC', 'ETH', 'USDT(ERC20)'],
  })
})

test('cards that are not the one asked for end the read before the password', async () => {
  const [forged, other] = [emptyCard(), issuedCard(phone.server)]
  phone.server.forged.add(forged.id)
  const [number, walletID] = card.text.split('|')
  const cases: [KeyCard, string][] = [
    [emptyCard(), 'LegalEmptyCard'],
    [forged, 'InvalidCardData'],
    [{ ...emptyCard(), id: '' }, 'InvalidCardData'],
    [{ ...card, text: '' }, 'InvalidCardData'],
    [{ ...card, text: [number, walletID, other.text.split('|')[2]].join('|') }, 'InvalidCardData'],
    [other, 'NotAimWalletID'],
  ]
  for (const [held, result] of cases) {
    phone.reader.tap(held)
    expect(await read(walletID), held.text).toBe(result)
  }
  AppConfig.supportCardIDPrefix = ['JX']
  phone.reader.tap(card)
  expect(await read()).toBe('InvalidCardData')
  vi.spyOn(platform.nfc, 'connect').mockRejectedValueOnce(new DOMException('', 'DataError'))
  expect(await read()).toBe('InvalidCardData')
  expect(phone.prompt).not.toHaveBeenCalled()
})

test('what a card says cannot add fields to a request', async () => {
  const [genuine, copy] = [emptyCard(), emptyCard()]
  phone.reader.tap({ id: copy.id, text: `${genuine.text}&cid=${genuine.id}` })
  expect(await read()).toBe('InvalidCardData')
  expect(phone.line.mock.calls[0]![1]).toEqual({ cid: copy.id, cno: `${genuine.text}&cid=${genuine.id}` })
})

test('a wrong password, a cancelled prompt and a server that fails are told apart', async () => {
  phone.prompt.mockResolvedValueOnce('000000').mockRejectedValueOnce('cancel')
  expect([await read(), await read()]).toEqual(['IncorrectPassword', 'UserCancel'])
  phone.line.mockReturnValueOnce(undefined)
  expect(await read()).toBe('ConnectionError')
  for (const change of [{ index: 'another' }, { encMnemonic: undefined }]) {
    answerWith(change)
    expect(await read()).toBe('InvalidServerData')
  }
})

test('only the number 1 asks for a new password', async () => {
  answerWith({ needResetPsk: '1' })
  expect((await readWallet(phone, card)).NeedResetPw).toBe(false)
  expect((await readWallet(phone, issuedCard(phone.server, { isNew: true }))).NeedResetPw).toBe(true)
})

test('the lesser reads give the card’s record and nothing secret', async () => {
  const data = cardStringToInfo(card.text)
  expect(await finalReport(startReadNFCCardData)).toEqual({ error: false, message: 'GetCardData', data })
  expect(phone.line).not.toHaveBeenCalled()
  const verify = () => finalReport((tell) => startVerifyNFCCardPassword(data.WalletID, tell))
  expect(await verify()).toEqual({ error: false, message: 'CardWalletPwCorrect', data })
  phone.prompt.mockResolvedValueOnce('000000')
  expect((await verify()).message).toBe('IncorrectPassword')
  phone.reader.tap(emptyCard())
  expect((await finalReport(startReadNFCCardData)).message).toBe('InvalidCardData')
})

test.each([
  ['has timed out', () => vi.advanceTimersByTimeAsync(16_000), ['ConnectionTimeout']],
  ['was stopped', stopReadingNFCCardWallet, []],
  ['was replaced', () => finalReport(startReadNFCCardData), []],
])('a read that %s drops the server’s late answer', async (_, end, last) => {
  vi.useFakeTimers({ shouldAdvanceTime: true, toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const messages: CardReport['message'][] = []
  const answer = await new Promise<() => void>((asked) => {
    phone.line.mockImplementationOnce(
      (...request) => new Promise((resolve) => asked(() => resolve(phone.server.handle(...request)))),
    )
    startReadNFCCardWallet(null, ({ message }) => messages.push(message))
  })
  await end()
  answer()
  await readWallet(phone, card) // by its end the late answer has long arrived
  expect(messages).toEqual(['StartConnectServer', ...last])
})
