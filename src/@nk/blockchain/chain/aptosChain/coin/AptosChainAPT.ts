import type { NewRecord } from '@store/storeMgr'
import { BigNumber } from '@core/bigNumber'
import { clientOf } from '../../account/AccountChain'
import { chains } from '../../chains'
import { NorvikDAduriMainToken } from '../../evm/coin'
import { MAX_GAS } from './TransactionAPT'

export class AptosChainAPT extends NorvikDAduriMainToken<NewRecord<'CoinAPTMgr'>> {
  override get ShowName(): string {
    return chains.AptosChain.name
  }
  /** What a payment may cost at most, in APT. */
  async getHighestFee(): Promise<string> {
    const gasPrice = await clientOf(this.BelongToWallet?.AptNetwork ?? null, 'Network === null').getGasPrice()
    return this.formatValue(BigNumber(gasPrice).times(MAX_GAS)).defaultUnit
  }
}
