import { expect, test } from 'vitest'
import { openApp } from '../app'
import { fillDisk } from '../peers/disk'
import { enterWallet } from '../wallet'

const held = { CompositeKey: 'a@1', Address: 'a', WalletID: '1' }
const coin = { ...held, Balance: '5', Nonce: 3 }
const wallet = { UID: '1', Name: 'Savings', Mnemonic: 'enciphered', PasswordHash: 'hash' }
const halfSigned = { Hash: 'random', WalletID: '1', Time: 1, isUnFinish: true, hashSignedPairs: '["s"]' }
const exchange = {
  Hash: 'h',
  Time: 1,
  UpdateTime: 1,
  Status: 0,
  PaymentAddress: 'a',
  PaymentTxHash: 'h',
  ProvideToAddress: 'b',
  PaymentTokenAmount: '1',
  ProvideTokenAmount: '2',
  PaymentTokenPrice: '1',
  ProvideTokenPrice: '1',
  Payment2ProvideRate: '2',
  Payment2ProvideFeeRate: '0',
  LockAddress: 'l',
}
const order = { CompositeKey: 'o', UID: 'o', WalletID: 'm', Partners: '[]', Threshold: 2, CoinKey: '{}', TxKey: 'h' }
const records = { wallet, coin, halfSigned, exchange, order }

test('what has been saved outlives a killed browser', async () => {
  const app = await openApp({ full: true, hasOwnBrowser: true })
  await app.page.waitForFunction(() => globalThis.core?.RedEvave)
  await app.page.evaluate(async (given) => {
    const { StoreMgr } = core
    StoreMgr.HDWalletMgr.pushWallet(given.wallet)
    StoreMgr.CoinETHMgr.pushToken(given.coin)
    StoreMgr.TransactionMultiKeyTRXMgr.pushCoinTransaction(given.halfSigned)
    StoreMgr.BizDBStore.T2TDExchangeDB.UsdtErc20ToOKU.pushOrder(given.exchange)
    StoreMgr.TronMultisigTxOrderMgr.push(given.order)
    await StoreMgr.AppAsyncStore.save({ key: 'k', data: 'text' })
    await StoreMgr.flushed()
  }, records)

  await app.restart('killed')
  await app.page.waitForFunction(() => globalThis.core?.RedEvave)
  const stored = await app.page.evaluate(async () => {
    const { StoreMgr } = core
    return {
      wallet: StoreMgr.HDWalletMgr.getWallet('1'),
      coin: StoreMgr.CoinETHMgr.get('a@1'),
      halfSigned: StoreMgr.TransactionMultiKeyTRXMgr.get('random'),
      exchange: StoreMgr.BizDBStore.T2TDExchangeDB.UsdtErc20ToOKU.get('h'),
      order: StoreMgr.TronMultisigTxOrderMgr.get('o'),
      text: await StoreMgr.AppAsyncStore.load({ key: 'k' }),
    }
  })
  expect(stored).toMatchObject({ ...records, text: 'text' })
})

const createOldFile = (record: object) => {
  const request = indexedDB.open('polygonDB', 1)
  request.onupgradeneeded = () =>
    request.result.createObjectStore('CoinMATIC', { keyPath: 'CompositeKey' }).put({ ...record, '#': 1 })
  request.onsuccess = () => request.result.close()
}

test('a file of an older schema version opens with its records', async () => {
  const app = await openApp({ full: true, prepare: (context) => context.addInitScript(createOldFile, held) })
  await app.page.waitForFunction(() => globalThis.core?.RedEvave)
  const coins = await app.page.evaluate(() => {
    core.StoreMgr.TransactionMATICMgr.push({ Hash: 'h', WalletID: '1', Time: 1 })
    return [core.StoreMgr.CoinMATICMgr.get('a@1'), core.StoreMgr.TransactionMATICMgr.get('h')]
  })
  expect(coins).toMatchObject([{ ...held, Nonce: 0 }, { Hash: 'h' }])
})

test('a second tab opens no store and says why', async () => {
  const app = await openApp()
  const second = await app.page.context().newPage()
  await second.goto(app.page.url())
  await second.getByRole('alert').waitFor()
  expect(await second.getByRole('alert').textContent()).toContain('open in another tab')
  await app.page.close()
  await second.getByRole('button', { name: 'Try again' }).click()
  await second.getByRole('alert').waitFor({ state: 'detached' })
})

test('a wallet is called saved only when it is', async () => {
  const app = await openApp({ hasOwnBrowser: true })
  const { page } = app
  const free = await fillDisk(page)
  await enterWallet(app)
  const alert = page.getByRole('dialog')
  await alert.getByText('no room left to save it').waitFor()
  await free()
  await alert.getByRole('button').click()
  await page.getByRole('button', { name: 'Recover the wallet' }).click()
  await page.getByRole('heading', { name: 'My OKUWallet' }).waitFor()
  await app.restart('killed')
  await app.page.getByRole('heading', { name: 'My OKUWallet' }).waitFor()
})
