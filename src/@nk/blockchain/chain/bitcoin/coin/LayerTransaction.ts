import { BigNumber } from '@core/bigNumber'
import { RedEvave } from '@core/globals'
import { BlockchainTransaction, pick } from '../../../coin/BlockchainTransaction'
import { ask, type Source, take, unlessRefused } from '../../../model'
import { lastSaidOf, noteSaid } from '../../../payment/lookUp'
import type { Found } from '../../../payment/state'
import type { TxDirection } from '../../registry'
import type { ValueRecord } from '../../units'
import { TransactionBTC } from '../../utxo/TransactionBTC'
import type { UtxoCoin } from '../../utxo/UtxoCoin'
import type { NorvikBTCNetwork } from '../BTCNetwork'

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
  /** Tokens travel with the smallest output that nodes pass on. */
  override get PostageString(): ValueRecord {
    return this.chain.formatValue(this.chain.dust)
  }
  protected override get spentCoin() {
    return this.Coin?.GasToken as UtxoCoin | null
  }
  /** By sender and receiver, as for every token: the inputs and outputs only carry the message. */
  override TxDirection(owner?: string | null): TxDirection {
    return BlockchainTransaction.prototype.TxDirection.call(this, owner ?? this.Coin?.Address)
  }

  // The token's server may know nothing of the pool: only Bitcoin's own can say that a transfer is not there

  protected get client(): NorvikBTCNetwork | null {
    return RedEvave.Blockchain.BtcNetwork?.Network ?? null
  }
  /** In their order. */
  protected get steps(): readonly { readonly txId: string }[] {
    return [{ txId: this.Hash }]
  }
  /** What Bitcoin's server says of each: null where it doesn't know it. */
  protected askForSteps(): Promise<(Source | null)[]> {
    const { client } = this
    if (!client) throw new Error('BtcNetwork === null')
    const look = (txId: string) => unlessRefused(ask<Source>((callback) => client.getTransaction(txId, callback)))
    return Promise.all(this.steps.map(({ txId }) => look(txId)))
  }
  override isMadeOf(other: BlockchainTransaction): boolean {
    return super.isMadeOf(other) || this.steps.some(({ txId }) => txId === other.Hash)
  }
  override async findUnlisted(): Promise<Found> {
    const steps = await this.askForSteps()
    if (steps.at(-1)) return 'listed'
    const arrived = this.steps.filter((_, n) => steps[n])
    for (const { txId: Hash } of arrived) noteSaid({ Hash }, 'listed')
    return arrived.length > 0 ? 'unknown' : super.findUnlisted() // it holds its outputs: the others are still to be sent
  }
  /** Also where only the first steps have arrived. */
  override get isUnlisted(): boolean {
    const hasBegun = () => this.steps.some(({ txId: Hash }) => lastSaidOf({ Hash }).last === 'listed')
    return super.isUnlisted || (this.isWaiting && this.lastSaid !== 'listed' && hasBegun())
  }
  override async detailsNow(server = this.Network): Promise<Source> {
    return super.detailsNow(server).catch(async (error: unknown) => {
      const last = (await this.askForSteps()).at(-1)
      if (last) return last
      throw error
    })
  }

  protected override contentOf(info: Source): Source {
    // Each look at the details asks one server, which could name a thief to whoever copies the receiver
    const parties = info.isUpdateFromListApi || !this.ToAddress ? ['FromAddress', 'ToAddress'] : []
    return { ...super.contentOf(info), ...pick(info, [...parties, 'ContractData']) }
  }
}
