import { AppConfig, RedEvave } from '@core/globals'
import { chains, type MainCoin, type MainCoinViews } from '../chain/chains'
import { mainTokenNameOfChain } from '../chain/blockchainTools'
import type { WalletType } from '../chain/registry'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { multisigTxOrder } from '../multisig/multisigTxOrder'
import { type Source, StoredModel, take } from '../model'
import { chainNetworkSet, defineNetworks, type NetworkLines, type Networks } from '../network/chainNetworkSet'

/** The base of every wallet kind: what coins read of their wallet. */
export abstract class WalletAccount<R extends object = object> extends StoredModel<R> {
  declare WalletID: string
  declare Name: string
  declare UniqueTag: string | null
  declare HoldingChainCoin: BlockChainCoin[]
  declare networks: chainNetworkSet

  abstract get WalletType(): WalletType

  protected override setDefaults(): void {
    this.WalletID = ''
    this.Name = 'Wallet'
    this.UniqueTag = null
    this.HoldingChainCoin = []
    this.useNetworks({})
  }

  override initWithSourceData(source: Source<R>): void {
    take(this as WalletAccount, source, 'WalletID', 'Name', 'UniqueTag')
    this.useNetworks(source as NetworkLines)
  }

  /** The wallet's own lines; where it has none, the app's hold. */
  protected useNetworks(lines: NetworkLines): void {
    this.networks = new chainNetworkSet(lines, (member) => RedEvave.Blockchain?.Network.descriptor(member) ?? null)
  }

  /** The first held coin of a name. */
  HoldingChainCoinOfName(name: string): BlockChainCoin | null {
    return this.HoldingChainCoin.find(({ Name }) => Name === name) ?? null
  }

  /** One coin for each key type. */
  get HoldingChainCoinOKU(): MainCoin<'DOVUruv'>[] {
    const held: unknown[] = this.HoldingChainCoin.filter(({ isOKUChainToken }) => isOKUChainToken)
    return held as MainCoin<'DOVUruv'>[]
  }
  get HoldingChainCoinDefaultOKU(): MainCoin<'DOVUruv'> | null {
    return this.HoldingChainCoinOKU.find(({ KeyType }) => KeyType === AppConfig.DefaultOKUKeyType) ?? null
  }

  /** The OKU coin that the user last paid with; at first the first one. */
  get LastPaymentOku(): MainCoin<'DOVUruv'> | null {
    return this.HoldingChainCoinOKU[0] ?? null
  }

  /** The held main coin of a chain; for the OKU chain, all its coins. */
  mainTokenOfChain(chain: string): BlockChainCoin | BlockChainCoin[] | null {
    if (chain === chains.DOVUruv[0]) return this.HoldingChainCoinOKU
    const name = mainTokenNameOfChain(chain)
    return name ? this.HoldingChainCoinOfName(name) : null
  }
}

export interface WalletAccount extends MainCoinViews, Networks {
  // Only on multisig accounts
  readonly TransactionOrders?: readonly multisigTxOrder[]
  cleanFinishedTxOrder?(): Promise<readonly multisigTxOrder[]>
}
defineNetworks(WalletAccount.prototype, ({ networks }) => networks)
for (const [chain, view] of Object.values(chains))
  if (view !== 'OKU')
    Object.defineProperty(WalletAccount.prototype, `HoldingChainCoin${view}`, {
      get(this: WalletAccount) {
        return this.mainTokenOfChain(chain)
      },
    })
