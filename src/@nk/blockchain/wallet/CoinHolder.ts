import { APP_EVENT, sendAppEvent } from '@core/events'
import { AppConfig, RedEvave } from '@core/globals'
import { pause, Tools } from '@core/tools'
import type { MultiSigBTC } from '../chain/bitcoin/coin/MultiSigBTC'
import { mainTokenNameOfChain } from '../chain/blockchainTools'
import { chains, type MainCoin, type MainCoinViews } from '../chain/chains'
import { coinsFromStore, kindNameOfCoin, mainCoinOfKey, mainCoinsOfChain, tokenKind } from '../chain/supportedCoins'
import type { MultiKeyTRC20Token, MultiKeyTRX } from '../chain/tron/coin/multiKey'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { isNamed } from '../coin/blockchainCoinTools'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import { type Source, take } from '../model'
import { type CoinKey, keyOfCoin, readCoinKeyParts, readCoinKeys } from './coinKeys'
import { type CoinQuery, heldCoin, isHeldAs, leavesWith, ofChain } from './holding'
import { removeLeftRecord, removeRecords } from './leavingRecords'
import { isNft, type NFT, NFTHolder } from './NFTHolder'
import { refreshBalances } from './refreshBalances'

const KEPT_NFTS = 300
const BUILT_AT_ONCE = 200

const keyType = (model: object): unknown => Reflect.get(model, 'KeyType')

/** The part of a wallet that holds its coins. The wallet's record keeps their keys, and they are built on first use. */
export abstract class CoinHolder<R extends object = object> extends NFTHolder<R> {
  declare WalletID: string
  declare private coinKeys: readonly CoinKey[]
  declare private coins: BlockChainCoin[] | null
  declare private nftKeys: readonly CoinKey[]
  declare private nfts: NFT[] | null
  /** Of coins that can't be read now, or that this build doesn't know. They stay listed for a later start. */
  declare private unbuiltKeys: CoinKey[]
  /** The refresh of the balances that is under way. */
  declare private refresh: object | null

  protected override setDefaults(): void {
    Object.assign(this, {
      WalletID: '',
      coinKeys: [],
      coins: null,
      nftKeys: [],
      nfts: null,
      unbuiltKeys: [],
      refresh: null,
    })
  }
  override initWithSourceData(source: Source): void {
    take(this as CoinHolder, { WalletID: source.UID, ...source }, 'WalletID')
    const { HoldingChainCoin, HoldingNFToken } = source
    if (typeof HoldingChainCoin === 'string')
      this.coinKeys = readCoinKeyParts(HoldingChainCoin, (part) => this.keysOfPart(part))
    if (HoldingNFToken) this.nftKeys = readCoinKeys(HoldingNFToken)
  }
  /** Empty where it can't be read: a wallet without its tokens still has its words. */
  private keysOfPart(part: number): string {
    try {
      return this.store?.keysOfPart?.(this.WalletID, part) ?? ''
    } catch (error) {
      console.error('a part of the coins can not be read: ', error)
      return ''
    }
  }
  /** Fields that every kind of wallet has; a subclass's record type says no more of them. */
  protected change(part: object): void {
    this.updatePureProperty(part as Partial<R>)
  }

  // The lists, and how they are kept

  get HoldingChainCoin(): BlockChainCoin[] {
    if (!this.coins) {
      this.unbuiltKeys = []
      this.coins = this.initHoldingChainCoinWithKeyList(this.coinKeys, this.unbuiltKeys)
      this._patch_rebuildGasToken()
    }
    return this.coins
  }
  set HoldingChainCoin(coins: BlockChainCoin[]) {
    this.coins = coins
  }
  /** Has them ready. They come bit by bit: thousands at once would stop the screen. */
  async buildCoins(): Promise<void> {
    const { coinKeys } = this
    const coins: BlockChainCoin[] = []
    const unbuilt: CoinKey[] = []
    for (let start = 0; start < coinKeys.length && !this.coins; start += BUILT_AT_ONCE) {
      if (coinKeys.length > BUILT_AT_ONCE) await pause()
      coins.push(...this.initHoldingChainCoinWithKeyList(coinKeys.slice(start, start + BUILT_AT_ONCE), unbuilt))
    }
    if (this.coins) return // a caller could not wait
    this.coins = coins
    this.unbuiltKeys = unbuilt
    this._patch_rebuildGasToken()
  }
  get HoldingNFToken(): NFT[] {
    this.nfts ??= this.initHoldingChainCoinWithKeyList(this.nftKeys).filter(isNft)
    return this.nfts
  }
  set HoldingNFToken(nfts: NFT[]) {
    this.nfts = nfts
  }

  get _HoldingChainCoinKeys(): readonly CoinKey[] {
    if (!this.coins) return this.coinKeys
    const held = this.coins.map((coin) => ({ ...keyOfCoin(coin), KeyType: keyType(coin) }))
    return [...held, ...this.unbuiltKeys.filter(({ key }) => !held.some((other) => other.key === key))]
  }
  /** Of the newest, and of what the user added: a server may tell any number, and the words stand in the same record. */
  get _HoldingNFTokenKeys(): readonly CoinKey[] {
    const kept = this.nfts?.filter(({ isManuallyAdd }, index) => isManuallyAdd || index < KEPT_NFTS)
    return kept?.map(keyOfCoin) ?? this.nftKeys
  }
  /** Both lists, as the wallet's record has them. */
  protected get keyLists() {
    return {
      HoldingChainCoin: JSON.stringify(this._HoldingChainCoinKeys),
      HoldingNFToken: JSON.stringify(this._HoldingNFTokenKeys),
    }
  }
  /** Stores both lists after a change. */
  saveHoldingKeys(): void {
    this.change(this.keyLists)
  }

  keyOfCoin(coin: BlockChainCoin): CoinKey {
    return keyOfCoin(coin)
  }

  /** Leaves out what can't be built, and says so. A main coin needs no more than its key: the network has the rest. */
  initHoldingChainCoinWithKeyList(keys: readonly CoinKey[], unbuilt: CoinKey[] = []): BlockChainCoin[] {
    const { excludedContract } = AppConfig.Settings
    const coinFromStore = coinsFromStore()
    const load = (entry: CoinKey): BlockChainCoin[] => {
      try {
        if (!entry.coin || !entry.key) throw new Error('no key')
        if (excludedContract && entry.key.includes(excludedContract)) return []
        const coin = coinFromStore(entry.coin, entry.key)
        if (coin?.DBKey) return [coin]
      } catch (error) {
        const text = `initHoldingChainCoin ${JSON.stringify(entry)} WithKeyList error: ${error}`
        Tools.AppDebugLog += '\n' + text
        console.error(text)
      }
      const coin = mainCoinOfKey(entry, this.WalletID)
      if (!coin) unbuilt.push(entry)
      coin?.saveToDataBase()
      return coin ? [coin] : []
    }
    return keys.flatMap(load)
  }

  /** Tokens can't move without their chain's main coin: builds one that is missing. */
  _patch_rebuildGasToken(): void {
    const held = this.HoldingChainCoin
    const missing = [...new Set(held.map(({ BelongToChain }) => BelongToChain))].flatMap((chain) => {
      const group = ofChain(held, chain)
      // Accounts of several keys have addresses that no main coin can use
      const token = group.find(({ Contract }) => tokenKind(Contract)?.build)
      if (!token || group.some(({ isGasToken }) => isGasToken)) return []
      const { Address, AddressIndex } = token
      return mainCoinsOfChain(chain, { WalletID: this.WalletID, Address, AddressIndex }).filter(
        (coin) => coin.DBKey && (coin.loadFromDataBase(coin.DBKey) || coin.saveToDataBase()),
      )
    })
    if (missing.length > 0) this.HoldingChainCoin = [...held, ...missing]
  }

  // Coins come and go

  /** Gives the coin that is held already, or the new one. */
  insertCoinToWallet(
    coin: BlockChainCoin | null | undefined,
    byUser = false,
  ): BlockChainCoin | { readonly error: true; readonly message: string } {
    if (!coin) return { error: true, message: 'Unknown token' }
    const held = this.HoldingChainCoin.find((other) => isHeldAs(coin, other))
    if (held) return held
    if (!this.saveJoining(coin)) return { error: true, message: 'The coin could not be saved' }
    if (byUser) RedEvave.Blockchain.TokenInfoMgr.chooseSupportToken(coin)
    this.pushHoldingChainCoin(coin)
    sendAppEvent(APP_EVENT.hadAddTokenToWallet, coin)
    return coin
  }
  protected saveJoining(coin: BlockChainCoin): boolean {
    removeLeftRecord(coin)
    if (coin.DBKey) coin.loadFromDataBase(coin.DBKey) // a history from an earlier time
    return coin.saveToDataBase()
  }
  pushHoldingChainCoin(coin: BlockChainCoin): void {
    this.HoldingChainCoin = [...this.HoldingChainCoin, coin]
    this.saveHoldingKeys()
  }

  /** Puts a coin in another one's place. */
  moveHoldingChainCoin(coin: BlockChainCoin, to: BlockChainCoin): void {
    const place = this.HoldingChainCoin.indexOf(to)
    this.HoldingChainCoin = this.HoldingChainCoin.filter((other) => other !== coin).toSpliced(place, 0, coin)
    this.saveHoldingKeys()
  }

  removeCoinFromWallet(coin: BlockChainCoin): void {
    const leaving = leavesWith(coin, this.HoldingChainCoin)
    if (leaving.length === 0) return
    this.dropCoins([...(coin.isGasToken ? this.NFTsOfChain(coin.BelongToChain) : []), ...leaving])
    sendAppEvent(APP_EVENT.hadRemoveTokenFromWallet, coin)
  }
  protected dropCoins(leaving: readonly BlockChainCoin[]): void {
    const gone = new Set(leaving)
    const stays = (coin: BlockChainCoin) => !gone.has(coin)
    this.HoldingChainCoin = this.HoldingChainCoin.filter(stays)
    this.HoldingNFToken = this.HoldingNFToken.filter(stays)
    this.saveHoldingKeys()
    removeRecords(leaving).catch((error: unknown) => console.error('records are left: ', error))
  }

  /** What leaves when the chain's network changes. A multi-key account's token could not be added again. */
  tokensOfNetwork(chain: string): BlockChainCoin[] {
    return ofChain(this.HoldingChainCoin, chain).filter((coin) => coin.Contract && !coin.isMultiKeyTRC20)
  }
  /** What stays then, but loses its history: the main coin, and accounts of several keys. */
  startingAnew(chain: string): BlockChainCoin[] {
    const shared = ofChain([...this.HoldingChainCoinMultiKeyTrx, ...this.HoldingChainCoinMultiKeyTRC20], chain)
    return [this.mainTokenOfChain(chain), shared].flat().filter((coin) => coin !== null)
  }
  /** Before a change of the chain's network. */
  cleanChainInfo(chain: string): void {
    this.dropCoins([...this.NFTsOfChain(chain), ...this.tokensOfNetwork(chain)])
    for (const coin of this.startingAnew(chain)) coin.cleanAllInfo()
  }

  /** Resolves with false where some coin has no answer. A later call takes over. */
  updateHoldingChainCoinBalance(onEach = () => {}, goesOn = () => true): Promise<boolean> {
    const refresh = (this.refresh = {})
    return refreshBalances(this.HoldingChainCoin, onEach, () => this.refresh === refresh && goesOn())
  }

  // Look-ups

  /** The first held coin of a name. Never a token: its maker may call it anything. */
  HoldingChainCoinOfName(name: string): BlockChainCoin | null {
    return this.HoldingAllChainCoinOfName(name)?.[0] ?? null
  }
  HoldingAllChainCoinOfName(name: string): BlockChainCoin[] | null {
    const coins = this.HoldingChainCoin.filter(({ Name, Contract }) => !Contract && Name === name)
    return coins.length > 0 ? coins : null
  }
  /** All held tokens of a standard. */
  HoldingChainCoinOfContract(standard: string | null | undefined): BlockChainCoin[] {
    return standard ? this.HoldingChainCoin.filter(({ Contract }) => Contract === standard) : []
  }
  /** The held coin or NFT that a transaction or record describes, of the same owner address. */
  tokenWithName(query: CoinQuery): BlockChainCoin | null {
    return heldCoin(query, this.HoldingChainCoin, this.HoldingNFToken)
  }
  HoldingChainCoinOfKey({ coin, key }: CoinKey): BlockChainCoin | null {
    const sameKind = this.HoldingChainCoin.filter((held) => kindNameOfCoin(held) === coin)
    return sameKind.find(({ DBKey }) => DBKey === key) ?? sameKind.find(({ Contract }) => !Contract) ?? null
  }

  /** One coin for each key type. */
  get HoldingChainCoinOKU(): MainCoin<'DOVUruv'>[] {
    const held: unknown[] = this.HoldingChainCoin.filter(({ isOKUChainToken }) => isOKUChainToken)
    return held as MainCoin<'DOVUruv'>[]
  }
  get HoldingChainCoinDefaultOKU(): MainCoin<'DOVUruv'> | null {
    return this.HoldingChainCoinOKU.find(({ KeyType }) => KeyType === AppConfig.DefaultOKUKeyType) ?? null
  }

  /** Bitcoin addresses from which several partners spend together. */
  get HoldingChainCoinMultiSigBtc(): MultiSigBTC[] {
    return this.HoldingChainCoin.filter((coin): coin is MultiSigBTC => coin.isBTCChainToken && coin.isMultiKeyGasToken)
  }

  /** The same on TRON, and their tokens. */
  get HoldingChainCoinMultiKeyTrx(): MultiKeyTRX[] {
    return this.HoldingChainCoin.filter((coin): coin is MultiKeyTRX => isNamed(coin, 'MultiKeyTRX'))
  }
  get HoldingChainCoinMultiKeyTRC20(): MultiKeyTRC20Token[] {
    return this.HoldingChainCoin.filter((coin): coin is MultiKeyTRC20Token => coin.isMultiKeyTRC20)
  }

  /** The held main coin of a chain; for the OKU chain, all its coins. */
  mainTokenOfChain(chain: string): BlockChainCoin | BlockChainCoin[] | null {
    if (chain === chains.DOVUruv.name) return this.HoldingChainCoinOKU
    const name = mainTokenNameOfChain(chain)
    return name ? this.HoldingChainCoinOfName(name) : null
  }
  /** The coin whose key signs a transaction. */
  signTokenForTrans(transaction: BlockchainTransaction): BlockChainCoin | null {
    const main = this.mainTokenOfChain(transaction.BelongToChain)
    return Array.isArray(main) ? (main.find((coin) => keyType(coin) === keyType(transaction)) ?? null) : main
  }
}

export interface CoinHolder extends MainCoinViews {}
for (const { name, view } of Object.values(chains))
  if (view !== 'OKU')
    Object.defineProperty(CoinHolder.prototype, `HoldingChainCoin${view}`, {
      get(this: CoinHolder) {
        return this.mainTokenOfChain(name)
      },
    })
