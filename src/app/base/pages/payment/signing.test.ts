import { recoverAddress } from 'viem'
import { mnemonicToAccount } from 'viem/accounts'
import { beforeEach, expect, test, vi } from 'vitest'
import type { biometricsManager } from '@core/biometricsManager'
import { install } from '@core/globals'
import type { DUDWallet } from '@nk/blockchain/card/DUDWallet'
import { EthereumETH } from '@nk/blockchain/chain/ethereum/index'
import { bindCard, openCards } from '@test/cards'
import { CARD_WORDS, issuedCard, type KeyCard, secretsOfCard } from '@test/peers/keyCard'
import { NfcSignedBasePage, PaymentBiometricsPage } from './signing'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

const alert = vi.fn()
let phone: Awaited<ReturnType<typeof openCards>>
let card: KeyCard
let page: NfcSignedBasePage
let wallet: DUDWallet

beforeEach(async () => {
  phone = await openCards()
  card = issuedCard(phone.server)
  wallet = await bindCard(phone, card)
  alert.mockReset()
  install({ Alert: alert })
  page = new NfcSignedBasePage({})
})

function payment() {
  const coin = wallet.HoldingChainCoinETH!
  return coin.createNewTransaction(coin.Address!, '0', 1, 21000)!
}
const titles = () => alert.mock.calls.map(([title]) => title)

test('a card signs a payment, which leaves only when the same card is held to the phone again', async () => {
  const done = vi.fn()
  const first = payment()
  await page.trySignTransactionWithCardWallet(wallet, first, done)
  expect(done).toHaveBeenCalledExactlyOnceWith({ error: false, message: '', data: first })

  phone.reader.tap(card, issuedCard(phone.server))
  const second = payment()
  await page.trySignTransactionWithCardWallet(wallet, second, done)
  expect(second.Hash).toBe(first.Hash)
  expect(done).toHaveBeenCalledTimes(1)
  expect(titles()).toEqual(['Different card'])
})

test('a card signs nothing for an address that is not its own', async () => {
  const foreign = Object.assign(payment(), { FromAddress: `0x${'c0'.repeat(20)}` })
  await page.trySignTransactionWithCardWallet(wallet, foreign)
  expect(foreign.RawTxData).toBeFalsy()
  expect(titles()).toEqual(['Different card'])
})

test('a wallet that pays by biometrics asks for its password only when the check fails, and again after a wrong one', async () => {
  const form = new PaymentBiometricsPage({})
  const sign = vi.spyOn(form, 'trySignTransaction').mockResolvedValue()
  const decryptWithBiometrics = vi.fn().mockResolvedValueOnce({ password: 'stored' }).mockRejectedValueOnce(false)
  const passwordPrompt = vi.fn().mockResolvedValueOnce('typo').mockResolvedValueOnce('typed')
  install({ RNBiometricsManager: { decryptWithBiometrics } as object as biometricsManager, passwordPrompt })
  alert.mockImplementationOnce((_title, _message, [ok]) => ok.onPress())
  const transaction = payment()
  const keys = Object.assign(phone.wallet, {
    BiometricsPay: true,
    checkPassword: async (password: string) => password === 'typed',
  })
  await form.tryHDSignWithInputPassword(keys, transaction)
  await form.tryHDSignWithInputPassword(keys, transaction)
  expect(sign.mock.calls.map(([, , password]) => password)).toEqual(['stored', 'typed'])
  expect(passwordPrompt.mock.calls[1]).toEqual(passwordPrompt.mock.calls[0])
  expect(titles()).toEqual(['Not signed'])
})

test('an exchange site gets signatures that are under way, after one read', async () => {
  phone.reader.tap(card, issuedCard(phone.server))
  const transaction = payment()
  const data = await new Promise<readonly Promise<unknown>[]>((resolve) => {
    void page.trySignDCTransactionWithCardWallet(wallet, [transaction], (completion) => resolve(completion.data))
  })
  expect(await Promise.all(data)).toEqual([transaction])
  expect(transaction.RawTxData).toMatch(/^0x/)
})

test('a card signs hashes for its own chains alone', async () => {
  const order = { WalletID: wallet.WalletID, BelongToChain: 'Ethereum', RawHash: 'ab'.repeat(32), SignRSV: null }
  const done = vi.fn()
  await page.trySignHashSigOrderWithCardWallet(wallet, order, done)
  const signer = await recoverAddress({ hash: `0x${order.RawHash}`, signature: `0x${done.mock.calls[0]![0].data}` })
  expect(signer.toLowerCase()).toBe(wallet.HoldingChainCoinETH!.Address)
  await page.trySignHashSigOrderWithCardWallet(wallet, { ...order, BelongToChain: 'Tron' }, done)
  expect(done).toHaveBeenCalledTimes(1)
  expect(alert).toHaveBeenCalledTimes(1)
})

test('a card signs a holder’s consent with the key of the coin’s own address, and of no other', async () => {
  const hash = `0x${'ab'.repeat(32)}` as const
  const coin = payment().Coin!
  const form = new (class extends NfcSignedBasePage {
    sign = (by = coin) => this.signHashWithCard(by, hash)
  })({})
  const { passphrase } = secretsOfCard(card)
  const Address = mnemonicToAccount(CARD_WORDS, { passphrase, addressIndex: 2 }).address.toLowerCase()
  const further = new EthereumETH({ WalletID: wallet.WalletID, Address, AddressIndex: 2 })
  for (const by of [coin, further])
    expect((await recoverAddress({ hash, signature: `0x${await form.sign(by)}` })).toLowerCase()).toBe(by.Address)
  phone.reader.tap(card, issuedCard(phone.server), card)
  expect(await form.sign()).toBeNull()
  coin.Address = `0x${'c0'.repeat(20)}`
  expect(await form.sign()).toBeNull()
})
