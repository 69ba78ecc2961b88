import { BigNumber } from '@core/bigNumber'
import { reasonOf } from '@core/tools'
import { pick } from '../../coin/BlockchainTransaction'
import { ask, type Source, take } from '../../model'
import type { Found } from '../../payment/state'
import type { ChainDataSource } from '../../network/ChainDataSource'
import type { RawTxInfo } from '../evm/codec'
import { whole } from '../evm/rows'
import { hexNumber, TransactionNorvikDAduriMainToken } from '../evm/transaction'
import { NorvikDAduriUtil } from '../evm/util'
import type { ValueRecord } from '../units'
import { NOT_FOUND, type PolygonScanNetwork } from './client'

// In gwei
const DEFAULT_BASE_FEE = 60
/** Nodes take nothing that bids less. */
const LEAST_PRIORITY_FEE = 25

/** The fees of EIP-1559 for a gas price, all in gwei. The cap leaves the base fee room to double. */
export function feesOf(gasPrice: BigNumber.Value, baseFee: BigNumber.Value | undefined) {
  const base = BigNumber(Number(baseFee) > 0 ? baseFee! : DEFAULT_BASE_FEE)
  const above = BigNumber(gasPrice).minus(base).integerValue(BigNumber.ROUND_DOWN)
  const priority = BigNumber.max(above, LEAST_PRIORITY_FEE)
  return { priority, cap: base.times(2).plus(priority) }
}

/** 0 while it waits for one. */
async function blockOf(hash: string, explorer: PolygonScanNetwork): Promise<number> {
  const known = await NorvikDAduriUtil.callRpcMethod<object | null>(explorer, 'eth_getTransactionByHash', [hash])
  return whole(Reflect.get(Object(known), 'blockNumber'))
}

/** A transfer of MATIC: it bids a priority fee and a cap in place of a gas price. */
export class TransactionMATIC extends TransactionNorvikDAduriMainToken {
  /** In gwei. It isn't stored. */
  declare BaseFee: BigNumber.Value
  /** The type of EIP-2718, once the explorer has told it. */
  declare TxInfoType: number | undefined

  override get isNorvikDAduriTx(): boolean {
    return false
  }

  protected override setDefaults(): void {
    super.setDefaults()
    this.BaseFee = DEFAULT_BASE_FEE
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    if (Number(source.BaseFee) > 0) take(this as TransactionMATIC, source, 'BaseFee')
    take(this as TransactionMATIC, source, 'TxInfoType')
  }

  // Fees

  private feesInWei(gasPrice: BigNumber.Value) {
    const { priority, cap } = feesOf(BigNumber(gasPrice).shiftedBy(-9), this.BaseFee)
    return { priority: priority.shiftedBy(9), cap: cap.shiftedBy(9) }
  }
  protected override feeOf(gasPrice: BigNumber.Value, gasLimit: BigNumber.Value): BigNumber {
    return this.feesInWei(gasPrice).cap.times(gasLimit)
  }
  override get MaxFeeString(): ValueRecord {
    return this.formatFee(this.feeOf(this.GasPrice, this.GasLimit))
  }
  protected override takeGasPrice(gasPrice: string): void {
    super.takeGasPrice(gasPrice)
    this.takeBaseFee()
  }
  /** From the prices that were recommended last. */
  takeBaseFee(): void {
    this.BaseFee = this.Coin?.RecommendedGasPrices?.baseFee || this.BaseFee
  }

  override getRawTxInfo(): RawTxInfo {
    const { gasPrice: _, ...info } = super.getRawTxInfo()!
    const { priority, cap } = this.feesInWei(this.GasPrice)
    return { ...info, type: '0x02', maxPriorityFeePerGas: hexNumber(priority), maxFeePerGas: hexNumber(cap) }
  }

  // After sending

  private get explorer(): PolygonScanNetwork {
    if (!this.Network) throw new Error('Network === null')
    return this.Network as unknown as PolygonScanNetwork
  }
  override async askForDetails(server: ChainDataSource): Promise<Source> {
    const { Hash, FromAddress: address } = this
    const explorer = server as unknown as PolygonScanNetwork
    // No list is believed that a payment has failed, so only the node tells its block
    const blockNumber = this.BlockNumber || (await blockOf(Hash, explorer))
    return ask((callback) => explorer.getTransaction(Hash, callback as never, { address, blockNumber }))
  }
  /** Details are found only with a block: their absence would pass for "never sent". */
  override async findUnlisted(): Promise<Found> {
    try {
      await ask((callback) => this.explorer.getTransactionType(this.Hash, callback))
      return 'listed'
    } catch (error) {
      // The explorer also refuses phones that ask too often
      return reasonOf(error) === NOT_FOUND ? super.findUnlisted() : 'unknown'
    }
  }
  protected override changedBy(info: Source): Source {
    return { ...super.changedBy(info), ...pick(info, ['TxInfoType']) }
  }
}
