import { APP_EVENT, addAppEventListener } from '@core/events'
import { BlockchainDef, install, RedEvave, StoreMgr } from '@core/globals'
import { NotReadYet } from '@store/recordManager'
import { openStores } from '@store/storeMgr'
import { openWorld } from '@test/world'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { NorvikDAduriToken } from '../chain/evm/token'
import { listen, type Server } from '../../../../dev/servers'
import { coinFromStore, createCoinWithInfo, kindNameOfCoin } from '../chain/supportedCoins'
import { HDWallet } from './HDWallet'
import { hangingOn } from './holding'
import { isWalletHoldChain, walletHoldMainToken, walletHoldToken } from './walletTools'

const mine = '0x9858effd232b4033e47d90003d41ec34ecaeda94'
const other = '0x6fac4d18c912343bf86fa7049364dd4e424ab9c0'
const btc = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
const contract = '0xdac17f958d2ee523a2206994597c13d831ec7777'

const coins = {
  eth: { Name: 'Ethereum ETH', Address: mine },
  'eth elsewhere': { Name: 'Ethereum ETH', Address: other },
  token: { Contract: 'ERC20', ContractAddress: contract, Address: mine, Name: 'Token', Symbol: 'TOK', Decimal: 6 },
  'token in capitals': {
    Contract: 'ERC20',
    ContractAddress: contract.replace(/[a-f]/g, (c) => c.toUpperCase()),
    Address: mine,
    Name: 'Token',
    Symbol: 'TOK',
    Decimal: 6,
  },
  'token elsewhere': {
    Contract: 'ERC20',
    ContractAddress: contract,
    Address: other,
    Name: 'Token',
    Symbol: 'TOK',
    Decimal: 6,
  },
  'another token': {
    Contract: 'ERC20',
    ContractAddress: other,
    Address: mine,
    Name: 'Other',
    Symbol: 'OTH',
    Decimal: 18,
  },
  btc: { Name: 'Bitcoin BTC', Address: btc },
  'btc elsewhere': { Name: 'Bitcoin BTC', Address: '1mW6fDEMjKrDHvLvoEsaeLxSCzZBf3Bfg' },
} as const
type Coin = keyof typeof coins

async function hold(...names: Coin[]) {
  const { wallet } = await openWorld()
  wallet.saveToDataBase()
  const make = (name: Coin) => createCoinWithInfo({ ...coins[name], WalletID: wallet.WalletID })!
  for (const name of names) wallet.insertCoinToWallet(make(name))
  return { wallet, make }
}

test.each<[held: Coin[], added: Coin, joins: boolean]>([
  [['eth'], 'eth', false],
  [['eth'], 'eth elsewhere', true],
  [['eth', 'token'], 'token', false],
  [['eth', 'token'], 'token in capitals', false],
  [['eth', 'token'], 'token elsewhere', false],
  [['eth', 'token'], 'another token', true],
  [['eth'], 'btc', true],
])('a wallet with %j and one more %s: it joins is %s', async (held, added, joins) => {
  const { wallet, make } = await hold(...held)
  const coin = make(added)
  expect(wallet.insertCoinToWallet(coin) === coin).toBe(joins)
  expect(wallet.HoldingChainCoin).toHaveLength(held.length + (joins ? 1 : 0))
})

test.each<[held: Coin[], removed: Coin, left: number]>([
  [['btc', 'eth', 'token', 'another token'], 'eth', 1],
  [['btc', 'eth', 'token', 'another token'], 'token', 3],
  [['btc', 'eth'], 'eth elsewhere', 2],
  [['btc', 'eth'], 'btc', 1],
  [['btc', 'eth'], 'btc elsewhere', 2],
  [['eth'], 'token', 1],
])('a wallet with %j without its %s holds %i, also after a restart', async (held, removed, left) => {
  const { wallet, make } = await hold(...held)
  let told = 0
  addAppEventListener(APP_EVENT.hadRemoveTokenFromWallet, () => (told += 1))
  wallet.removeCoinFromWallet(make(removed))
  expect(wallet.HoldingChainCoin).toHaveLength(left)
  expect(told).toBe(left < held.length ? 1 : 0)

  const [record] = StoreMgr.HDWalletMgr.getAllWallet()
  expect(new HDWallet(record).HoldingChainCoin.map(({ DBKey }) => DBKey)).toEqual(
    wallet.HoldingChainCoin.map(({ DBKey }) => DBKey),
  )
})

test('what can’t be read keeps no coin from being taken away, and is named with what hangs on it', async () => {
  const { wallet } = await hold('eth', 'btc')
  const [first, second] = wallet.HoldingChainCoin
  vi.spyOn(first!, 'openEnds', 'get').mockImplementation(() => {
    throw new NotReadYet()
  })
  vi.spyOn(second!, 'openEnds', 'get').mockReturnValue(['payment'])
  expect([...hangingOn(wallet.HoldingChainCoin).keys()]).toEqual(['unread', 'payment'])
})

test('a token without its main coin gets it back', async () => {
  const { wallet } = await hold('token')
  const [record] = StoreMgr.HDWalletMgr.getAllWallet()
  const restarted = new HDWallet({ ...record, UID: wallet.WalletID })
  expect(restarted.HoldingChainCoinETH?.Address).toBe(mine)
})

test('sites find a coin by any of its names, and no empty list of coins', async () => {
  const { wallet } = await hold('eth', 'token', 'btc')
  const eth = wallet.HoldingChainCoinETH
  for (const text of ['ETH', 'ETHChain', 'Ethereum', 'Ethereum ETH'])
    expect(walletHoldMainToken(wallet, text)).toBe(eth)
  expect(walletHoldMainToken(wallet, 'OKU')).toBeNull()
  expect(isWalletHoldChain(wallet, BlockchainDef.CHAIN_NAME.DOVUruv)).toBe(false)
  const { ERC20TOKEN, ETHSTABLETOKEN } = BlockchainDef.COIN_NAME
  for (const name of [ERC20TOKEN!, ETHSTABLETOKEN!])
    expect(walletHoldToken(wallet, name, { ContractAddress: contract })).toMatchObject({ Symbol: 'TOK' })
})

test("nobody changes the decimals of the build's own tokens, however he writes their address", async () => {
  await openWorld()
  const ContractAddress = '0xdAC17F958D2ee523a2206206994597C13D831ec7'
  const usdt = createCoinWithInfo({ Contract: 'ERC20', ContractAddress, Symbol: 'USDT', Decimal: 18, Address: mine })
  expect(usdt).toMatchObject({ Decimal: 6, Symbol: 'USDT (ERC20)' })
})

test('a token that calls itself like a coin is never taken for it', async () => {
  const { wallet, make } = await hold()
  const { WalletID } = wallet
  const named = (Name: string, ContractAddress: string) =>
    createCoinWithInfo({ ...coins.token, Name, ContractAddress, WalletID })!
  const eth = make('eth')
  wallet.HoldingChainCoin = [named('Ethereum ETH', contract), named('MultiSigBTC', other), eth]
  expect(wallet.HoldingChainCoinETH).toBe(eth)
  expect(wallet.tokenWithName({ Name: 'Ethereum ETH', Address: mine })).toBe(eth)
  expect(wallet.migrationWalletBaseInfo().TokenInfoList).toHaveLength(1)
  const request = { from: mine, hashSignPairs: [{ hash: 'ab'.repeat(32) }] }
  await expect(wallet.signMultiSigBTCInputHash(request, 'password')).rejects.toThrow('Have no MultiSigBTC token')
})

test('a payment is answered while the balances of many tokens are asked for', async () => {
  const asked: string[] = []
  const answer: Server = (path) => {
    asked.push(path)
    return { code: 200, message: '', data: '1' }
  }
  const { url, close } = await listen({ '/api/eth/v2': answer })
  onTestFinished(close)
  const { wallet } = await openWorld({ url })
  const owner = { WalletID: wallet.WalletID, Address: mine }
  const tokens = Array.from({ length: 40 }, (_, i) => {
    const ContractAddress = `0x${String(i).padStart(40, '7')}`
    return createCoinWithInfo({
      Contract: 'ERC20',
      Name: 'Token',
      Symbol: 'TOK',
      Decimal: 6,
      ContractAddress,
      ...owner,
    })!
  })
  const eth = createCoinWithInfo({ Name: 'Ethereum ETH', ...owner })!
  wallet.HoldingChainCoin = [...tokens, eth]
  RedEvave.Blockchain.EthNetwork!.Network!.RequestInterval = 5
  const refresh = wallet.updateHoldingChainCoinBalance()
  await vi.waitFor(() => expect(asked).not.toEqual([]))
  await (eth as NorvikDAduriToken).updateNonce()
  expect(asked.length).toBeLessThan(8)
  await refresh
  expect(tokens.map(({ _BalanceCache }) => _BalanceCache)).toEqual(tokens.map(() => '1'))
})

test('each coin has its turn where every refresh is cut off by the next one', async () => {
  const { wallet } = await openWorld()
  const owner = { WalletID: wallet.WalletID, Name: BlockchainDef.COIN_NAME.OKU }
  const keyTypes = [274, 513, 1537]
  wallet.HoldingChainCoin = keyTypes.map((KeyType) =>
    createCoinWithInfo({ ...owner, KeyType, Address: `oku${KeyType}` })!,
  )
  const asked: unknown[] = []
  for (const coin of wallet.HoldingChainCoinOKU)
    vi.spyOn(coin, 'getListedBalance').mockImplementation(async () => {
      if (asked.push(coin.KeyType) < keyTypes.length) await wallet.updateHoldingChainCoinBalance()
    })
  await wallet.updateHoldingChainCoinBalance()
  expect(new Set(asked.slice(0, keyTypes.length))).toEqual(new Set(keyTypes))
})

test('a token that comes back while all of its chain still leave starts anew, and stays', async () => {
  const { wallet } = await openWorld()
  const owner = { WalletID: wallet.WalletID, Address: mine }
  const token = (i: number) => {
    const ContractAddress = `0x${String(i).padStart(40, '7')}`
    return createCoinWithInfo({ Contract: 'ERC20', Symbol: 'TOK', Decimal: 6, ContractAddress, ...owner })!
  }
  const eth = createCoinWithInfo({ Name: 'Ethereum ETH', ...owner })!
  wallet.HoldingChainCoin = [eth, ...Array.from({ length: 250 }, (_, i) => token(i))]
  for (const coin of wallet.HoldingChainCoin) Object.assign(coin, { _BalanceCache: '5' }).saveToDataBase()
  wallet.removeCoinFromWallet(eth)
  const back = token(249)
  wallet.insertCoinToWallet(back)
  expect(back._BalanceCache).toBe('0')
  const stored = () => StoreMgr.CoinERC20Mgr.list({ WalletID: wallet.WalletID, Balance: '5' })
  await vi.waitFor(() => expect(stored()).toEqual([]))
  expect(StoreMgr.CoinERC20Mgr.get(back.DBKey)).toMatchObject({ Balance: '' })
  expect(wallet.HoldingChainCoin).toEqual([back])
})

test('a payment that waits outlives the removal of its coin where the disk was too full to note it', async () => {
  const { wallet } = await openWorld()
  const coin = createCoinWithInfo({
    Name: BlockchainDef.COIN_NAME.OKU,
    KeyType: 274,
    Address: 'oku',
    WalletID: wallet.WalletID,
  })!
  wallet.insertCoinToWallet(coin)
  const payment = coin['newTransaction']({ Hash: 'ab', Time: 1, isLocalSendTx: true, RawTxData: '00' })!
  payment.saveToDataBase()
  coin.unshiftIntoTransactions(payment)
  coin.saveToDataBase()
  await StoreMgr.flushed()
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('No room left', 'QuotaExceededError')
  })
  wallet.removeCoinFromWallet(coin)
  await expect(StoreMgr.flushed()).rejects.toThrow()
  await StoreMgr.flushed().catch(() => {})
  put.mockRestore()
  install({ StoreMgr: await openStores() })
  const again = coinFromStore(kindNameOfCoin(coin)!, coin.DBKey!)
  expect(again?.Transactions.map(({ Hash }) => Hash)).toEqual(['ab'])
})
