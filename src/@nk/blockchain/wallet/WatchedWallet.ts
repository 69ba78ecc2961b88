import { RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { createCoinWithInfo, isSameToken, tokenOfBuild } from '../chain/supportedCoins'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { tokenIcon } from '../coin/tokenIcon'
import type { Source } from '../model'
import { hangingOnCoin, isHeldAs } from './holding'
import { WalletAccount } from './WalletAccount'

/** Tokens of different contracts, and those of different chains, may have one name. */
const isSameKind = (a: BlockChainCoin, b: BlockChainCoin) =>
  a.Contract ? isSameToken(a, b) : !b.Contract && a.Name === b.Name
const isSameCoin = (a: BlockChainCoin, b: BlockChainCoin) => a.Address === b.Address && isSameKind(a, b)

/** A coin that came back from a backup lacks these until its device is bound again. */
const fromDevice = ['PrimarySourceAddress', 'PrivateViewKey']

/** What becomes of a wallet's coins when their list comes again: a coin that is still there keeps its history. */
export function rebind<C extends BlockChainCoin>(held: readonly C[], listed: readonly C[]) {
  const stays = held.filter((coin) => listed.some((other) => isSameCoin(coin, other)))
  const joins: C[] = []
  for (const coin of listed)
    if (![...stays, ...joins].some((other) => isSameCoin(coin, other) || isHeldAs(coin, other))) joins.push(coin)
  return { stays, leaves: held.filter((coin) => !stays.includes(coin)), joins }
}

/**
 * A device lists its own coins. It may not know what the wallet has joined or begun since, nor could it bring that back, nor
 * which tokens were added on the phone: those that may have money, or have notes, stay beside their chain's coin.
 */
function keptAllTheSame(leaves: readonly BlockChainCoin[], listed: readonly BlockChainCoin[]): BlockChainCoin[] {
  const isMoved = (coin: BlockChainCoin) => listed.some((other) => isSameKind(coin, other))
  const isNeeded = (coin: BlockChainCoin) =>
    !(coin.isGasToken && isMoved(coin)) &&
    Array.from(hangingOnCoin(coin, leaves).keys()).some((end) => !['payment', 'claim', 'note'].includes(end))
  const isUsed = (coin: BlockChainCoin) =>
    !!coin.Contract &&
    !isMoved(coin) &&
    (!coin.isBalanceKnown || coin.Balance.minimumUnit !== '0' || coin.Transactions.some(({ note }) => note)) &&
    listed.some(
      (other) => other.isGasToken && other.BelongToChain === coin.BelongToChain && other.Address === coin.Address,
    )
  return leaves.filter((coin) => coin.isMultiKeyGasToken || coin.isMultiKeyTRC20 || isNeeded(coin) || isUsed(coin))
}

/** A wallet that knows addresses and no keys: these are elsewhere, or nowhere. */
export abstract class WatchedWallet<R extends object = object> extends WalletAccount<R> {
  override isPasswordCorrect(_password: string): boolean {
    return false
  }
  /** There is no password to ask for. */
  override async verifyWalletAccountPassword(): Promise<string> {
    return ''
  }

  private async coinsOf(infos: readonly Source[]): Promise<BlockChainCoin[]> {
    const shared = infos.some(({ PublicKeys }) => PublicKeys)
      ? await import('../chain/bitcoin/MultiSigBTCHelper')
      : null
    return infos.flatMap((info): BlockChainCoin | [] => {
      const owned = { ...info, Address: String(info.Address ?? ''), WalletID: this.WalletID }
      const coin = info.PublicKeys ? shared?.MultiSigBTCHelper.createCoinWithInfo(owned) : createCoinWithInfo(owned)
      if (!coin) console.log('The build has no coin for ', info.Name)
      return coin ?? []
    })
  }
  /** The coins that would have another address after these records were imported, or a first one. Changes nothing. */
  async coinsChangedBy(infos: readonly Source[]): Promise<Readonly<Record<'moved' | 'added', BlockChainCoin[]>>> {
    const held = this.HoldingChainCoin
    const addresses = infos.map((info) => ({ ...info, PublicKeys: null })) // partners are stored with their coin
    const { leaves, joins } = rebind(held, await this.coinsOf(addresses))
    const fresh = joins.filter((coin) => !held.some(({ Address }) => Tools.isSameAddress(Address, coin.Address)))
    const moved = fresh.filter((coin) => leaves.some((old) => isSameKind(old, coin)))
    return { moved, added: fresh.filter((coin) => !moved.includes(coin)) }
  }

  /** Makes the wallet hold exactly the coins that the records list. */
  protected async importCoins(infos: readonly Source[] = []): Promise<BlockChainCoin[]> {
    const listed = await this.coinsOf(infos)
    await StoreMgr.readHistories()
    if (!this.store?.get(this.WalletID)) await RedEvave.WalletMgr.noteComing(this.WalletID)
    const { stays, leaves, joins } = rebind(this.HoldingChainCoin, listed)
    const kept = keptAllTheSame(leaves, listed)
    this.dropCoins(leaves.filter((coin) => !kept.includes(coin))) // the next code may bring them back
    for (const coin of stays) {
      const again = listed.find((other) => isSameCoin(coin, other))!
      for (const field of fromDevice) {
        const value: unknown = Reflect.get(again, field)
        if (value) Object.assign(coin, { [field]: value }).saveToDataBase()
      }
    }
    const saved = joins.filter((coin) => this.saveJoining(coin))
    this.HoldingChainCoin = [...stays, ...kept, ...saved]
    this.saveHoldingKeys()
    // It vouches for what it tells, not for a shared address that stays all the same
    if (this.Unverified.length > 0) this.trustAddresses(listed.flatMap(({ Address }) => Address ?? []))
    // Every wallet may hold them from now on. But an amount of other wallets must not hang on what a code says
    for (const info of infos) {
      const { BelongToChain: chain, Symbol: symbol, ContractAddress: contract, IconUrl: icon } = info
      if (icon)
        void tokenIcon.downloadTokenIcon(
          String(icon),
          tokenIcon.blockChainIconNameCreater(String(chain), String(symbol), String(contract)),
        )
      if (info.Contract && !tokenOfBuild(info))
        RedEvave.Blockchain.TokenInfoMgr.checkAndAddSupportToken({ ...info, Decimal: -1, Origin: 'found' })
    }
    return this.HoldingChainCoin
  }
}

export interface OBWalletInfo {
  readonly name: string
  /** For test networks. */
  readonly testID?: boolean
  readonly tokenList: readonly Source[]
}

/** Shows addresses that the user typed or scanned. */
export class OBWallet extends WatchedWallet {
  override get WalletType() {
    return 'OB' as const
  }
  protected override get store() {
    return StoreMgr.OBWalletMgr
  }
  protected override record() {
    return this.commonRecord()
  }
  override migrationInfo(): object {
    return { WalletType: this.WalletType, ...this.migrationWalletBaseInfo() }
  }
  importCoinToObserverWallet(infos?: readonly Source[]): Promise<BlockChainCoin[]> {
    return this.importCoins(infos)
  }

  static async create({ name, testID, tokenList }: OBWalletInfo): Promise<OBWallet> {
    const wallet = new OBWallet({ Name: name, UID: `${testID ? 1 : 0}${Tools.genUUID(23)}` })
    await wallet.importCoinToObserverWallet(tokenList)
    if (!(await wallet.saveWhole())) throw new Error('The wallet could not be saved')
    return wallet
  }
}
