import { BigNumber } from '@core/bigNumber'
import { BlockchainDef, RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { type BlockchainTransaction, severalServers } from '../coin/BlockchainTransaction'
import { arrived, type Call, coinsAt, isCall, isRivalOf, pays, readPaymentsAt, receiversOf, sentBy } from './refused'
import { payingCoin } from './sendPayment'
import { isAboutAsMuch, LONGEST_WAIT } from './waitingTwin'

/** The function and its first argument. Others may differ each time, such as a limit or the partners' signatures. */
const SAME_PART = 8 + 64
const partOf = ({ ContractData }: Call) =>
  Tools.removeHexHeader(ContractData ?? '')
    .slice(0, SAME_PART)
    .toLowerCase()
const isSameCall = (one: Call, other: Call) =>
  Tools.isSameAddress(one.ToAddress, other.ToAddress) && partOf(one) === partOf(other)

/** The `Amount` of a token on the Bitcoin chain is the coin that carries it. */
const unitsOf = (payment: BlockchainTransaction): BigNumber => BigNumber(payment.AmountString().minimumUnit)
const countOf = (payment: BlockchainTransaction): BigNumber => BigNumber(payment.AmountString().defaultUnit)
/** In dollars. 0 where no price is known. */
const worthOf = (payment: BlockchainTransaction): BigNumber =>
  countOf(payment).times(payingCoin(payment)?.MarketPrice?.USD ?? 0)

/** "USDT" for "USDT (TRC20)". */
const nameOf = ({ TokenSymbol }: BlockchainTransaction): string => TokenSymbol.replace(/ *\(.*/, '')

/** In whatever coin: a bill may name another one each time. */
function isWorthAsMuch(one: BlockchainTransaction, other: BlockchainTransaction): boolean {
  const isSameCoin = one.TokenSymbol === other.TokenSymbol
  const isNamesake = nameOf(one) === nameOf(other) // the same dollars on another chain, whatever price a server tells
  const measure = isSameCoin ? unitsOf : isNamesake ? countOf : worthOf
  const amount = measure(other)
  return amount.gt(0) && isAboutAsMuch(measure(one), amount)
}
/** To the same receiver, or about as much: a bill may name a new address each time. */
const isSameBill = (one: BlockchainTransaction, other: BlockchainTransaction) =>
  pays(one, receiversOf(other)) || isWorthAsMuch(one, other)

/** In milliseconds: for a day somebody may go on to pay the bill from another wallet, and partners take up to one to sign. */
const TWO_DAYS = 2 * 86_400_000

/** Those of the wallets that had a payment refused, but on the payer's chain only on its network. */
function coinsBeside({ BelongToChain: chain, BelongToWallet: own }: BlockChainCoin): BlockChainCoin[] {
  const line = own?.networks.getNetworkOfChain(chain)
  const ids = [...StoreMgr.RefusedPaymentMgr.list(), ...arrived].map(({ WalletID }) => WalletID)
  return Array.from(new Set(ids), (id) => RedEvave.WalletMgr.walletWithID(id)).flatMap((wallet) => {
    const isHere = wallet?.networks.getNetworkOfChain(chain)?.servesSameChain(line)
    return wallet?.HoldingChainCoin.filter(({ BelongToChain }) => isHere || BelongToChain !== chain) ?? []
  })
}

/** By one that was sent from this phone, and is settled. */
function isReplaced(payment: BlockchainTransaction): boolean {
  const isRival = isRivalOf(payment)
  return sentBy(payment.Coin!).some((other) => !other.isOpen && isRival(other))
}

export const hasRefused = (): boolean => StoreMgr.RefusedPaymentMgr.list().length + arrived.size > 0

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
  if (!payer) return null
  await readPaymentsAt(payer)
  const own = new Set(coinsAt(payer))
  const coins = [...new Set([...own, ...coinsBeside(payer)])]
  const isOwn = ({ Coin }: BlockchainTransaction) => own.has(Coin!)
  const isBeside = (payment: BlockchainTransaction) =>
    !next.excludes(payment) &&
    next.signedHash !== payment.Hash &&
    // Dropped is only what has waited for a day, and some nodes keep it for long
    (isOwn(payment) || Date.now() - payment.Time < (payment.isDropped ? LONGEST_WAIT : TWO_DAYS))
  for (const payment of arrived) {
    // What an account of several keys pays is compared with its whole history
    if (payment.Coin?.sendTxSucces && isOwn(payment)) continue
    if (!coins.includes(payment.Coin!) || !isBeside(payment) || !isSameBill(payment, next)) continue
    arrived.delete(payment)
    if (payment.ReceiptStatus !== BlockchainDef.TX_RECEIPT_STATUS.FAIL) return { payment, hasArrived: true }
  }
  let doubtful: Surprise | null = null // what has arrived is told first
  for (const payment of coins.flatMap(({ refusedPayments }) => refusedPayments)) {
    if (!isBeside(payment) || heard.has(payment.Hash)) continue
    const isRepeated = isSameBill(payment, next)
    if (!isRepeated && !isOwn(payment)) continue
    // A server that lies could say so of one whose place the refused payment has taken
    const isGone = isReplaced(payment)
    if (isGone && !isRepeated) continue
    if (isCall(payment) && !isSameCall(payment, next)) continue // the user would take it for this one
    const { isDropped } = payment
    const standing = await payment.standing()
    if (standing === 'mined' || standing === 'waiting') {
      payment.Coin?.restoreRefused(payment)
      if (payment.ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.FAIL) continue // it has paid nobody
      return { payment, hasArrived: true }
    }
    if (standing === 'impossible' && isDropped) payment.Coin?.restoreRefused(payment)
    else if (standing === 'impossible') {
      payment.Coin?.forgetRefused(payment)
      payment.removeFromDataBase()
    } else if (isGone) {
      // Asked about this one, a server that lies may tell of another, and speak for all
      if (standing === 'unclear' && (await (await severalServers()).isListedByAny(payment)))
        doubtful ??= { payment, hasArrived: false }
    } else if (isRepeated && !(standing === 'lost' && isOwn(payment) && mayReplace(next)))
      doubtful ??= { payment, hasArrived: false }
  }
  return doubtful
}
/**
 * Where only the signature settles the nonce, that will be the one which the lost payment had. One that is settled is another:
 * a server that lies may have counted the lost payment, and still pass it on.
 */
const mayReplace = ({ claims, InputCrystals }: BlockchainTransaction) => claims.length === 0 && !InputCrystals
