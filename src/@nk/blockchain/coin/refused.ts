import { Tools } from '@core/tools'
import type { BlockChainCoin } from './BlockChainCoin'
import type { BlockchainTransaction } from './BlockchainTransaction'
import { payingCoin } from './sendPayment'

// A server may refuse a payment and pass it on all the same. So the next payment claims the same nonce, or one of the same
// outputs: then only one of the two can arrive. Where that isn't possible, the user is told before signing

/** All that an address has paid with, since the coins of a chain share its nonces and outputs. */
function coinsAt(coin: BlockChainCoin): BlockChainCoin[] {
  const { HoldingChainCoin = [], HoldingNFToken = [] } = coin.BelongToWallet ?? {}
  const isBeside = (other: BlockChainCoin) =>
    other.BelongToChain === coin.BelongToChain && Tools.isSameAddress(other.Address, coin.Address)
  return [...new Set([coin, ...HoldingChainCoin.filter(isBeside), ...HoldingNFToken.filter(isBeside)])]
}

export const refusedAt = (coin: BlockChainCoin): BlockchainTransaction[] =>
  coinsAt(coin).flatMap((one) => one.refusedPayments)

const isTwin = (a: BlockchainTransaction, b: BlockchainTransaction) =>
  a.TxType === b.TxType &&
  a.AmountString().minimumUnit === b.AmountString().minimumUnit &&
  Tools.isSameAddress(a.ToAddress, b.ToAddress)

export interface Surprise {
  readonly payment: BlockchainTransaction
  /** Else nobody knows, or it still may. */
  readonly hasArrived: boolean
}

/** A refused payment that has arrived all the same, or may do so beside the next one. What has arrived is in its history now. */
export async function surpriseBefore(next: BlockchainTransaction): Promise<Surprise | null> {
  const payer = payingCoin(next)
  for (const coin of payer ? coinsAt(payer) : [])
    for (const payment of coin.refusedPayments) {
      const standing = await payment.standing()
      if (standing === 'mined' || standing === 'waiting') {
        coin.restoreRefused(payment)
        return { payment, hasArrived: true }
      }
      if (standing === 'impossible') {
        coin.forgetRefused(payment)
        payment.removeFromDataBase()
      }
      // The chains without claims forget a payment soon: until then only its repetition would pay twice
      else if (standing === 'unclear' || (standing === 'possible' && isTwin(payment, next)))
        return { payment, hasArrived: false }
    }
  return null
}

interface Output {
  /** As the payments that spend it claim it. */
  readonly claim: string
  readonly amount: bigint
}
const totalOf = (outputs: readonly Output[]) => outputs.reduce((sum, { amount }) => sum + amount, 0n)

/** Those of the outputs that refused payments would have spent, the one that most of them claim first. */
export function disputedOutputs<T extends Output>(coin: BlockChainCoin, outputs: readonly T[]): T[] {
  const refused = refusedAt(coin)
  const rivals = ({ claim }: T) => refused.filter(({ claims }) => claims.includes(claim)).length
  return outputs.filter(rivals).toSorted((a, b) => rivals(b) - rivals(a))
}

/**
 * For chains whose own software chooses among what it is offered: outputs that can't pay the amount without a disputed one,
 * but can with it. All of them where there is no such choice.
 */
export function offerDisputed<T extends Output>(
  coin: BlockChainCoin,
  outputs: readonly T[],
  { amount, fee }: { readonly amount: bigint; readonly fee: bigint },
): T[] {
  const disputed = disputedOutputs(coin, outputs)
  const offered = [...disputed]
  let others = 0n
  for (const output of outputs)
    if (!disputed.includes(output) && others + output.amount < amount) {
      others += output.amount
      offered.push(output)
    }
  return disputed.length > 0 && totalOf(offered) >= amount + fee ? offered : [...outputs]
}
