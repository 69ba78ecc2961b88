import { AppConfig } from '@core/globals'
import { NorvikDAduriMainToken } from '../../evm/coin'
import type { NorvikDAduriTransaction } from '../../evm/transaction'

const PENDING_AT_ONCE = 2

/** The coin of the HT chain, which asks its server less often than the others do. */
export class HuobiTokenHT extends NorvikDAduriMainToken {
  override get ShowName(): string {
    return this.BelongToChain
  }
  override get DBKey(): string | null {
    return super.DBKey && `HT${super.DBKey}`
  }

  /** Newer and older pages share one interval. */
  protected override get historyInterval(): number {
    return AppConfig.NetworkUpdateInterval
  }
  override get olderPageInterval(): number {
    return this.historyInterval
  }
  protected override get historyPause(): number {
    return 500
  }
  protected override get pendingToRefresh(): NorvikDAduriTransaction[] {
    return super.pendingToRefresh.slice(0, PENDING_AT_ONCE)
  }
}
