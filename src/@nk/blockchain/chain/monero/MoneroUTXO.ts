import { type Source, take } from '../../model'
import type { Decoy } from './core'
import { formatXMRValue } from './util'

/** In bytes, that a payment has for each input. */
export const HIGHEST_SIZE = 4000

/** An output of the account, or an input or output of a transaction as far as the wallet knows it. */
export class MoneroUTXO {
  OwnerAddress: string | null = null
  Piconero = '0'
  /** The output's one-time key. Inputs of history rows have the key of their transaction here. */
  PublicKey: string | null = null
  TransactionHash: string | null = null
  OutIndex = 0
  TransactionPublicKey: string | null = null
  BlockNumber = 0
  /** The commitment to the amount, as the server gives it. */
  RCT: string | null = null
  GlobalIndex: string | null = null
  /** Only the spend key can work it out; the chain knows by it that the output is spent. */
  SpendKeyImage: string | null = null

  constructor(source: Partial<MoneroUTXO> | Source = {}) {
    take(this as MoneroUTXO, source, 'OwnerAddress', 'Piconero', 'PublicKey', 'TransactionHash', 'OutIndex')
    take(this as MoneroUTXO, source, 'TransactionPublicKey', 'BlockNumber', 'RCT', 'GlobalIndex', 'SpendKeyImage')
  }

  /** How the payments that spend it claim it. Inputs of history rows have the first under another name. */
  get claim(): string {
    return `${this.TransactionPublicKey ?? this.PublicKey} ${this.OutIndex}`
  }
  get amount(): bigint {
    return BigInt(this.Piconero)
  }
  get Value() {
    return formatXMRValue(this.Piconero)
  }
}

/** A decoy as the messages to an offline device take it. */
export const toMixinUtxo = ({ public_key: PublicKey, global_index: GlobalIndex, rct: RCT }: Decoy) => {
  return { PublicKey, GlobalIndex, RCT }
}
export type MixinUtxo = ReturnType<typeof toMixinUtxo>
