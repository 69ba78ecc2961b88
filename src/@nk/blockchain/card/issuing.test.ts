import { beforeEach, expect, test } from 'vitest'
import { AppConfig } from '@core/globals'
import { type CardPhone, openCards, readWallet } from '@test/cards'
import { CARD_PASSWORD, CARD_WORDS, emptyCard, issuedCard, type KeyCard, secretsOfCard } from '@test/peers/keyCard'
import { changeCardPassword, NewCardWallet, numberToRestore, UnclearPassword } from './issuing'
import { NFCManager } from './nfcManager'

let phone: CardPhone
beforeEach(async () => void (phone = await openCards()))

const tagOf = ({ id, text }: KeyCard) => ({ nfcID: id, text })

async function write(wallet: NewCardWallet, card = emptyCard()): Promise<KeyCard> {
  phone.reader.tap(card)
  const tag = await NFCManager.readNDEFText()
  await NFCManager.writeNDEFText(await wallet.register(tag.nfcID, await wallet.checkCard(tag), CARD_PASSWORD))
  return card
}

test('a new card has the coins of its series, and wants a new password', async () => {
  const card = await write(new NewCardWallet(CARD_WORDS, false))
  expect(await readWallet(phone, card)).toMatchObject({
    WalletID: expect.stringMatching(/^0\w+$/),
    Mnemonic: CARD_WORDS,
    Key0: secretsOfCard(card).Key0,
    NeedResetPw: true,
    SupportToken: ['BTC', 'ETH', 'RUDA', 'YCoin', 'BCH', 'LTC', 'BSV', 'NMC', 'DOGE'],
  })
})

test('only a genuine card without a wallet is written', async () => {
  const forged = emptyCard()
  phone.server.forged.add(forged.id)
  const wallet = new NewCardWallet(CARD_WORDS, false)
  const cases = [
    [forged, 'illegalCard'],
    [{ ...emptyCard(), text: '' }, 'illegalCard'],
    [{ ...emptyCard(), text: emptyCard().text }, 'illegalCard'],
    [issuedCard(phone.server), 'someInfoHadInCard2'],
  ] as const
  for (const [card, reason] of cases) await expect(wallet.checkCard(tagOf(card))).rejects.toMatchObject({ reason })

  const card = emptyCard()
  phone.line.mockReturnValueOnce(undefined)
  await expect(wallet.checkCard(tagOf(card)), 'no answer is no verdict').rejects.not.toHaveProperty('reason')
  expect(await wallet.checkCard({ nfcID: card.id, text: `${card.text}|` })).toBe(card.text)
})

test('the server may have the record already; any other refusal stops the write', async () => {
  const [wallet, { id, text }] = [new NewCardWallet(CARD_WORDS, false), emptyCard()]
  phone.line.mockReturnValueOnce({ code: 7, message: 'Closed today' }).mockReturnValueOnce({ code: 1000 })
  await expect(wallet.register(id, text, CARD_PASSWORD)).rejects.toThrow('Closed today')
  expect(wallet.registered).toBeNull()
  expect(await wallet.register(id, text, CARD_PASSWORD)).toContain(`${text}|0`)
})

test.each(['refused', 'lost'] as const)('a %s write is repeated on the same card alone', async (fault) => {
  const [wallet, card] = [new NewCardWallet(CARD_WORDS, false), emptyCard()]
  phone.reader.writeFaults.push(fault)
  await expect(write(wallet, card)).rejects.toThrow('Hold it still')
  expect(() => wallet.textToRepeat(tagOf(emptyCard()))).toThrow('another card')
  expect(() => wallet.textToRepeat({ nfcID: card.id, text: issuedCard(phone.server).text })).toThrow('holds a wallet')
  await NFCManager.writeNDEFText(wallet.textToRepeat(await NFCManager.readNDEFText()))
  expect((await readWallet(phone, card)).Mnemonic).toBe(CARD_WORDS)
})

test('a card that has taken the place of the one to be written keeps its wallet', async () => {
  const [card, other] = [emptyCard(), issuedCard(phone.server)]
  const { text } = other
  phone.reader.tap(card)
  const { nfcID } = await NFCManager.readNDEFText()
  const made = await new NewCardWallet(CARD_WORDS, false).register(nfcID, card.text, CARD_PASSWORD)
  phone.reader.tap(other)
  await expect(NFCManager.writeNDEFText(made)).rejects.toThrow()
  expect(other.text).toBe(text)
})

test('words and password bring back the key of a lost card, also after a wrong password', async () => {
  const lost = issuedCard(phone.server, { coins: ['BTC', 'XRP'] })
  const wallet = new NewCardWallet(CARD_WORDS, true)
  await expect(wallet.recoverKey0('000000')).rejects.toMatchObject({ reason: 'passwordError' })
  await wallet.recoverKey0(CARD_PASSWORD)
  const { Key0 } = secretsOfCard(lost)
  const recovered = await readWallet(phone, await write(wallet))
  expect(recovered).toMatchObject({ Key0, NeedResetPw: false })
  // Also those that the new card's series lacks
  expect(recovered.SupportToken).toEqual(expect.arrayContaining(['BTC', 'ETH', 'XRP']))
})

test('a new password changes the server’s record alone, also when its answer is lost', async () => {
  const card = issuedCard(phone.server, { isNew: true })
  const core = await readWallet(phone, card)
  phone.line.mockReturnValueOnce(undefined)
  await expect(changeCardPassword(core, CARD_PASSWORD), 'it may come late').rejects.toThrow(UnclearPassword)
  phone.line.mockImplementationOnce((...request) => void phone.server.handle(...request))
  const changed = await changeCardPassword(core, '777777')

  await expect(readWallet(phone, card)).rejects.toThrow('IncorrectPassword')
  await expect(changeCardPassword(core, '888888'), 'the old one is no longer valid').rejects.toThrow(UnclearPassword)
  phone.prompt.mockResolvedValue('777777')
  expect(await readWallet(phone, card)).toEqual({ ...core, Key1: '777777', NeedResetPw: false })
  expect(changed).toEqual({ ...core, Key1: '777777', NeedResetPw: false })
  expect(phone.server.records.size).toBe(1)

  phone.line.mockImplementationOnce((...request) => void phone.server.handle(...request)).mockReturnValueOnce(undefined)
  await expect(changeCardPassword(changed, '999999'), 'the phone is offline now').rejects.toThrow(UnclearPassword)
  phone.prompt.mockResolvedValue('999999')
  expect((await readWallet(phone, card)).Key1).toBe('999999')

  const busy = { code: 500, message: 'Busy' }
  phone.line.mockReturnValueOnce(busy)
  await expect(changeCardPassword({ ...changed, Key1: '999999' }, '111111')).rejects.toThrow('Busy')
  phone.line
    .mockImplementationOnce((...request) => (void phone.server.handle(...request), busy))
    .mockReturnValueOnce(busy)
  await expect(changeCardPassword({ ...changed, Key1: '999999' }, '111111')).rejects.toThrow(UnclearPassword)
  phone.prompt.mockResolvedValue('111111')
  expect((await readWallet(phone, card)).Key1, 'it was set before the error').toBe('111111')
})

test('only an erased card gets its number back, unless the build forces it', async () => {
  const [card, used, forged] = [emptyCard(), issuedCard(phone.server), emptyCard()]
  phone.server.forged.add(forged.id)
  const cases = [
    [{ ...card, text: '' }, { number: card.text }],
    [card, 'legalEmptyCard'],
    [used, 'hadWalletInfo'],
    [{ ...card, text: used.text }, 'hadIllegalData'],
    [{ ...card, text: 'note' }, 'illegalCard'],
    [{ ...forged, text: '' }, 'illegalCard'],
  ] as const
  for (const [held, finding] of cases) expect(await numberToRestore(tagOf(held))).toEqual(finding)

  phone.line.mockReturnValueOnce({ code: 0, data: { cardId: used.id, cardNo: card.text } })
  expect(await numberToRestore({ nfcID: card.id, text: '' }), 'an answer for another tag').toBe('illegalCard')
  AppConfig.forceRecoverCardPrefix = ['HZ']
  expect(await numberToRestore(tagOf(used))).toEqual({ number: used.text.split('|')[0] })
})
