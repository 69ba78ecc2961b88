import { RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import type { SentNonces } from './nonces'
import { pays } from './receivers'

/**
 * All that an address pays with, since the coins of a chain share its numbers and outputs. Several wallets may have it, such as
 * a key card and one from its words.
 */
export function coinsAt(coin: BlockChainCoin): BlockChainCoin[] {
  const { BelongToChain, Address, BelongToWallet: own } = coin
  const isBeside = (other: BlockChainCoin) =>
    other.BelongToChain === BelongToChain && Tools.isSameAddress(other.Address, Address)
  const wallets = new Set([...(own ? [own] : []), ...RedEvave.WalletMgr.WalletAccounts])
  const beside = Array.from(wallets).flatMap((wallet) =>
    [...wallet.HoldingChainCoin, ...wallet.HoldingNFToken].filter(isBeside),
  )
  return [...new Set([coin, ...beside])]
}

/** Right after the start of the app, long histories are still being read. What a refresh rests on goes ahead of the others. */
export async function readPaymentsAt(coin: BlockChainCoin): Promise<void> {
  const kinds = new Map(coinsAt(coin).map((one) => [one.TxType, one]))
  await Promise.all(Array.from(kinds.values(), (one) => one.readStoredHistory()))
}

/** The newest payments that this phone has sent from the coin's address, with whichever coin, and all that wait for a block. */
export const sentFrom = (coin: BlockChainCoin): BlockchainTransaction[] =>
  coinsAt(coin).flatMap(({ recentTransactions }) =>
    recentTransactions.filter(
      ({ isLocalSendTx, FromAddress }) => isLocalSendTx && Tools.isSameAddress(FromAddress, coin.Address),
    ),
  )

const nonceOf = (payment: BlockchainTransaction) => Number(Reflect.get(payment, 'Nonce'))

/**
 * The number of the next payment: the first that no pending one holds, from the server's count on, and behind all that have
 * their block. So it takes the place of a dropped one. Calls leave no record: they count for a minute.
 * @param except is about to go out itself
 */
export function nextNonce(
  coin: BlockChainCoin & { readonly sentNonces: SentNonces },
  count: number,
  except?: BlockchainTransaction,
): number {
  const sent = sentFrom(coin).filter(({ Hash }) => Hash !== except?.Hash)
  const held = new Set(sent.filter(({ state }) => state === 'pending').map(nonceOf))
  const used = sent.filter(({ BlockNumber }) => BlockNumber > 0).map(nonceOf)
  let next = Math.max(count, ...used.map((nonce) => nonce + 1))
  while (held.has(next) || coin.sentNonces.behind(next) > next) next += 1
  return next
}

interface Output {
  /** As the payments that spend it claim it. */
  readonly claim: string
}

const claimsOf = (payments: readonly BlockchainTransaction[]) => payments.flatMap(({ claims }) => [...new Set(claims)])

/**
 * How the next payment to a receiver spends outputs of dropped ones, which may still arrive. It takes the one that most of those
 * to the same receiver share: then only one of them can. `isOthers` tells which would take the place of another bill.
 */
export function outputsOfDropped<T extends Output>(
  coin: BlockChainCoin,
  outputs: readonly T[],
  receiver: string | null | undefined,
): { readonly must: T | undefined; readonly isOthers: (output: Output) => boolean } {
  const dropped = sentFrom(coin).filter(({ state }) => state === 'dropped')
  const own = claimsOf(dropped.filter((one) => pays(one, [receiver])))
  const count = ({ claim }: T) => own.filter((one) => one === claim).length
  const [must] = own.length > 0 ? outputs.filter(count).toSorted((a, b) => count(b) - count(a)) : []
  const others = new Set(claimsOf(dropped))
  return { must, isOthers: (output) => output !== must && others.has(output.claim) }
}

/** For chains whose own software chooses among what it is offered: without what other bills still claim, where that is enough. */
export function outputsToOffer<T extends Output & { readonly amount: bigint }>(
  coin: BlockChainCoin,
  outputs: readonly T[],
  { receiver, amount, fee }: { readonly receiver: string; readonly amount: bigint; readonly fee: bigint },
): T[] {
  const { isOthers } = outputsOfDropped(coin, outputs, receiver)
  const free = outputs.filter((output) => !isOthers(output))
  const most = free.reduce((sum, output) => (output.amount > fee ? sum + output.amount - fee : sum), 0n)
  return most >= amount ? free : [...outputs]
}
