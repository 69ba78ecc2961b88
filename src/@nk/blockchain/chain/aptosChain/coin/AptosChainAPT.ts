import type { NewRecord } from '@store/storeMgr'
import { chains } from '../../chains'
import { NorvikDAduriMainToken } from '../../evm/coin'

export class AptosChainAPT extends NorvikDAduriMainToken<NewRecord<'CoinAPTMgr'>> {
  override get ShowName(): string {
    return chains.AptosChain.name
  }
}
