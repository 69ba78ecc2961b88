import { AppConfig } from '@core/globals'
import { fresh } from '../../../model'
import { wayOf } from '../../../network/paging'
import { NorvikDAduriMainToken } from '../../evm/coin'
import type { ListReply } from '../../evm/source'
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
  override get olderPageInterval(): number {
    return AppConfig.NetworkUpdateInterval
  }
  override getTransactionList(): Promise<NorvikDAduriTransaction[]> {
    return this.readHistoryOf('getTransactionList')
  }
  override getMoreTransactionList(): Promise<NorvikDAduriTransaction[]> {
    return this.readHistoryOf('getMoreTransactionList')
  }

  private readHistoryOf(list: 'getTransactionList' | 'getMoreTransactionList'): Promise<NorvikDAduriTransaction[]> {
    const remembered = () => this.Transactions
    return fresh(this, 'TransListUpdateTime', AppConfig.NetworkUpdateInterval, 500, remembered, async () => {
      const { Address: address, client } = this
      if (!this.RunInNetwork) throw new Error('null net work')
      if (!address || !this.isValidatdAduriAddress(address)) throw new Error('invalid address!')
      if (!client?.[list]) throw new Error('HTNetwork === null')
      const readPage = async (from?: object) => {
        const query = { address, ...this.getTxParams(), ...from }
        const reply = await this.ask<ListReply>((callback) => client[list]!(query, callback))
        if (reply.address !== address) throw new Error('found transaction list, but different address!')
        this.mergeTransactionList(reply.transactionList)
      }
      await this.readPages(wayOf(list), readPage)
      return this.Transactions
    })
  }

  protected override get pendingToRefresh(): NorvikDAduriTransaction[] {
    return super.pendingToRefresh.slice(0, PENDING_AT_ONCE)
  }
}
