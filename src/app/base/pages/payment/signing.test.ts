import { recoverAddress } from 'viem'
import { beforeEach, expect, test, vi } from 'vitest'
import type { biometricsManager } from '@core/biometricsManager'
import { BlockchainDef, install, RedEvave } from '@core/globals'
import type { CardReader, CardToken } from '@nk/blockchain/card/reader'
import { HDNodeForToken } from '@nk/blockchain/chain/keys'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { openWorld } from '@test/world'
import { NfcSignedBasePage, PaymentBiometricsPage } from './signing'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

const Mnemonic = 'abandon '.repeat(11) + 'about'
const own = '0x9858effd232b4033e47d90003d41ec34ecaeda94'
const ids = { own: '0card', other: '0other' }
const alert = vi.fn()
/** Which card each read finds. */
let cards: string[]
let page: NfcSignedBasePage
let wallet: HDWallet

beforeEach(async () => {
  ;({ wallet } = await openWorld())
  const node = HDNodeForToken(HDWallet.mnemonicToSeed(Mnemonic), { BelongToChain: 'Ethereum', AddressIndex: 0 })!
  const held = { WalletID: ids.own, Address: own, Name: BlockchainDef.COIN_NAME.ETH, hdNode: node }
  const card = () => ({ WalletID: cards.shift()!, Mnemonic, Key0: 'key' })
  const reader: CardReader = {
    startReadNFCCardWallet: (_, listener) => listener({ error: false, message: 'GetCardWalletInfo', data: card() }),
    startReadNFCCardData: (listener) => listener({ error: false, message: 'GetCardData', data: card() }),
    startVerifyNFCCardPassword() {},
    stopReadingNFCCardWallet() {},
    mainTokenFromCardCoreData: async () => held as object as CardToken,
    tokenListFromCardCoreData: async () => [held as object as CardToken],
    key0ToAccountPassword: () => '',
  }
  alert.mockReset()
  install({ DUDWallet: reader, Alert: alert })
  Object.assign(wallet, {
    WalletID: ids.own,
    signTransaction: HDWallet.signTransactionWithHDNode,
    signMessageHashWithPrivKey: HDWallet._signMessageHashWithPrivKey,
  })
  page = new NfcSignedBasePage({})
})

function payment() {
  const info = { Name: BlockchainDef.COIN_NAME.ETH, WalletID: ids.own, Address: own, Balance: '9' }
  const coin = createCoinWithInfo(info) as NorvikDAduriMainToken
  RedEvave.walletWithID(ids.own)!.HoldingChainCoin = [coin]
  return coin.createNewTransaction(own, '1', 1, 21000)!
}

test('a card signs a payment, which leaves only when the same card is held to the phone again', async () => {
  const done = vi.fn()
  cards = [ids.own, ids.own]
  const first = payment()
  await page.trySignTransactionWithCardWallet(wallet, first, done)
  expect(done).toHaveBeenCalledExactlyOnceWith({ error: false, message: '', data: first })

  cards = [ids.own, ids.other]
  const second = payment()
  await page.trySignTransactionWithCardWallet(wallet, second, done)
  expect(second.Hash).toBe(first.Hash)
  expect(done).toHaveBeenCalledTimes(1)
  expect(alert.mock.calls.map(([title]) => title)).toEqual(['Different card'])
})

test('a wallet that pays by biometrics asks for its password only when the check fails', async () => {
  const form = new PaymentBiometricsPage({})
  const sign = vi.spyOn(form, 'trySignTransaction').mockResolvedValue()
  const decryptWithBiometrics = vi.fn().mockResolvedValueOnce({ password: 'stored' }).mockRejectedValueOnce(false)
  install({
    RNBiometricsManager: { decryptWithBiometrics } as object as biometricsManager,
    passwordPrompt: async () => 'typed',
  })
  const transaction = payment()
  Object.assign(wallet, { BiometricsPay: true })
  await form.tryHDSignWithInputPassword(wallet, transaction)
  await form.tryHDSignWithInputPassword(wallet, transaction)
  expect(sign.mock.calls.map(([, , password]) => password)).toEqual(['stored', 'typed'])
})

test('an exchange site gets signatures that are under way, after one read', async () => {
  cards = [ids.own]
  const transaction = payment()
  const data = await new Promise<readonly Promise<unknown>[]>((resolve) => {
    void page.trySignDCTransactionWithCardWallet(wallet, [transaction], (completion) => resolve(completion.data))
  })
  expect(await Promise.all(data)).toEqual([transaction])
  expect(transaction.RawTxData).toMatch(/^0x/)
})

test('a card signs hashes for its own chains alone', async () => {
  const order = { WalletID: ids.own, BelongToChain: 'Ethereum', RawHash: 'ab'.repeat(32), SignRSV: null }
  const done = vi.fn()
  cards = [ids.own, ids.own, ids.own]
  await page.trySignHashSigOrderWithCardWallet(wallet, order, done)
  expect(done.mock.calls[0]![0]).toMatchObject({ error: false, data: expect.stringMatching(/^[\da-f]{130}$/) })
  await page.trySignHashSigOrderWithCardWallet(wallet, { ...order, BelongToChain: 'Tron' }, done)
  expect(done).toHaveBeenCalledTimes(1)
  expect(alert).toHaveBeenCalledTimes(1)
})

test('a card signs a holder’s consent with the key of the coin’s own address, and of no other', async () => {
  const hash = `0x${'ab'.repeat(32)}` as const
  const coin = payment().Coin!
  const form = new (class extends NfcSignedBasePage {
    sign = () => this.signHashWithCard(coin, hash)
  })({})
  cards = [ids.own, ids.own]
  expect((await recoverAddress({ hash, signature: `0x${await form.sign()}` })).toLowerCase()).toBe(own)
  cards = [ids.own, ids.other]
  expect(await form.sign()).toBeNull()
  cards = [ids.own, ids.own]
  coin.Address = `0x${'c0'.repeat(20)}`
  expect(await form.sign()).toBeNull()
})
