import { BigNumber } from '@core/bigNumber'
import { AppConfig } from '@core/globals'
import { MINUTE } from '@core/spans'
import { BlockchainTransaction, pick } from '../../coin/BlockchainTransaction'
import { ask, type Callback, RefusedError, type Source, take } from '../../model'
import type { ChainDataSource } from '../../network/ChainDataSource'
import type { TxDirection } from '../registry'
import type { ValueRecord } from '../units'
import type { AccountChain } from './AccountChain'
import type { FixedFeeCoin } from './AccountCoin'

/** A transfer of a coin on `AccountCoin`. A chain states its own fields, which of them a row changes, and how it signs. */
export abstract class AccountTransaction<R extends object> extends BlockchainTransaction<R> {
  declare readonly chain: AccountChain
  /** In the smallest unit. */
  declare TxFee: string

  /** What a row of the network changes, beside state, block, time and fee. */
  protected abstract get changing(): readonly string[]

  protected override setDefaults(): void {
    super.setDefaults()
    this.TxFee = '0'
    this.TokenSymbol = Object.values(this.chain.names.COIN_SYMBOL)[0]!
  }
  override initWithSourceData(source: Source<R>): void {
    super.initWithSourceData(source)
    take(this as AccountTransaction<object>, source, 'TxFee')
  }

  /** As the owner of an address sees it. Chains whose transactions have several receivers work it out from these. */
  _analysisTxDirection(owner = this.Coin?.Address): { Direction: TxDirection; Amount: string } {
    return { Direction: super.TxDirection(owner), Amount: this.Amount }
  }
  override TxDirection(owner?: string | null): TxDirection {
    return this._analysisTxDirection(owner ?? undefined).Direction
  }
  AmountForOwner(owner?: string | null): string {
    const { Amount } = this._analysisTxDirection(owner ?? undefined)
    return Amount === '0' ? this.Amount : Amount
  }
  override AmountString(owner?: string | null): ValueRecord {
    return this.chain.formatValue(this.AmountForOwner(owner))
  }
  override get TxFeeString(): ValueRecord {
    return this.chain.formatValue(this.TxFee)
  }
  /** Where the payment itself says what it costs. */
  override get MaxFeeString(): ValueRecord | null {
    return this.TxFee === '0' ? null : this.TxFeeString
  }

  /** Some sources answer with nothing where they don't know the hash, or can't read its transaction. */
  override async askForDetails(network: ChainDataSource): Promise<Source<R>> {
    const details = await ask<object | null>((callback) => this.lookUpAt(network, callback))
    if (!details) throw new RefusedError('found no transaction!')
    return details as Source<R>
  }
  protected lookUpAt(network: ChainDataSource, callback: Callback<object | null>): void {
    network.getTransaction(this.Hash, callback)
  }
  protected override changedBy(info: Source<R>): Source<R> {
    return { ...super.changedBy(info), ...pick(info, ['TxFee', ...this.changing]) }
  }

  override get givesWayAfter(): number {
    return MINUTE
  }
}

/** A transfer of a `FixedFeeCoin`. */
export abstract class FixedFeeTransfer<R extends object> extends AccountTransaction<R> {
  declare Coin: FixedFeeCoin | null
  /** The count of the sender's transactions that it was signed with; 0 on a chain without one. */
  declare Nonce: number
  // Offline devices read these in every request to sign, also on chains without gas
  readonly GasPrice = '0'
  readonly GasLimit = '21000'

  protected override setDefaults(): void {
    super.setDefaults()
    this.Nonce = 0
  }
  override initWithSourceData(source: Source<R>): void {
    super.initWithSourceData(source)
    if (source.Nonce !== undefined) this.Nonce = Number(source.Nonce)
  }
  override get claims(): readonly string[] {
    return [`${this.FromAddress} ${this.Nonce}`]
  }
  override onTaken(): void {
    this.Coin?.sentNonces.add(this.Nonce)
  }
  override async estimateFee(): Promise<ValueRecord> {
    const { Coin } = this
    if (!Coin) throw new Error('no coin')
    return Coin.formatValue(BigNumber(Coin.EstimateFee).div(Coin.formatValue(1).defaultUnit))
  }
  protected override get updateInterval(): number {
    return AppConfig.NorvikChainNetworkUpdateInterval
  }
}
