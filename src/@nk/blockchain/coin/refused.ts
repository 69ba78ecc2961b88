import { BlockchainDef, RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { WalletAccount } from '../wallet/WalletAccount'
import type { BlockChainCoin } from './BlockChainCoin'
import type { BlockchainTransaction, Standing } from './BlockchainTransaction'
import { payingCoin } from './sendPayment'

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

/** In a block is another payment of the address that claims the same. */
const isReplaced = (payment: BlockchainTransaction, sent: readonly BlockchainTransaction[]) =>
  sent.some((other) => !other.isOpen && other.Hash !== payment.Hash && other.excludes(payment))

type Call = BlockchainTransaction & { readonly ContractData?: string | null }
/** Its history shows what it did only as a call: neither an admin's action nor the order of a shared account. */
export const isCall = ({ ContractData, Amount }: Call): boolean => !!ContractData && Amount === '0'
/** The function and its first argument. Others may differ each time, such as a limit or the partners' signatures. */
const SAME_PART = 8 + 64
const partOf = ({ ContractData }: Call) =>
  Tools.removeHexHeader(ContractData ?? '')
    .slice(0, SAME_PART)
    .toLowerCase()
const isSameCall = (one: Call, other: Call) =>
  Tools.isSameAddress(one.ToAddress, other.ToAddress) && partOf(one) === partOf(other)

/** OKU and others pay several at once. */
const receiversOf = ({ ToAddress, FromAddress, OutputCrystals = [] }: BlockchainTransaction) => {
  const isChange = (address: string | null) => Tools.isSameAddress(address, FromAddress)
  return [ToAddress, ...OutputCrystals.flatMap(({ OwnerAddress }) => (isChange(OwnerAddress) ? [] : OwnerAddress))]
}
const pays = (payment: BlockchainTransaction, receivers: readonly (string | null | undefined)[]) =>
  receiversOf(payment).some((to) => receivers.some((receiver) => Tools.isSameAddress(to, receiver)))

interface Refused {
  readonly coin: BlockChainCoin
  readonly payment: BlockchainTransaction
}
const isOwn = ({ isLocalSendTx, isExpired }: BlockchainTransaction) => isLocalSendTx && !isExpired
const isAnyRefused = () => StoreMgr.RefusedPaymentMgr.list().length > 0
function refusalsOf(payer: BlockChainCoin) {
  if (!isAnyRefused()) return { refused: [], sent: [] } // each of many tokens would be asked
  const coins = coinsAt(payer)
  const refused = coins.flatMap((coin) => coin.refusedPayments.map((payment): Refused => ({ coin, payment })))
  const sent = refused.length > 0 ? coins.flatMap(({ recentTransactions }) => recentTransactions.filter(isOwn)) : []
  return { refused: refused.filter(({ payment }) => !isReplaced(payment, sent)), sent }
}

/** Whose place the next payment can take: no other one that waits has done so, and the user doesn't count on them. */
export function refusedAt(coin: BlockChainCoin): BlockchainTransaction[] {
  const { refused, sent } = refusalsOf(coin)
  const isOpenTo = (payment: BlockchainTransaction) =>
    !StoreMgr.RefusedPaymentMgr.get(payment.Hash)?.hasLeft && !sent.some((other) => other.excludes(payment))
  return refused.map(({ payment }) => payment).filter(isOpenTo)
}
/** Also before the history has been read. */
export async function findRefusedAt(coin: BlockChainCoin): Promise<BlockchainTransaction[]> {
  if (isAnyRefused()) await readPaymentsAt(coin)
  return refusedAt(coin)
}
export const hasRefused = (coin: BlockChainCoin): boolean => refusalsOf(coin).refused.length > 0

export interface Surprise {
  readonly payment: BlockchainTransaction
  /** Else nobody knows, or it still may. */
  readonly hasArrived: boolean
}

/**
 * A refused payment that has arrived all the same, or may do so beside the next one. What has arrived is in its history now.
 * @param heard hashes of those that the user has heard of, and wants the next one beside them
 */
export async function surpriseBefore(
  next: BlockchainTransaction,
  heard: ReadonlySet<string> = new Set(),
): Promise<Surprise | null> {
  const payer = payingCoin(next)
  let doubtful: Surprise | null = null // what has arrived is told first
  for (const { coin, payment } of payer ? refusalsOf(payer).refused : []) {
    if (next.excludes(payment) || next.signedHash === payment.Hash || heard.has(payment.Hash)) continue
    if (isCall(payment) && !isSameCall(payment, next)) continue // the user would take it for this one
    const { isDropped } = payment
    const standing = await payment.standing()
    if (standing === 'mined' || standing === 'waiting') {
      coin.restoreRefused(payment)
      if (payment.ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.FAIL) continue // it has paid nobody
      return { payment, hasArrived: true }
    }
    if (standing === 'impossible' && isDropped) coin.restoreRefused(payment)
    else if (standing === 'impossible') {
      coin.forgetRefused(payment)
      payment.removeFromDataBase()
    } else if (!mayReplace(next, standing) && pays(payment, receiversOf(next)))
      doubtful ??= { payment, hasArrived: false }
  }
  return doubtful
}
/** A nonce is settled by the signature at the latest, and then it is the one that the lost payment had. */
const mayReplace = ({ InputCrystals }: BlockchainTransaction, standing: Standing) =>
  standing === 'lost' && !InputCrystals

interface Output {
  /** As the payments that spend it claim it. */
  readonly claim: string
  readonly amount: bigint
}
/** What they can pay, after the fee that each of them adds. */
const worthOf = (outputs: readonly Output[], fee: bigint) =>
  outputs.reduce((sum, { amount }) => (amount > fee ? sum + amount - fee : sum), 0n)

/** A server may refuse whatever it gets, but not for longer than this, in milliseconds. */
const LONGEST_FAULT = 600_000
/** After that an output rests so many times as long as it was refused. Then it has its turn again: it may have been the server. */
const REST = 10

/**
 * Some outputs the network never takes, such as one that a server has made up. So others go before one with which payments were
 * refused, and again some time later, and before one whose value nothing confirms: else nothing could be paid any more. The
 * more refusals, the later; 0 without doubt.
 */
export function doubtsAt(coin: BlockChainCoin): (output: Pick<Output, 'claim'>) => number {
  const coins = coinsAt(coin)
  const refusedAgain = (isAnyRefused() ? coins : []).flatMap(({ refusedPayments }) =>
    refusedPayments.flatMap(({ Hash, Time, claims }) => {
      const record = StoreMgr.RefusedPaymentMgr.get(Hash)
      const wasTaken = !record || record.isShown || record.hasLeft
      return wasTaken ? [] : { claims, first: record.Time, last: Time }
    }),
  )
  return ({ claim }) => {
    const own = refusedAgain.filter(({ claims }) => claims.includes(claim))
    const since = Math.min(...own.map(({ first }) => first))
    const lasted = Math.max(...own.map(({ last }) => last)) - since
    const isRefused = lasted > LONGEST_FAULT && Date.now() - since < (1 + REST) * lasted
    const isUnproven = coins.some(({ unprovenOutputs }) => unprovenOutputs?.has(claim))
    return isUnproven || isRefused ? own.length + 1 : 0
  }
}

/**
 * Those of the outputs that refused payments would have spent. Spending any one of them replaces the same payments: if there
 * is one to this receiver, that one.
 */
export function disputedOutputs<T extends Output>(
  coin: BlockChainCoin,
  outputs: readonly T[],
  receiver: string | null | undefined,
): T[] {
  const refused = refusedAt(coin)
  if (refused.length === 0) return []
  const doubt = doubtsAt(coin)
  const sound = outputs.filter((output) => !doubt(output))
  const rivals = ({ claim }: T) => refused.filter(({ claims }) => claims.includes(claim))
  const isRepeat = (output: T) => rivals(output).some((payment) => pays(payment, [receiver]))
  const weight = (output: T) => rivals(output).length + (isRepeat(output) ? refused.length : 0)
  const names = (output: T) =>
    rivals(output)
      .map(({ Hash }) => Hash)
      .join()
  const [most] = sound.toSorted((a, b) => weight(b) - weight(a))
  const replaced = most ? names(most) : ''
  return replaced ? sound.filter((output) => names(output) === replaced) : []
}

/**
 * For chains whose own software chooses among what it is offered: outputs that can't pay the amount without a disputed one,
 * but can with it. All of them, and no claims, where there is no such choice.
 */
export function offerDisputed<T extends Output>(
  coin: BlockChainCoin,
  all: readonly T[],
  { receiver, amount, fee }: { readonly receiver: string; readonly amount: bigint; readonly fee: bigint },
): { readonly offered: T[]; readonly claimsOffered: readonly string[] } {
  const doubt = doubtsAt(coin)
  const outputs = all.filter((output) => !doubt(output))
  for (const output of all.filter(doubt).toSorted((a, b) => doubt(a) - doubt(b)))
    if (worthOf(outputs, fee) < amount) outputs.push(output)
  const disputed = disputedOutputs(coin, outputs, receiver)
  const offered = [...disputed]
  let others = 0n
  for (const output of outputs)
    if (!disputed.includes(output) && others + output.amount < amount) {
      others += output.amount
      offered.push(output)
    }
  const isEnough = disputed.length > 0 && worthOf(offered, fee) >= amount
  return isEnough
    ? { offered, claimsOffered: disputed.map(({ claim }) => claim) }
    : { offered: [...outputs], claimsOffered: [] }
}
