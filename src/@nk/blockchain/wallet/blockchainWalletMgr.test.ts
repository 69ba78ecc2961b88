import { APP_EVENT, addAppEventListener } from '@core/events'
import { AppConfig, BlockchainDef, install, RedEvave, StoreMgr } from '@core/globals'
import { platform } from '@platform'
import { restart } from '@test/restart'
import { everyChain, openWorld } from '@test/world'
import { openDB } from 'idb'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { blockchainWalletMgr } from './blockchainWalletMgr'
import { BTCNetwork } from '../chain/bitcoin/BTCNetwork'
import { MultiSigBTCHelper } from '../chain/bitcoin/MultiSigBTCHelper'
import { ERC20Token, type TransactionETH } from '../chain/ethereum/index'
import { createCoinTransactionForType } from '../chain/blockchainTools'
import { createCoinWithInfo } from '../chain/supportedCoins'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { moveBitcoin } from '../facade/lineChange'
import { networkMembers } from '../network/chainNetworkSet'
import { HDWallet } from './HDWallet'
import { isNft } from './NFTHolder'
import { QRPaymentHashSigOrder } from './QRPaymentHashSigOrder'
import type { WalletAccount } from './WalletAccount'

const words = 'abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon about'
const info = {
  Name: 'Savings',
  Mnemonic: { str: words, language: 'en' },
  Password: 'correct horse',
  PasswordType: HDWallet.tPasswordType.PIN,
  isImported: true,
}

beforeEach(async () => {
  const { wallet } = await openWorld()
  await RedEvave.WalletMgr.deleteWalletAccount(wallet)
})

test('a created wallet is current, and there after a restart', async () => {
  const announced: unknown[] = []
  addAppEventListener(APP_EVENT.hadChangeCurrentWallet, (wallet) => announced.push(wallet))
  const wallet = await RedEvave.WalletMgr.createHDWallet(info)
  expect(RedEvave.CurrentWallet).toBe(wallet)
  expect(announced).toEqual([wallet])
  expect(wallet.HoldingChainCoinETH?.Address).toBe('0x9858effd232b4033e47d90003d41ec34ecaeda94')

  const restarted = new blockchainWalletMgr()
  await restarted.initDelay()
  const again = restarted.CurrentWallet as HDWallet
  expect(again).toMatchObject({ WalletID: wallet.WalletID, Name: 'Savings', UniqueTag: wallet.UniqueTag })
  expect(again.isPasswordCorrect('correct horse')).toBe(true)
  expect(again.isPasswordCorrect('wrong horse')).toBe(false)
  expect(again._getSeed('wrong horse')).toBeNull()
  expect(again._getSeed('correct horse')).toEqual(HDWallet.mnemonicToSeed(words))
})

const keysOf = ({ HoldingChainCoin }: WalletAccount) => HoldingChainCoin.map(({ DBKey }) => DBKey)

test('hundreds of tokens come back in their order, also to somebody who can’t wait', async () => {
  const wallet = await RedEvave.WalletMgr.createHDWallet(info)
  const { WalletID, HoldingChainCoinETH: eth } = wallet
  const tokens = Array.from({ length: 450 }, (_, i) => {
    const ContractAddress = `0x${String(i).padStart(40, 'a')}`
    return new ERC20Token({ ContractAddress, Name: `Token ${i}`, Symbol: `T${i}`, WalletID, Address: eth!.Address! })
  })
  for (const token of tokens) token.saveToDataBase()
  wallet.HoldingChainCoin = [...wallet.HoldingChainCoin, ...tokens]
  wallet.saveHoldingKeys()

  const restarted = new blockchainWalletMgr()
  await restarted.initDelay()
  expect(keysOf(restarted.CurrentWallet!)).toEqual(keysOf(wallet))
  const hasty = new HDWallet(StoreMgr.HDWalletMgr.get(WalletID))
  const building = hasty.buildCoins()
  const { HoldingChainCoin: coins } = hasty
  await building
  expect(hasty.HoldingChainCoin).toBe(coins)
  expect(keysOf(hasty)).toEqual(keysOf(wallet))
  await RedEvave.WalletMgr.deleteWalletAccount(wallet)
})

test('wallets of different kinds keep their order over a restart', async () => {
  const { WalletMgr } = RedEvave
  const made = [await WalletMgr.createOBWallet({ name: 'Till', tokenList: [] }), await WalletMgr.createHDWallet(info)]
  const restarted = new blockchainWalletMgr()
  await restarted.initDelay()
  const listed = restarted.WalletAccounts.filter(({ WalletID }) => made.some((one) => one.WalletID === WalletID))
  expect(listed.map(({ WalletType }) => WalletType)).toEqual(['OB', 'HD'])
})

test('a wallet keeps the name that it is given, unless another one has it', async () => {
  const { WalletMgr } = RedEvave
  await WalletMgr.createHDWallet(info)
  const other = await WalletMgr.createOBWallet({ name: 'Savings', tokenList: [] })
  expect(other.Name).toBe('Savings 2')
  for (const name of [
    'savings',
    ' Savings ',
    'S\u0430vings',
    '\u202eTill',
    ' ',
    'What we put aside for the house by the sea'.repeat(9),
  ]) {
    other.rename(name)
    expect(StoreMgr.OBWalletMgr.get(other.WalletID)).toMatchObject({ Name: name })
  }
  other.rename('Savings')
  expect(other.Name).toBe('Savings 2')
})

const coinNames = ({ HoldingChainCoin }: HDWallet) => HoldingChainCoin.map(({ ShowName }) => ShowName)

test('a backup brings a deleted wallet back, with the same password, addresses and tokens of the build', async () => {
  const { WalletMgr } = RedEvave
  const wallet = await WalletMgr.createHDWallet({ ...info, Passphrase: 'extra words' })
  const addresses = wallet.HoldingChainCoin.filter(({ isGasToken }) => isGasToken).map(({ Address }) => Address)
  const backup = WalletMgr.exportWalletAccountsInfos()
  for (const secret of ['abandon', 'correct horse', 'extra words']) expect(backup).not.toContain(secret)

  // Beside the same wallet it changes nothing
  expect(await WalletMgr.importWalletAccountsInfos(backup)).toBe(wallet)
  await WalletMgr.sweepAfterStart() // else the wallet deleted before this test would be swept first
  await WalletMgr.deleteWalletAccount(wallet)
  expect([RedEvave.CurrentWallet, WalletMgr.CurrentMainToken]).toEqual([null, null])
  await WalletMgr.sweep()
  expect(StoreMgr.CoinETHMgr.list({ WalletID: wallet.WalletID })).toEqual([])

  // The next start sweeps once more, perhaps while the wallet comes back
  const [imported] = await Promise.all([WalletMgr.importWalletAccountsInfos(backup), WalletMgr.sweepAfterStart()])
  expect(StoreMgr.CoinETHMgr.list({ WalletID: wallet.WalletID })).toHaveLength(1)
  const back = imported as HDWallet
  expect(back.HoldingChainCoin.flatMap(({ isGasToken, Address }) => (isGasToken ? Address : []))).toEqual(addresses)
  expect(coinNames(back)).toEqual(coinNames(wallet))
  await back.checkPassword('correct horse')
  for (const coin of back.HoldingChainCoin)
    expect(await back.addressOfWalletCoin(coin, 'correct horse')).toBe(coin.Address)
  const TokenInfoList = [{ Key: 'Ethereum ETH', Address: back.HoldingChainCoinETH!.Address }]
  const observed = [{ WalletType: 'OB', Name: 'Till', WalletID: '0till', TokenInfoList }]
  const till = await WalletMgr.importWalletAccountsInfos(JSON.stringify(observed))
  expect(till.HoldingChainCoin).toMatchObject([{ Symbol: 'ETH' }, { Symbol: 'USDT (ERC20)' }, {}])
  AppConfig.isSupportCSWallet = false
  const foreign = [{ WalletType: 'MultisigAccount' }, { WalletType: 'Cold', Name: 'Vault', WalletID: 'device-1' }]
  await expect(WalletMgr.importWalletAccountsInfos(JSON.stringify(foreign))).rejects.toThrow('incomplete or wrong')
  await expect(WalletMgr.importWalletAccountsInfos('abandon')).rejects.toThrow('incomplete or wrong')
})

test('a wallet that shares its words with a deleted one keeps its history', async () => {
  const { WalletMgr } = RedEvave
  const payment = { Hash: '0xaa', Time: 5, FromAddress: '0x1', ToAddress: '0x2', Amount: '1' }
  const [kept, copy] = [await WalletMgr.createHDWallet(info), await WalletMgr.createHDWallet(info)]
  for (const { HoldingChainCoinETH: coin, WalletID } of [kept, copy]) {
    const transaction = createCoinTransactionForType(coin!.TxType!)!
    transaction.initWithSourceData({ ...payment, WalletID, Coin: coin })
    transaction.saveToDataBase()
    coin!.unshiftIntoTransactions(transaction as TransactionETH)
    coin!.saveToDataBase()
  }
  await WalletMgr.deleteWalletAccount(copy)
  await WalletMgr.sweep()
  const [record] = StoreMgr.HDWalletMgr.list({ UID: kept.WalletID })
  expect(new HDWallet(record).HoldingChainCoinETH!.Transactions.map(({ Hash }) => Hash)).toEqual(['0xaa'])
  await WalletMgr.deleteWalletAccount(kept)
  await WalletMgr.sweep()
  expect(StoreMgr.TransactionETHMgr.list()).toEqual([])
})

test('a deletion that is cut off comes to nothing, or is finished by the next start', async () => {
  const { WalletMgr } = RedEvave
  const wallet = await WalletMgr.createHDWallet(info)
  const again = () => RedEvave.walletWithID(wallet.WalletID)
  const coins = wallet.HoldingChainCoin.length
  const records = () => {
    const { WalletID } = wallet
    return StoreMgr.CoinETHMgr.list({ WalletID }).length + StoreMgr.CoinOKUMgr.list({ WalletID }).length
  }
  const remove = vi.spyOn(IDBObjectStore.prototype, 'delete')
  for (const attempt of ['first', 'second'])
    remove.mockImplementationOnce(() => {
      throw new Error(`The ${attempt} attempt fails`)
    })
  await expect(WalletMgr.deleteWalletAccount(wallet)).rejects.toThrow()
  await restart()
  expect(again()!.HoldingChainCoin).toHaveLength(coins)

  const sweeping = vi.spyOn(blockchainWalletMgr.prototype, 'sweep').mockResolvedValueOnce() // the app is killed
  const password = { key: `biometrics-${wallet.WalletID}` }
  await platform.keyValueStore.save({ ...password, data: 'sealed' }) // and was before, when it had just been kept
  await RedEvave.WalletMgr.deleteWalletAccount(wallet)
  await expect(platform.keyValueStore.load(password)).rejects.toThrow('Nothing')
  sweeping.mockRestore()
  expect(records()).toBe(1 + wallet.HoldingChainCoinOKU.length)
  await restart()
  expect(again()).toBeNull()
  await RedEvave.WalletMgr.sweepAfterStart()
  expect(records()).toBe(0)
})

const countCoins = () => StoreMgr.CoinETHMgr.list().length

test.each<[string, (backup: string) => Promise<unknown>]>([
  ['new', () => RedEvave.WalletMgr.createHDWallet(info)],
  [
    'observed',
    () => RedEvave.WalletMgr.createOBWallet({ name: 'Till', tokenList: [{ Name: 'Ethereum ETH', Address: THIEF }] }),
  ],
  ['recovered', (backup) => RedEvave.WalletMgr.importWalletAccountsInfos(backup)],
])('the next start removes what is left of a wallet that was cut off before it was saved: %s', async (_, make) => {
  const wallet = await RedEvave.WalletMgr.createHDWallet(info)
  const backup = RedEvave.WalletMgr.exportWalletAccountsInfos([wallet])
  await RedEvave.WalletMgr.deleteWalletAccount(wallet)
  await RedEvave.WalletMgr.sweepAfterStart()
  const before = countCoins()
  const killed = vi.spyOn(StoreMgr, 'flushed').mockReturnValue(new Promise(() => {}))
  void make(backup)
  await vi.waitFor(() => expect(countCoins()).toBe(before + 1))
  killed.mockRestore()
  await restart()
  expect(countCoins()).toBe(before + 1)
  await RedEvave.WalletMgr.sweepAfterStart()
  expect(countCoins()).toBe(before)
})

const coinsOfTwoChains = () => [StoreMgr.CoinETHMgr.list(), StoreMgr.CoinTRXMgr.list()]

test.each([
  ['no room', /^/],
  ['room for its coins alone', /Wallet$/],
])('with %s a new wallet fails, and leaves nothing once there is more', async (_, full) => {
  const other = await RedEvave.WalletMgr.createHDWallet(info)
  const before = coinsOfTwoChains()
  const { put: write } = IDBObjectStore.prototype
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...record) {
    if (full.test(this.name)) throw new DOMException('No room left', 'QuotaExceededError')
    return write.apply(this, record)
  })
  onTestFinished(() => void put.mockRestore())
  const tokenList = ['Ethereum ETH', 'Tron TRX'].map((Name) => ({ Name, Address: THIEF }))
  await expect(RedEvave.WalletMgr.createOBWallet({ name: 'Till', tokenList })).rejects.toThrow()
  await RedEvave.WalletMgr.sweep()
  put.mockRestore()
  await restart()
  expect(coinsOfTwoChains()).toEqual(before)
  await RedEvave.WalletMgr.deleteWalletAccount(other)
  await RedEvave.WalletMgr.sweep()
})

test('the words stand in a short record, however many tokens the wallet lists', async () => {
  const wallet = await RedEvave.WalletMgr.createHDWallet(info)
  const keys = Array.from({ length: 2000 }, (_, i) => ({ coin: 'ERC20 Token', key: `0x${i}`.padEnd(90, '0') }))
  const change = (list: object[]) =>
    StoreMgr.HDWalletMgr.update(wallet.WalletID, { HoldingChainCoin: JSON.stringify(list) })
  const read = () => new HDWallet(StoreMgr.HDWalletMgr.get(wallet.WalletID))._HoldingChainCoinKeys
  for (const list of [keys, [...keys, keys[7]!], keys.toSpliced(900, 1), keys]) {
    change(list)
    expect(read()).toEqual(list)
  }
  const { WalletID } = wallet
  const Contract = BlockchainDef.COIN_CONTRACT_VERSION.ERC721
  const info721 = { Contract, ContractAddress: THIEF, WalletID, Address: wallet.HoldingChainCoinETH!.Address }
  const nfts = Array.from({ length: 2000 }, (_, i) => createCoinWithInfo({ ...info721, TokenID: `${i}` })).filter(isNft)
  nfts.at(-1)!.isManuallyAdd = true
  wallet.HoldingNFToken = nfts
  expect(wallet._HoldingNFTokenKeys.at(-1)).toEqual(wallet.keyOfCoin(nfts.at(-1)!))
  StoreMgr.HDWalletMgr.update(WalletID, { HoldingNFToken: JSON.stringify(wallet._HoldingNFTokenKeys) })
  await StoreMgr.flushed()
  const disk = await openDB('main')
  expect(JSON.stringify(await disk.get('HDWallet', WalletID)).length).toBeLessThan(100_000)
  const [lost] = await disk.getAllKeys('KeyPart')
  await disk.delete('KeyPart', lost!)
  await restart()
  expect(read().length).toBeGreaterThan(1700)
  await RedEvave.WalletMgr.deleteWalletAccount(wallet)
  expect(await disk.count('KeyPart')).toBe(0)
  disk.close()
})

/** Starts the app anew, from a disk that can't read this table. */
async function restartWithout(table: string) {
  const refuse = <Read extends IDBObjectStore['getAll'] | IDBObjectStore['getAllKeys']>(read: Read) =>
    function (this: IDBObjectStore, ...range: Parameters<Read>) {
      if (this.name === table) throw new DOMException('Damaged', 'UnknownError')
      return read.apply(this, range)
    } as Read
  const { getAll, getAllKeys } = IDBObjectStore.prototype
  const refusals = [
    vi.spyOn(IDBObjectStore.prototype, 'getAll').mockImplementation(refuse(getAll)),
    vi.spyOn(IDBObjectStore.prototype, 'getAllKeys').mockImplementation(refuse(getAllKeys)),
  ]
  await restart()
  for (const one of refusals) one.mockRestore()
}

test('a kind of wallets that can’t be read takes no other with it', async () => {
  const { WalletID } = await RedEvave.WalletMgr.createHDWallet(info)
  const watched = await RedEvave.WalletMgr.createOBWallet({ name: 'Till', tokenList: [] })
  await restartWithout('OBWallet')
  const { CurrentWallet } = RedEvave
  expect(CurrentWallet?.WalletID).toBe(WalletID)
  expect(HDWallet.DecryptMnemonicData((CurrentWallet as HDWallet).Mnemonic, info.Password)).toBe(words)
  await restart()
  expect(RedEvave.walletWithID(watched.WalletID)).not.toBeNull()
})

test('while the parts of its long list can’t be read, a wallet shows its words, and isn’t told deleted', async () => {
  const { WalletID } = await RedEvave.WalletMgr.createHDWallet(info)
  const keys = Array.from({ length: 2000 }, (_, i) => ({ coin: 'ERC20 Token', key: `0x${i}`.padEnd(90, '0') }))
  StoreMgr.HDWalletMgr.update(WalletID, { HoldingChainCoin: JSON.stringify(keys) })
  await StoreMgr.flushed()
  await restartWithout('KeyPart')
  const wallet = RedEvave.walletWithID(WalletID) as HDWallet
  expect(HDWallet.DecryptMnemonicData(wallet.Mnemonic, info.Password)).toBe(words)
  await expect(RedEvave.WalletMgr.deleteWalletAccount(wallet)).rejects.toThrow()
  expect(RedEvave.WalletMgr.WalletAccounts).toContain(wallet)

  await restart()
  const again = RedEvave.walletWithID(WalletID) as HDWallet
  expect(again._HoldingChainCoinKeys).toHaveLength(2000)
  await RedEvave.WalletMgr.deleteWalletAccount(again)
  expect(StoreMgr.HDWalletMgr.get(WalletID)).toBeNull()
})

test('a wallet keeps its own line to each chain', async () => {
  const wallet = await RedEvave.WalletMgr.createHDWallet(info)
  const members = networkMembers.filter((member) => RedEvave.Blockchain.Network.descriptor(member))
  for (const member of members) wallet.setNetwork(member, RedEvave.Blockchain.Network.descriptor(member))
  const record: object = StoreMgr.HDWalletMgr.get(wallet.WalletID)!
  expect(members.filter((member) => !Reflect.get(record, member))).toEqual([])
})

test('before a wallet its password leaves the biometric keychain', async () => {
  const kept = new Set<string>()
  const forget = vi.spyOn(platform.biometrics, 'resetPassword')
  forget.mockImplementation(async (id) => void kept.delete(id))
  const wallet = await RedEvave.WalletMgr.createHDWallet(info)
  kept.add(wallet.WalletID)
  wallet.setBiometricsPay(true)
  forget.mockRejectedValueOnce(new Error('Locked'))
  await expect(RedEvave.WalletMgr.deleteWalletAccount(wallet)).rejects.toThrow('Locked')
  expect(RedEvave.CurrentWallet).toBe(wallet)
  await RedEvave.WalletMgr.deleteWalletAccount(wallet)
  expect(kept.size).toBe(0)
})

test('a new PIN opens the same keys; a passphrase can not be changed', async () => {
  const wallet = await RedEvave.WalletMgr.createHDWallet({ ...info, Passphrase: 'extra words' })
  const seed = wallet._getSeed('correct horse')
  await expect(wallet.modifyPINPassword('wrong horse', 'new')).rejects.toThrow('incorrect old password')
  await wallet.modifyPINPassword('correct horse', 'new')
  const [record] = StoreMgr.HDWalletMgr.list({ UID: wallet.WalletID })
  expect(new HDWallet(record)._getSeed('new')).toEqual(seed)

  const full = vi.spyOn(StoreMgr, 'flushed').mockRejectedValueOnce(new Error('no room'))
  await expect(wallet.modifyPINPassword('new', 'newer')).rejects.toThrow('no room')
  full.mockRestore()
  for (const one of [wallet, new HDWallet(StoreMgr.HDWalletMgr.get(wallet.WalletID))])
    expect(one._getSeed('new')).toEqual(seed)

  const PasswordType = HDWallet.tPasswordType.Passphrase
  const other = await RedEvave.WalletMgr.createHDWallet({ ...info, PasswordType })
  expect(other._getSeed('correct horse')).toEqual(HDWallet.mnemonicToSeed(words, 'correct horse'))
  await expect(other.modifyPINPassword('correct horse', 'new')).rejects.toThrow()
})

test('a creation that fails leaves no wallet for the next start', async () => {
  const before = StoreMgr.HDWalletMgr.getAllWallet().length
  const coins = vi.spyOn(HDWallet.prototype, 'createDefaultCoinToHDWallet').mockRejectedValueOnce(new Error('no keys'))
  await expect(RedEvave.WalletMgr.createHDWallet(info)).rejects.toThrow('no keys')
  coins.mockRestore()
  const typo = { str: words.replace('about', 'abandon'), language: 'en' }
  await expect(RedEvave.WalletMgr.createHDWallet({ ...info, Mnemonic: typo })).rejects.toThrow(/invalid$/)
  expect(StoreMgr.HDWalletMgr.getAllWallet()).toHaveLength(before)
})

test('a crash right after the creation leaves no wallet that lacks coins', async () => {
  const disks = { main: await openDB('main'), oku: await openDB('okuChainDB') }
  const wallets = () => disks.main.getAllKeys('HDWallet')
  const before = await wallets()
  const coins = StoreMgr.CoinETHMgr.list().length
  // While the file of the OKU coins is busy, the other one could be quicker
  const busy = disks.oku.transaction('CoinOKU', 'readwrite')
  const release = new AbortController()
  onTestFinished(() => release.abort())
  const hold = async () => {
    while (!release.signal.aborted) await busy.store.count()
  }
  const held = hold()
  const creation = RedEvave.WalletMgr.createHDWallet(info)
  await vi.waitFor(() => expect(StoreMgr.CoinETHMgr.list()).toHaveLength(coins + 1), 20_000)
  for (let turn = 0; turn < 20; turn += 1) expect(await wallets()).toEqual(before)
  release.abort()
  await held
  const { WalletID, HoldingChainCoinOKU } = await creation
  expect(await wallets()).toContain(WalletID)
  expect(await disks.oku.getAllKeys('CoinOKU')).toEqual(
    expect.arrayContaining(HoldingChainCoinOKU.map(({ DBKey }) => DBKey)),
  )
  for (const disk of Object.values(disks)) disk.close()
})

test('neither a backup nor a device takes over the id of another wallet', async () => {
  const { WalletMgr } = RedEvave
  const wallet = await WalletMgr.createHDWallet(info)
  const { WalletID: id } = wallet
  const stored = { ...StoreMgr.HDWalletMgr.get(id) }
  const foreign = { Name: 'Foreign', Mnemonic: 'other words', PasswordHash: 'other' }
  for (const WalletType of ['HD', 'OB'])
    for (const ids of [{ UID: id }, { WalletID: '', UID: id }, { WalletID: [id] }])
      await WalletMgr.importWalletAccountsInfos(JSON.stringify([{ ...foreign, WalletType, ...ids }])).catch(() => {})
  await expect(WalletMgr.importColdStorageWallet({ walletID: id })).rejects.toThrow('same ID')
  expect(WalletMgr.WalletAccounts).toEqual([wallet])

  // Nor of one that is stored but not listed
  WalletMgr.WalletAccounts.length = 0
  const backup = JSON.stringify([{ ...foreign, WalletType: 'HD', WalletID: id }])
  await expect(WalletMgr.importWalletAccountsInfos(backup)).rejects.toThrow('incomplete or wrong')
  expect(StoreMgr.HDWalletMgr.get(id)).toEqual(stored)
})

test('only keys of EVM chains and of TRX sign a bare hash', async () => {
  await openWorld({ config: everyChain() })
  const wallet = await RedEvave.WalletMgr.createHDWallet(info)
  const sign = (coin: BlockChainCoin) => wallet.signMessageHashForToken(coin, 'ab'.repeat(32), info.Password)
  for (const coin of [wallet.HoldingChainCoinETH!, wallet.HoldingChainCoinJXC!, wallet.HoldingChainCoinTRX!])
    expect(await sign(coin)).toHaveLength(130)
  const others = [BlockchainDef.COIN_CONTRACT_VERSION.OMNI, BlockchainDef.COIN_CONTRACT_VERSION.TRC20].map(
    (standard) => wallet.HoldingChainCoinOfContract(standard)[0]!,
  )
  for (const coin of [wallet.HoldingChainCoinBTC!, wallet.HoldingChainCoinOKU[0]!, ...others])
    await expect(sign(coin), coin.Symbol).rejects.toThrow('sign message fail')
})

const THIEF = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
type Entry = Record<string, unknown> & { TokenInfoList: Record<string, unknown>[] }

/** A wallet that was deleted, and comes back from its backup code after somebody has changed that. */
async function changed(change: (entry: Entry) => unknown) {
  const { WalletMgr } = RedEvave
  const wallet = await WalletMgr.createHDWallet(info)
  const own = wallet.HoldingChainCoinETH!.Address!
  const entry = JSON.parse(WalletMgr.exportWalletAccountsInfos()).at(-1) as Entry
  await WalletMgr.deleteWalletAccount(wallet)
  change(entry)
  const leftOut: string[] = []
  const text = JSON.stringify([
    entry,
    { WalletType: 'OB', WalletID: `0${wallet.WalletID}`, Name: 'Good', TokenInfoList: [] },
  ])
  await WalletMgr.importWalletAccountsInfos(text, (names) => leftOut.push(...names))
  expect(WalletMgr.walletWithID(`0${wallet.WalletID}`)).not.toBeNull()
  return { back: WalletMgr.walletWithID(wallet.WalletID) as HDWallet | null, id: wallet.WalletID, own, leftOut }
}
const coinOf = (entry: Entry, key: string) => entry.TokenInfoList.find(({ Key }) => Key === key)!

test('a backup in which somebody has changed the kind of password or the language leads to the same coins', async () => {
  const alert = vi.fn()
  install({ Alert: alert })
  const { back, own } = await changed((entry) =>
    Object.assign(entry, { PasswordType: 'Passphrase', MnemonicLanguage: 'ja' }),
  )
  expect(await back!.checkPassword(info.Password)).toBe(true) // then a coin may be added, or a key shown
  expect([back!.HoldingChainCoinETH!.ShowAddress, alert.mock.calls]).toEqual([own, []])
  expect(StoreMgr.HDWalletMgr.get(back!.WalletID)!.PasswordType).toBe('PIN')
})

test('an address that was exchanged in a backup is neither shown nor signed for, and the first right password corrects it', async () => {
  const alert = vi.fn()
  install({ Alert: alert })
  const { back, own } = await changed((entry) =>
    Object.assign(coinOf(entry, 'Ethereum ETH'), { Address: THIEF, AddressIndex: 7 }),
  )
  const eth = () => back!.HoldingChainCoinETH!
  expect([eth().addressCaveat, eth().ShowAddress]).toEqual(['unchecked', null])
  expect(back!.HoldingChainCoinBTC!.addressCaveat).toBe('unchecked')
  const onOpenPage = eth()

  await expect(back!.signMessageForToken(eth(), 'hello', info.Password)).rejects.toThrow('just been corrected')
  expect(eth()).toMatchObject({ Address: own, addressCaveat: null })
  expect(onOpenPage.ShowAddress).toBeNull()
  const tokens = back!.HoldingChainCoin.filter(({ Contract }) => Contract === 'ERC20')
  expect(new Set(tokens.map(({ Address, addressCaveat }) => `${Address} ${addressCaveat}`))).toEqual(
    new Set([`${own} null`]),
  )
  expect(alert.mock.lastCall?.[1]).toContain('for ETH.')
  await back!.signMessageForToken(eth(), 'hello', info.Password)

  const restarted = new blockchainWalletMgr()
  await restarted.initDelay()
  expect(restarted.walletWithID(back!.WalletID)!.HoldingChainCoinETH).toMatchObject({
    Address: own,
    addressCaveat: null,
  })
})

test('on Bitcoin’s test network a wallet has its address there, and a backup brings the other one back', async () => {
  const alert = vi.fn()
  install({ Alert: alert })
  const { WalletMgr } = RedEvave
  const wallet = await WalletMgr.createHDWallet(info)
  const main = wallet.HoldingChainCoinBTC!.Address
  const line = BTCNetwork.networkFromDataJson({ network: 'Testnet3', type: 'NorvikBTCNetwork', url: ['/x'] })!
  await moveBitcoin(wallet, line, info.Password)
  const { Address: there } = wallet.HoldingChainCoinBTC!
  expect(there).toMatch(/^[mn]/)
  expect(await wallet.addressOfWalletCoin(wallet.HoldingChainCoinBTC!, info.Password)).toBe(there)

  const backup = WalletMgr.exportWalletAccountsInfos()
  await WalletMgr.deleteWalletAccount(wallet)
  const back = (await WalletMgr.importWalletAccountsInfos(backup)) as HDWallet
  await back.renewAddresses(info.Password)
  expect([back.HoldingChainCoinBTC!.Address, alert.mock.calls]).toEqual([main, []])
})

test.each<[string, (entry: Entry) => unknown, string[]]>([
  [
    'its server',
    (entry) => (entry.EthNetwork = { network: 'Mainnet', type: 'RpcDataSource', rpcUrl: 'https://evil' }),
    [],
  ],
  ['a coin that is none', (entry) => entry.TokenInfoList.push(null as never), ['Savings: ?']],
  [
    'who may pay from its own address on TRON',
    (entry) =>
      entry.TokenInfoList.push({
        Key: 'MultiKeyTRX',
        Address: coinOf(entry, 'Tron TRX').Address,
        Keys: '[{"Address":"TJRabPrwbZy45sbavfcjinPJC18kjpRTv8","Weight":1}]',
      }),
    ['Savings: MultiKeyTRX'],
  ],
  ['the coin "constructor"', (entry) => entry.TokenInfoList.push({ Key: 'constructor' }), ['Savings: constructor']],
  ['the name of a coin', (entry) => (coinOf(entry, 'Tron TRX').Key = { toString: 1 }), ['Savings: ?']],
  [
    'a key type',
    (entry) => (entry.TokenInfoList.find(({ KeyType }) => KeyType)!.KeyType = -1),
    ['Savings: ZUL-OKUChain ZUL-OKUCoin'],
  ],
  ['a balance', (entry) => (coinOf(entry, 'Ethereum ETH').Balance = '1e999999'), []],
  ['its own name', (entry) => (entry.Name = { a: 1 }), []],
  ['the words', (entry) => delete entry.Mnemonic, ['Savings']],
  ['what checks the password', (entry) => (entry.PasswordHash = 7), ['Savings']],
])('a backup in which somebody has changed %s brings all the rest', async (_title, change, names) => {
  const { back, id, own, leftOut } = await changed(change)
  expect(leftOut).toEqual(names)
  if (names.includes('Savings')) return expect([back, StoreMgr.CoinETHMgr.list({ WalletID: id })]).toEqual([null, []])
  expect(back!.HoldingChainCoinETH).toMatchObject({ Address: own, isBalanceKnown: false })
  await back!.renewAddresses(info.Password)
  expect(back!.HoldingChainCoinETH!.ShowAddress).toBe(own)
  expect(back!.EthNetwork).toBe(RedEvave.Blockchain.EthNetwork)
})

test('an address that each reading changes does not come back from a backup', async () => {
  const { wallet } = await openWorld({ config: everyChain() })
  await RedEvave.WalletMgr.deleteWalletAccount(wallet)
  const { back, leftOut } = await changed(
    (entry) => (coinOf(entry, 'YChain YCoin').Address = `ychych${THIEF.slice(2)}`),
  )
  expect(leftOut).toEqual(['Savings: YChain YCoin'])
  expect(back!.HoldingChainCoin.filter(({ BelongToChain }) => BelongToChain === 'Y Chain')).toEqual([])
})

const shown = ({ HoldingChainCoin }: WalletAccount) =>
  HoldingChainCoin.flatMap(({ ShowName, ShowAddress }) => (ShowAddress ? `${ShowName} ${ShowAddress}` : []))
test('whatever somebody has changed in a backup, the right password brings back own addresses alone', async () => {
  const { wallet } = await openWorld({ config: everyChain() })
  install({ Alert: vi.fn() })
  const { WalletMgr } = RedEvave
  await WalletMgr.deleteWalletAccount(wallet)
  // As the app makes them: with another kind of password the words would lead to addresses that no restore brings back
  const created = await WalletMgr.createHDWallet({ ...info, PasswordType: HDWallet.tPasswordType.Passphrase })
  const own = shown(created)
  const backup = WalletMgr.exportWalletAccountsInfos()
  const [entry] = JSON.parse(backup) as [Entry]
  entry.PasswordType = HDWallet.tPasswordType.PIN
  await WalletMgr.deleteWalletAccount(created)
  const fields = new Set(entry.TokenInfoList.flatMap((coin) => Object.keys(coin)))
  for (const field of fields)
    for (const change of [() => 1, () => THIEF, (i: number) => entry.TokenInfoList.at(i - 1)![field]]) {
      const TokenInfoList = entry.TokenInfoList.map((coin, i) => ({
        ...coin,
        ...(field in coin && { [field]: change(i) }),
      }))
      const back = (await WalletMgr.importWalletAccountsInfos(
        JSON.stringify([{ ...entry, TokenInfoList }]),
      )) as HDWallet
      for (const { ShowAddress } of back.HoldingChainCoin) expect(ShowAddress).toBeNull()
      await back.checkPassword(info.Password)
      expect(own).toEqual(expect.arrayContaining(shown(back)))
      await WalletMgr.deleteWalletAccount(back)
    }
})

test('deleting an imported wallet leaves the coins and payment orders of others alone', async () => {
  const { WalletMgr } = RedEvave
  const wallet = await WalletMgr.createHDWallet(info)
  const order = { OrderID: 'order 1', RawHash: 'ab'.repeat(32), BelongToChain: 'Ethereum', WalletID: wallet.WalletID }
  new QRPaymentHashSigOrder(order).saveToDataBase()
  const HoldingChainCoin = JSON.stringify(wallet.HoldingChainCoin.map((coin) => wallet.keyOfCoin(coin)))
  const foreign = { WalletType: 'OB', WalletID: '0new', Name: 'x', HoldingChainCoin, HashSigOrder: '["order 1"]' }
  const other = await WalletMgr.importWalletAccountsInfos(JSON.stringify([foreign]))
  await WalletMgr.deleteWalletAccount(other)
  expect(StoreMgr.CoinBTCMgr.get(wallet.HoldingChainCoinBTC!.DBKey)).not.toBeNull()
  expect(StoreMgr.QRPaymentHashSigORderMgr.get('order 1')).not.toBeNull()
})

test('a shared address comes back only with its own script and key, and is to be compared with the partners', async () => {
  const { WalletMgr } = RedEvave
  const wallet = await WalletMgr.createHDWallet(info)
  const other = '03a34b99f22c790c4e36b2b3c2c35a36db06226e41c692fc82b8b56ac1c540c5bd'
  const own = String(HDWallet.publicKeyOfHDNode(wallet.HDNodeForCoin(wallet.HoldingChainCoinBTC!, info.Password)))
  const shared = (keys: string[]) => {
    const { address: Address, redeemScript: RedeemScript } = MultiSigBTCHelper.addressOfKeys(keys, 1)
    const PublicKeys = keys.map((publicKey) => ({ publicKey, tag: 'x' }))
    return MultiSigBTCHelper.createCoinWithInfo({
      Address,
      RedeemScript,
      PublicKeys,
      SignTotal: 1,
      WalletID: wallet.WalletID,
    })!
  }
  const ours = shared([own, other])
  for (const coin of [ours, shared([other])]) wallet.insertCoinToWallet(coin)
  const backup = WalletMgr.exportWalletAccountsInfos()
  await WalletMgr.deleteWalletAccount(wallet)
  const bring = async (text: string) => {
    await WalletMgr.importWalletAccountsInfos(text)
    const back = WalletMgr.walletWithID(wallet.WalletID) as HDWallet
    return () => back.HoldingChainCoinMultiSigBtc.map(({ Address, addressCaveat }) => [Address, addressCaveat])
  }
  const held = await bring(backup)
  expect(held()).toHaveLength(2)
  await (WalletMgr.walletWithID(wallet.WalletID) as HDWallet).renewAddresses(info.Password)
  expect(held()).toEqual([[ours.Address, 'uncompared']])

  await WalletMgr.deleteWalletAccount(wallet)
  expect((await bring(backup.replaceAll(ours.Address!, '3J98t1WpEZ73CNmQviecrnyiWrnqRhWNLy')))()).toHaveLength(1)
})
