import { APP_EVENT, addAppEventListener } from '@core/events'
import { AppConfig, BlockchainDef, install, RedEvave, StoreMgr } from '@core/globals'
import { openStores } from '@store/storeMgr'
import { openWorld } from '@test/world'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MultiSigBTCHelper } from '../chain/bitcoin/MultiSigBTCHelper'
import { ERC721Token } from '../chain/ethereum/index'
import { coinFromStore, createCoinWithInfo, kindNameOfCoin } from '../chain/supportedCoins'
import { MultiKeyTRX } from '../chain/tron/coin/multiKey'
import { blockchainWalletMgr } from './blockchainWalletMgr'
import { CSWallet } from './CSWallet'

const eth = { Name: 'Ethereum ETH', BelongToChain: 'Ethereum', Address: '0x9858effd232b4033e47d90003d41ec34ecaeda94' }
const btc = { Name: 'Bitcoin BTC', BelongToChain: 'Bitcoin', Address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA' }
const moved = { ...btc, Address: '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2' }
const usdt = {
  Name: 'Tether USD',
  Contract: 'ERC20',
  BelongToChain: 'Ethereum',
  ContractAddress: '0xdac17f958d2ee523a2206206994597c13d831ec7',
  Address: eth.Address,
}
const shouted = { ...usdt, ContractAddress: usdt.ContractAddress.toUpperCase().replace('0X', '0x') }
const namesake = { ...usdt, ContractAddress: '0x4fabb145d64652a948d72533023f6e7a623c7c53' }
const unknown = { Name: 'Litecoin LTC', BelongToChain: 'Litecoin', Address: 'LUWPbpM43E2p7ZSh8cyTBEkvpHmr3cB8Ez' }

beforeEach(async () => {
  const { wallet } = await openWorld()
  await RedEvave.WalletMgr.deleteWalletAccount(wallet)
})
afterEach(async () => {
  for (const wallet of RedEvave.WalletMgr.WalletAccounts.slice()) await RedEvave.WalletMgr.deleteWalletAccount(wallet)
})
const device = (tokenList: object[]) => ({ walletID: 'device-1', walletName: 'Vault', tokenList: tokenList as [] })

test.each([
  ['the same coins', [eth, btc, usdt], [eth, btc, usdt], ['stays', 'stays', 'stays']],
  ['a token in capitals', [eth, usdt], [eth, shouted], ['stays', 'stays']],
  ['another token of the same name', [eth, usdt], [eth, namesake, usdt], ['stays', 'stays', 'joins']],
  ['another address', [eth, btc], [eth, moved], ['stays', 'joins']],
  ['one coin less', [eth, btc], [eth], ['stays']],
  ['a coin that the build lacks', [eth], [unknown, eth, btc], ['stays', 'joins']],
  ['nothing', [eth, btc], [], []],
])('a device that tells %s again', async (_, first, second, expected) => {
  const wallet = await RedEvave.WalletMgr.importColdStorageWallet(device(first))
  const before = [...wallet.HoldingChainCoin]
  expect(await RedEvave.WalletMgr.importColdStorageWallet(device(second))).toBe(wallet)
  expect(wallet.HoldingChainCoin.map((coin) => (before.includes(coin) ? 'stays' : 'joins'))).toEqual(expected)
  const stored = [...StoreMgr.CoinBTCMgr.list(), ...StoreMgr.CoinETHMgr.list(), ...StoreMgr.CoinERC20Mgr.list()]
  expect(stored).toHaveLength(expected.length)
})

test('a device that is bound again takes no shared account away, nor what pays its fees', async () => {
  const key = '03a34b99f22c790c4e36b2b3c2c35a36db06226e41c692fc82b8b56ac1c540c5bd'
  const { address: Address, redeemScript: RedeemScript } = MultiSigBTCHelper.addressOfKeys([key], 1)
  const trx = { Name: 'Tron TRX', BelongToChain: 'Tron', Address: 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH' }
  const wallet = await RedEvave.WalletMgr.importColdStorageWallet(device([eth, btc, trx]))
  const { WalletID } = wallet
  const PublicKeys = [{ publicKey: key, tag: 'x' }]
  const joined = [
    MultiSigBTCHelper.createCoinWithInfo({ Address, RedeemScript, PublicKeys, SignTotal: 1, WalletID }),
    new MultiKeyTRX({ Address: 'TJRabPrwbZy45sbavfcjinPJC18kjpRTv8', WalletID, AddressIndex: 7 }),
  ]
  for (const coin of joined) wallet.insertCoinToWallet(coin)
  await RedEvave.WalletMgr.importColdStorageWallet(device([moved]))
  const names = () => wallet.HoldingChainCoin.map(({ ShowName }) => ShowName).toSorted()
  expect(names()).toEqual(['Bitcoin', 'MultiKey Tron', 'MultiSig Bitcoin', 'Tron TRX'])
  expect(wallet.HoldingChainCoinBTC!.Address).toBe(moved.Address)
})

test('a token that may have money stays when a device is bound again that has never heard of it', async () => {
  const wallet = await RedEvave.WalletMgr.importColdStorageWallet(device([eth, btc]))
  const unasked = { ...usdt, ContractAddress: '0x6b175474e89094c44da98b954eedeac495271d0f' }
  for (const [token, balance] of [
    [usdt, '1000000'],
    [namesake, '0'],
    [unasked, ''],
  ] as const)
    wallet.insertCoinToWallet(createCoinWithInfo({ ...token, WalletID: wallet.WalletID, Balance: balance })!)
  await RedEvave.WalletMgr.importColdStorageWallet(device([eth, btc]))
  const contracts = () => wallet.HoldingChainCoin.flatMap(({ ContractAddress }) => ContractAddress ?? [])
  expect(contracts()).toEqual([usdt.ContractAddress, unasked.ContractAddress])
  await RedEvave.WalletMgr.importColdStorageWallet(device([btc]))
  expect(contracts()).toEqual([])
})

test('a device that is bound again vouches for no shared address that only a backup code has told', async () => {
  Object.defineProperty(AppConfig, 'isSupportCSWallet', { value: true })
  const { WalletMgr } = RedEvave
  const wallet = await WalletMgr.importColdStorageWallet(device([btc]))
  const key = '03a34b99f22c790c4e36b2b3c2c35a36db06226e41c692fc82b8b56ac1c540c5bd'
  const { address: Address, redeemScript: RedeemScript } = MultiSigBTCHelper.addressOfKeys([key], 1)
  const PublicKeys = [{ publicKey: key, tag: 'x' }]
  const shared = { Address, RedeemScript, PublicKeys, SignTotal: 1, WalletID: wallet.WalletID }
  wallet.insertCoinToWallet(MultiSigBTCHelper.createCoinWithInfo(shared))
  const backup = WalletMgr.exportWalletAccountsInfos()
  await WalletMgr.deleteWalletAccount(wallet)
  await WalletMgr.importWalletAccountsInfos(backup)
  const back = await WalletMgr.importColdStorageWallet(device([btc]))
  const caveats = back.HoldingChainCoin.map((coin) => [coin.Address, coin.addressCaveat])
  expect(caveats).toEqual([
    [btc.Address, null],
    [Address, 'uncompared'],
  ])
})

test('a payment that waits outlives a device that leaves its coin out while the disk is full', async () => {
  const oku = { Name: BlockchainDef.COIN_NAME.OKU, BelongToChain: 'DOVUruv', KeyType: 274, Address: 'oku' }
  const wallet = await RedEvave.WalletMgr.importColdStorageWallet(device([eth, oku]))
  const [coin] = wallet.HoldingChainCoinOKU
  const payment = coin!['newTransaction']({ Hash: 'ab', Time: 1, isLocalSendTx: true, RawTxData: '00' })!
  payment.saveToDataBase()
  coin!.unshiftIntoTransactions(payment)
  coin!.saveToDataBase()
  await StoreMgr.flushed()
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('No room left', 'QuotaExceededError')
  })
  await expect(RedEvave.WalletMgr.importColdStorageWallet(device([eth]))).rejects.toThrow()
  await StoreMgr.flushed().catch(() => {})
  put.mockRestore()
  install({ StoreMgr: await openStores() })
  const again = coinFromStore(kindNameOfCoin(coin!)!, coin!.DBKey!)
  expect(again?.Transactions.map(({ Hash }) => Hash)).toEqual(['ab'])
})

test('bound and observed wallets are there after a restart, and neither has a password', async () => {
  Object.defineProperty(AppConfig, 'isSupportCSWallet', { value: true })
  await RedEvave.WalletMgr.importColdStorageWallet({ ...device([btc]), softwareVersionCode: 0, hardwareSN: 'SN7' })
  const heard: unknown[] = []
  addAppEventListener(APP_EVENT.hadChangeCurrentWallet, (wallet) => heard.push(wallet))
  const observed = await RedEvave.WalletMgr.createOBWallet({ name: 'Mum', tokenList: [unknown, eth] })
  expect(heard).toEqual([observed])
  expect(observed.isPasswordCorrect('')).toBe(false)

  const restarted = new blockchainWalletMgr()
  await restarted.initDelay()
  const [cold, watched] = restarted.WalletAccounts
  expect(cold).toBeInstanceOf(CSWallet)
  expect(cold).toMatchObject({ Name: 'Vault', Model: { HardwareSN: 'SN7', SoftwareVersionName: 'NorvikV1' } })
  expect(watched).toMatchObject({ Name: 'Mum', WalletType: 'OB', WalletID: observed.WalletID })
  expect(watched!.HoldingChainCoin.map(({ Address }) => Address)).toEqual([eth.Address])
  expect(restarted.CurrentWallet).toBe(watched)
})

const nft = (TokenID: string, more = {}) => ({ Contract: 'ERC721', ContractAddress: '0xab', TokenID, ...more })
const reply = (...nftInfoList: object[]) => ({ error: false, msg: '', data: { nftInfoList } })

test('a first page of NFTs replaces the chain’s, except those added by hand; a failure changes nothing', async () => {
  const wallet = await RedEvave.WalletMgr.createOBWallet({ name: 'Art', tokenList: [eth] })
  let answer: { error: boolean; msg: string; data: { nftInfoList: object[] } | null }
  const client = {
    getNftTokenList: (_: object, callback: (reply: object) => void) => callback(answer),
    getMoreNftTokenList: (_: object, callback: (reply: object) => void) => callback(answer),
  }
  vi.spyOn(wallet.HoldingChainCoinETH!, 'RunInNetwork', 'get').mockReturnValue({ Network: client } as never)
  const held = () => wallet.HoldingNFToken.map(({ TokenID }) => TokenID)

  wallet.insertNFTokenToWallet(new ERC721Token({ ...nft('0x1', { isManuallyAdd: true }), WalletID: wallet.WalletID }))
  answer = reply(nft('0x2'), nft('0x3'))
  await wallet.NftUtil.getNftTokenList('Ethereum')
  expect(held()).toEqual(['0x1', '0x2', '0x3'])
  answer = reply(nft('3'), nft('0x4'))
  await wallet.NftUtil.getMoreNftTokenList('Ethereum', { lastNft: null })
  expect(held()).toEqual(['0x1', '0x2', '0x3', '0x4'])
  answer = { error: true, msg: 'busy', data: null }
  await expect(wallet.NftUtil.getNftTokenList('Ethereum')).rejects.toThrow('busy')
  expect(held()).toHaveLength(4)
  answer = reply(nft('0x5'))
  await wallet.NftUtil.getNftTokenList('Ethereum')
  expect(held()).toEqual(['0x1', '0x5'])
  await expect(wallet.NftUtil.getNftTokenList('Tron')).rejects.toThrow('Not support chain')
})
