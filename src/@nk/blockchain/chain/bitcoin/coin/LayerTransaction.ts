import { BigNumber } from '@core/bigNumber'
import { BlockchainTransaction, pick } from '../../../coin/BlockchainTransaction'
import { type Source, take } from '../../../model'
import type { TxDirection } from '../../registry'
import { TransactionBTC } from '../../utxo/TransactionBTC'
import type { UtxoCoin } from '../../utxo/UtxoCoin'

/** A transfer of a token that lives in Bitcoin transactions. */
export abstract class LayerTransaction extends TransactionBTC {
  declare TokenDecimal: number
  /** What the transaction says beside its payments. */
  declare ContractData: string | null
  /** Of the token, just after this transaction. Known once the token has listed its history. */
  declare BalanceAtThatTime?: string

  /** In the token's smallest unit. */
  abstract get TokenAmount(): string

  protected override setDefaults(): void {
    super.setDefaults()
    this.TokenSymbol = 'Token'
    this.TokenDecimal = 18
    this.ContractData = null
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as LayerTransaction, source, 'TokenSymbol', 'TokenDecimal', 'ContractData')
  }

  /** An amount of tokens; without one, what the transaction moves. */
  override AmountString(amount: string | null = this.TokenAmount) {
    const defaultUnit = BigNumber(amount ?? 0)
      .shiftedBy(-this.TokenDecimal)
      .toFixed()
    return { defaultUnit, minimumUnit: amount ?? '0' }
  }
  protected override get spentCoin() {
    return this.Coin?.BelongBTC as UtxoCoin | null
  }
  /** By sender and receiver, as for every token: the inputs and outputs only carry the message. */
  override TxDirection(owner?: string | null): TxDirection {
    return BlockchainTransaction.prototype.TxDirection.call(this, owner ?? this.Coin?.Address)
  }

  /** Its tokens may fail to move only with a block, and a server may not list it before. */
  protected override get isBeforeDeadline(): boolean {
    return true
  }

  protected override contentOf(info: Source): Source {
    return { ...super.contentOf(info), ...pick(info, ['FromAddress', 'ToAddress', 'ContractData']) }
  }
  protected layerRecord() {
    const record = super.record()
    const { TokenName, TokenSymbol, TokenDecimal, ContractData } = this
    return record && { ...record, TokenName, TokenSymbol, TokenDecimal, ContractData }
  }
}
