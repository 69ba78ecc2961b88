import { BlockchainDef, PushNotifyMgr, RedEvave } from '@core/globals'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { openDeFiWorld } from '@test/defi'
import { expect, test, vi } from 'vitest'
import type { RelatedCoins } from '../requests'
import { DeFiManager } from './DeFiManager'
import { DeFiNetwork } from './DeFiNetwork'
import { selectValidWallets } from './DeFiWebProtocol'
import type { ActionInterface } from './tasks'

const BTC = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
const Y = 'ab'.repeat(20)
const GOLD = '59474f4c44000000000000000000000000000000'

const coin = (info: object | undefined, Address: string) => createCoinWithInfo({ ...info, Address, Balance: '1000' })!

/** "Test" holds BTC alone, "Rich" also Tether on Omni, YCoin and YGOLD; "Watched" has no keys. */
async function openPhone() {
  const world = await openDeFiWorld()
  const { COIN_NAME, TOKEN_INFO } = BlockchainDef
  const rich = new HDWallet({ UID: '0rich', Name: 'Rich' })
  RedEvave.WalletMgr.WalletAccounts.push(rich)
  world.wallet.HoldingChainCoin = [coin({ Name: COIN_NAME.BTC }, BTC)]
  rich.HoldingChainCoin = [
    ...[{ Name: COIN_NAME.BTC }, TOKEN_INFO.OMNI!.USDT].map((info) => coin(info, BTC)),
    ...[{ Name: COIN_NAME.YCoin }, TOKEN_INFO.YCST!.YGOLD].map((info) => coin(info, `0x${Y}`)),
  ]
  await RedEvave.WalletMgr.createOBWallet({ name: 'Watched', tokenList: [{ Name: COIN_NAME.BTC!, Address: BTC }] })
  return { ...world, rich }
}

/** A site whose user closes the panel for hashes, and signs every payment in BTC. */
function openSite(related: RelatedCoins) {
  const heard: string[] = []
  const page = {
    visit: new AbortController().signal,
    sendDataToWebView: (text: string) => void heard.push(text),
    waitOpenly: (work) => work,
    updateCoinBalanceInfo: async () => {},
    popETHLikeHashSignViewIn: (_, __, done) => done(true, 'User cancel'),
    popBtcTxViewIn: (_, info, done) => done(false, 'Success', { ...info, Transaction: { Hash: info.Amount } as never }),
    sendSignedTransaction: vi.fn(async () => {}),
  } satisfies Partial<ActionInterface>
  const manager = new DeFiManager(page as Partial<ActionInterface> as ActionInterface)
  manager.initDefaultWallet(related)
  const post = (message: object) => manager.onReceiveMessage(JSON.stringify(message))
  const next = () => vi.waitUntil(() => heard.shift(), { interval: 1, timeout: 30_000 })
  const ask = async (message: object) => (post(message), JSON.parse(await next()))
  return { manager, page, post, next, ask }
}

test('a wallet serves a site when it has keys and every coin that the site names', async () => {
  await openPhone()
  const cases: [RelatedCoins | null, valid: string, invalid: string][] = [
    [null, 'Rich,Test,Watched', ''],
    [{ Moon: { MOON: {} } }, 'Rich,Test', ''],
    [{ BTC: { BTCChain: {} } }, 'Rich,Test', ''],
    [{ BTCChain: { BTC: {}, USDT: { pID: 31 } } }, 'Rich', 'Test'],
    [{ BTCChain: { USDT: { pID: '31' } } }, '', 'Rich,Test'],
    [{ YChain: { YCoin: {}, Other: {}, YGOLD: { cAddress: `0x${GOLD.toUpperCase()}` } } }, 'Rich', 'Test'],
    [{ YChain: { YGOLD: { cAddress: `0xych${GOLD}` } } }, '', 'Rich,Test'],
    [{ BTCChain: {}, ETHChain: {} }, '', 'Rich,Test'],
  ]
  for (const [related, ...expected] of cases) {
    const lists = Object.values(selectValidWallets(related)).map((list) => list.map(({ Name }) => Name).toSorted())
    expect(lists.map(String), JSON.stringify(related)).toEqual(expected)
  }
})

const sign = (data: object) => ({
  action: 'signEthHash',
  data: { belongToChain: 'YCoin', rawHash: 'cd'.repeat(32), ...data },
})

test('every request has its answer, under its own id', async () => {
  await openPhone()
  const { manager, ask, next } = openSite({ YChain: {} })
  const addresses = { wallet: 'Rich', deviceUID: PushNotifyMgr.GETUI_CID, BTC, YCoin: `0xych${Y}` }
  const cases: [request: object, message: string, data?: unknown][] = [
    [{ action: 'getAddress', related_coins: { BTCChain: {}, YChain: {}, ETH: {} } }, 'Success', addresses],
    [{ action: 'getAddress', related_coins: { JXCChain: {} } }, 'unknown token symbol list'],
    [{ action: 'getAddress' }, 'Invalid action data'],
    [{ action: 'reSelectWallet', related_coins: { BTC: null } }, 'Invalid action data'],
    [{ action: 'constructor' }, 'Unknown action type'],
    [sign({ needGas: '1000' }), 'User cancel', ''],
    [sign({ needGas: '1001' }), 'No enough balance for gas fee'],
    [sign({ rawHash: ['cd'] }), 'Invalid action data'],
    [sign({ belongToChain: 'ETH' }), 'No available sign token'],
    [sign({ belongToChain: 'BTC' }), 'No available sign token'],
    [{ action: 'sendYUSDTx', data: { to: `0x${Y}`, value: '1' } }, 'No available pay token'],
    [{ action: 'sendBtcTx', data: { to: BTC, value: '0.5' } }, 'Invalid action data'],
    [{ action: 'sendBtcTx', data: { to: `0x${Y}`, value: '600' } }, 'Invalid action data'],
  ]
  for (const [actionID, [request, message, data = null]] of cases.entries())
    expect(await ask({ ...request, actionID })).toMatchObject({ actionID, error: message !== 'Success', message, data })

  manager.onReceiveMessage('hello')
  expect(await next()).toBe('Invalid message format')
  expect(await openSite({ ETH: {} }).ask(cases[0]![0])).toMatchObject({ message: 'No available wallet' })
})

test('a confirmation finds the first open payment of its id, and only a confirmed one leaves', async () => {
  await openPhone()
  const { page, ask } = openSite({})
  const pay = (value: string) =>
    ask({ action: 'sendBtcTx', actionID: 7, data: { to: BTC, value, needConfirmed: true } })
  const confirm = (data: object) => ask({ action: 'confirmYUSDTx', actionID: 7, data })

  expect(await pay('600')).toMatchObject({ action: 'confirmBtcTx', actionID: 7, data: { hash: '600' } })
  expect(await confirm({ result: 'no', message: 'Sold out' })).toMatchObject({ error: true, message: 'Sold out' })
  expect(page.sendSignedTransaction).not.toHaveBeenCalled()

  await pay('700')
  await pay('800')
  expect(await confirm({ result: 'txConfirmed' })).toMatchObject({ action: 'sendBtcTx', data: { hash: '700' } })
  expect(page.sendSignedTransaction).toHaveBeenCalledExactlyOnceWith({ Hash: '700' }, page.visit)
})

test('the service lists its products, and hears which wallets this phone has', async () => {
  const { rich, wallet, heard, replies, switchOff } = await openPhone()
  const network = new DeFiNetwork()
  expect(await network.getDeFiFinancial()).toMatchObject([
    { Name: 'Gold vault', SupportToken: ['ETH'], RelatedToken: { BTCChain: { USDT: { pID: 31 } } } },
    { Name: 'Savings', SupportToken: ['BTC'] },
  ])
  const power = async (btcAddress: string) => (await network.getPowerFinancial({ btcAddress }))[0]!.Description
  expect([await power(BTC), await power('1&list=x')]).toEqual([`Pays to ${BTC}`, 'Needs a Bitcoin address'])
  replies.push({ code: 200, data: [null, { link_url: 'javascript:alert(1)' }] }, { code: 10001 })
  expect(await network.getDeFiFinancial()).toEqual([])
  await expect(network.getDeFiFinancial()).rejects.toThrow('not offered in your country')

  await DeFiManager.registerWalletDevice(rich)
  await DeFiManager.unRegisterWalletDevice(rich)
  const registered = { wallet_address: `0xych${Y}`, device_id: PushNotifyMgr.GETUI_CID }
  expect(heard.slice(-2)).toMatchObject([0, 1].map((type) => ({ ...registered, type })))
  await expect(DeFiManager.registerWalletDevice(wallet)).rejects.toThrow('No register api')
  wallet.HoldingChainCoin = rich.HoldingChainCoin
  await expect(DeFiManager.unRegisterWalletDevice(rich)).rejects.toThrow('exist other wallet')

  switchOff()
  expect(await network.getDeFiFinancial()).toEqual([])
  await expect(DeFiManager.unRegisterWalletDevice(rich)).rejects.toThrow('not need unregister')
})
