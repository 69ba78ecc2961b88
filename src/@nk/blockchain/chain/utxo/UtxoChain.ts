import type { KindFlag } from '../../coin/BlockChainCoin'
import type { Source } from '../../model'
import type { Chain } from '../Chain'
import type { ValueRecord } from '../units'
import type { AddressNet } from './address'
import type { CrystalBTC, CrystalUTXO } from './Crystal'
import type { SigningRule } from './sign'

/** Names the managers of a chain's records: "LTC" is `CoinLTCMgr`, `TransactionLTCMgr` and, if there is one, `CrystalLTCMgr`. */
export type UtxoStores = 'BTC' | 'BCH' | 'BCHA' | 'BSV' | 'LTC' | 'NMC' | 'DOGE' | 'ZEC' | 'OKU'

/** What tells one chain of unspent outputs from another. */
export interface UtxoChain extends Chain {
  readonly kind: KindFlag
  readonly stores: UtxoStores
  /** Stands before the keys of its coins and crystals. */
  readonly keyPrefix: string
  readonly net: AddressNet
  readonly formatValue: (smallest: string | number | null | undefined) => ValueRecord<string>
  readonly signing: SigningRule
  /** Change below this joins the fee: nodes pass on no smaller output. */
  readonly dust: number
  /** Only a balance above this pays a fee. */
  readonly gasFloor: number
  /** Up to so many confirmations newly mined coins count as pending. */
  readonly coinbaseConfirmations?: number
  /** Only with so many can they be spent. */
  readonly maturity?: number
  /** Where the chain words them in its own way. */
  readonly failures?: { readonly noClient: string; readonly otherAddress: string }
  readonly classes: NonNullable<Chain['classes']> & {
    /** An input or output of a transaction. */
    readonly Crystal: new (source: Source) => CrystalBTC
    /** An unspent output of a coin. */
    readonly CrystalUTXO: new (source: Source) => CrystalUTXO
  }
}
