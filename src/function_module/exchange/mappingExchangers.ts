import { Tools } from '@core/tools'
import type { NorvikDAduriContractTransaction } from '@nk/blockchain/chain/evm/contractTx'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { txTypeOf } from './assets'
import { reclaimer } from './reclaimer'
import type { OrderRecord } from './records'
import type { Result } from './ServiceClient'
import { type ExchangeTx, T2TDExchanger } from './T2TDExchanger'
import { burnBy, burntAmount, ZERO_ADDRESS } from './wrappedToken'

/** From a wrapped token to OKU: the user pays by burning it. */
export class BurnExchanger extends T2TDExchanger {
  /** A burn goes to no address, but every order records one. */
  override LockAddress: readonly string[] = ['0x0']

  override get isBurnTokenExchange(): boolean {
    return true
  }
  protected override get receivers(): readonly string[] {
    return [ZERO_ADDRESS]
  }

  /** The amount is in the smallest unit. Take nonce and fee by `updatePreSendInfos` before signing. */
  createPaymentBurnTransaction(token: BlockChainCoin, amount: string): NorvikDAduriContractTransaction | null {
    return burnBy(token, amount)
  }
  protected override amountPaidBy({ ContractData }: ExchangeTx): Result<string> {
    const data = burntAmount(ContractData)
    return data ? { error: false, message: '', data } : { error: true, message: 'Payment tx with incorrect type', data }
  }
}

/** From OKU to a wrapped token, which the user mints with the service's permit. */
export class ClaimExchanger extends T2TDExchanger {
  override get needManualReclaim(): boolean {
    return true
  }
  override newReclaimer(): reclaimer {
    return new reclaimer(this)
  }
  protected override get senders(): readonly string[] {
    return [ZERO_ADDRESS]
  }

  /** The mints of a batch share one hash. */
  protected override isOrderOf(transaction: ExchangeTx, order: OrderRecord): boolean {
    const { TxType, Hash, FromAddress, InnerIndex } = transaction
    if (TxType === txTypeOf(this.pair.pays)) return Tools.isSameAddress(order.PaymentTxHash, Hash)
    const isMint = Tools.isSameAddress(FromAddress, ZERO_ADDRESS) && order.ClaimTxInnerIndex === InnerIndex
    return isMint && Tools.isSameAddress(order.ProvideTxHash, Hash)
  }
}
