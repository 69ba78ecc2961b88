import { RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { WalletAccount } from '../wallet/WalletAccount'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'

// A server may refuse a payment and pass it on all the same. So the next payment claims the same nonce, or one of the same
// outputs: then only one of the two can arrive. Where that isn't possible, the user is told before signing

/**
 * All that an address has paid with, since the coins of a chain share its nonces and outputs. Several wallets may have it,
 * such as a key card and one from its words.
 */
export function coinsAt(coin: BlockChainCoin): BlockChainCoin[] {
  const { BelongToChain: chain, Address, BelongToWallet: own } = coin
  const line = own?.networks.getNetworkOfChain(chain)
  const isHere = (wallet: WalletAccount) =>
    wallet === own || !!wallet.networks.getNetworkOfChain(chain)?.servesSameChain(line)
  const isBeside = (other: BlockChainCoin) =>
    other.BelongToChain === chain && Tools.isSameAddress(other.Address, Address)
  const wallets = new Set([...(own ? [own] : []), ...RedEvave.WalletMgr.WalletAccounts])
  const beside = [...wallets].flatMap((wallet) => {
    const coins = [...wallet.HoldingChainCoin, ...wallet.HoldingNFToken].filter(isBeside)
    return coins.length > 0 && isHere(wallet) ? coins : []
  })
  return [...new Set([coin, ...beside])]
}

/** Right after the start of the app, long histories are still being read. What a refresh rests on goes ahead of the others. */
export async function readPaymentsAt(coin: BlockChainCoin): Promise<void> {
  const kinds = new Map(coinsAt(coin).map((one) => [one.TxType, one]))
  await Promise.all(Array.from(kinds.values(), (one) => one.readStoredHistory()))
}

export type Call = BlockchainTransaction & { readonly ContractData?: string | null }
/** Its history shows what it did only as a call: neither an admin's action nor the order of a shared account. */
export const isCall = ({ ContractData, Amount }: Call): boolean => !!ContractData && Amount === '0'

type Paying = Pick<BlockchainTransaction, 'FromAddress' | 'OutputCrystals'>
/** What others than the sender get. OKU and others pay several at once. */
export const sharesOf = ({ FromAddress, OutputCrystals = [] }: Partial<Paying>) =>
  OutputCrystals.filter(({ OwnerAddress }) => !Tools.isSameAddress(OwnerAddress, FromAddress))
export const receiversOf = (payment: Partial<Paying> & Pick<BlockchainTransaction, 'ToAddress'>) => [
  payment.ToAddress,
  ...sharesOf(payment).map(({ OwnerAddress }) => OwnerAddress),
]
export const pays = (payment: BlockchainTransaction, receivers: readonly (string | null | undefined)[]) =>
  receiversOf(payment).some((to) => receivers.some((receiver) => Tools.isSameAddress(to, receiver)))

const isAnyRefused = () => StoreMgr.RefusedPaymentMgr.list().length > 0 // each of many tokens would be asked
const refusedBy = (payer: BlockChainCoin): BlockchainTransaction[] =>
  isAnyRefused() ? coinsAt(payer).flatMap(({ refusedPayments }) => refusedPayments) : []
const isOwn = ({ isLocalSendTx, isExpired }: BlockchainTransaction) => isLocalSendTx && !isExpired
export const sentBy = (payer: BlockChainCoin) =>
  coinsAt(payer).flatMap(({ recentTransactions }) => recentTransactions.filter(isOwn))

/** Tells which other payments claim the same: one of them all can arrive. */
export const isRivalOf =
  (payment: BlockchainTransaction) =>
  (other: BlockchainTransaction): boolean =>
    other.Hash !== payment.Hash && other.excludes(payment)

/** Whose place the next payment can take: no other one that waits has done so, and the user doesn't count on them. */
function refusedAt(coin: BlockChainCoin): BlockchainTransaction[] {
  const refused = refusedBy(coin)
  const sent = refused.length > 0 ? sentBy(coin) : []
  const isOpenTo = (payment: BlockchainTransaction) =>
    !StoreMgr.RefusedPaymentMgr.get(payment.Hash)?.hasLeft && !sent.some((other) => other.excludes(payment))
  return refused.filter(isOpenTo)
}
/** Also before the history has been read. */
export async function findRefusedAt(coin: BlockChainCoin): Promise<BlockchainTransaction[]> {
  if (isAnyRefused()) await readPaymentsAt(coin)
  return refusedAt(coin)
}

/** The history lists them by now. But who was told that nothing was sent may pay anew without having seen it there. */
export const arrived = new Set<BlockchainTransaction>()

interface Output {
  /** As the payments that spend it claim it. */
  readonly claim: string
  readonly amount: bigint
}

/** Tells which of the payments claim an output. Each may have hundreds of claims, and makes its list of them anew. */
function claimants(payments: readonly BlockchainTransaction[]) {
  const all = new Map<string, BlockchainTransaction[]>()
  for (const payment of payments)
    for (const claim of new Set(payment.claims)) all.set(claim, [...(all.get(claim) ?? []), payment])
  return ({ claim }: Output) => all.get(claim) ?? []
}

/** A server may refuse whatever it gets, but not for longer than this, in milliseconds. */
const LONGEST_FAULT = 600_000
/** After that an output rests so many times as long as it was refused. Then it has its turn again: it may have been the server. */
const REST = 10

/**
 * Some outputs the network never takes, such as one that a server has made up. So others go before one with which payments were
 * refused, and again some time later, and before one whose value nothing confirms: else nothing could be paid any more. The
 * more refusals, the later; 0 without doubt.
 */
function doubtsAt(coin: BlockChainCoin): (output: Output) => number {
  const unproven = new Set(coinsAt(coin).flatMap(({ unprovenOutputs = [] }) => [...unprovenOutputs]))
  const refusedWith = claimants(refusedBy(coin).filter(({ isDropped }) => !isDropped)) // that was taken at first
  return (output) => {
    const times = refusedWith(output).map(({ Time }) => Time)
    const since = Math.min(...times)
    const lasted = Math.max(...times) - since
    const isRefused = lasted > LONGEST_FAULT && Date.now() - since < (1 + REST) * lasted
    return isRefused || unproven.has(output.claim) ? times.length + 1 : 0
  }
}

/**
 * How the next payment to the receiver spends the outputs: those with doubts last, and in any case one of `disputed`. Each of
 * these takes the place of the same refused payments: of most of them, above all of those to the same receiver.
 */
export function heedRefusals<T extends Output>(
  coin: BlockChainCoin,
  outputs: readonly T[],
  receiver: string | null | undefined,
): { readonly doubt: (output: Output) => number; readonly disputed: readonly T[] } {
  const doubt = doubtsAt(coin)
  const refused = refusedAt(coin)
  if (refused.length === 0) return { doubt, disputed: [] }
  const rivals = claimants(refused)
  const repeated = refused.filter((payment) => pays(payment, [receiver]))
  const weigh = (output: T) => {
    const isRepeat = rivals(output).some((payment) => repeated.includes(payment))
    return rivals(output).length + (isRepeat ? refused.length : 0)
  }
  const sound = outputs.filter((output) => !doubt(output) && rivals(output).length > 0)
  const [most] = sound.toSorted((a, b) => weigh(b) - weigh(a))
  const replaced = most ? rivals(most) : []
  const replacesAll = (output: T) => replaced.every((payment) => rivals(output).includes(payment))
  return { doubt, disputed: sound.filter(replacesAll) }
}

/**
 * For chains whose own software chooses among what it is offered: outputs that can't pay the amount without a disputed one,
 * but can with it. All of them, and no claims, where there is no such choice.
 */
export function offerOutputs<T extends Output>(
  coin: BlockChainCoin,
  all: readonly T[],
  { receiver, amount, fee }: { readonly receiver: string; readonly amount: bigint; readonly fee: bigint },
): { readonly offered: T[]; readonly claimsOffered: readonly string[] } {
  const { doubt, disputed } = heedRefusals(coin, all, receiver)
  const isEnough = (outputs: readonly T[]) =>
    outputs.reduce((sum, output) => (output.amount > fee ? sum + output.amount - fee : sum), 0n) >= amount
  const outputs: T[] = []
  for (const output of all.toSorted((a, b) => doubt(a) - doubt(b)))
    if (!doubt(output) || !isEnough(outputs)) outputs.push(output)
  const offered = [...disputed]
  let others = 0n
  for (const output of outputs)
    if (!disputed.includes(output) && others + output.amount < amount) {
      others += output.amount
      offered.push(output)
    }
  return disputed.length > 0 && isEnough(offered)
    ? { offered, claimsOffered: disputed.map(({ claim }) => claim) }
    : { offered: outputs, claimsOffered: [] }
}
