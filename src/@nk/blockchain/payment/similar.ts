import { BigNumber } from '@core/bigNumber'
import { BlockchainDef } from '@core/globals'
import { HOUR } from '@core/spans'
import { Tools } from '@core/tools'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import type { GasPrices } from '../network/ChainDataSource'
import { sharesOf } from './receivers'

// What a payment has in common with others: receiver, amount, address, fee

/** A transaction, or what somebody else asks to have signed. */
export type Payment = Pick<BlockchainTransaction, 'ToAddress' | 'AmountString'> &
  Partial<BlockchainTransaction> & {
    readonly ContractData?: string | null
    /** In wei. */
    readonly GasPrice?: string
    /** For each byte, in the smallest unit. */
    readonly FeeRate?: string
  }

export type Call = BlockchainTransaction & { readonly ContractData?: string | null }
/** Its history shows what it did only as a call: neither an admin's action nor the order of a shared account. */
export const isCall = ({ ContractData, Amount }: Call): boolean => !!ContractData && Amount === '0'

/** Tells which other payments claim the same: one of them all can arrive. */
export const isRivalOf =
  (payment: BlockchainTransaction) =>
  (other: BlockchainTransaction): boolean =>
    other.Hash !== payment.Hash && other.excludes(payment)

/** A bill in dollars names another amount each minute. */
const isAboutAsMuch = (one: string, other: string) => BigNumber(one).minus(other).abs().times(10).lte(other)

/** What each receiver gets. Some chains pay several at once. */
function sharesIn(payment: Payment): { to: string | null; units: string }[] {
  const shares = payment.spendsOutputs ? sharesOf(payment) : []
  if (shares.length === 0) return [{ to: payment.ToAddress, units: payment.AmountString().minimumUnit }]
  return shares.map(({ OwnerAddress: to, Satoshis: units = '0' }) => ({ to, units }))
}

/** In a token's payment the call is the transfer itself. */
const callOf = ({ Coin, ContractData }: Payment) =>
  Coin?.isGasToken ? Tools.removeHexHeader(ContractData ?? '').toLowerCase() : ''

export const isSameCoin = ({ Coin }: Pick<Payment, 'Coin'>, { Coin: other }: Pick<Payment, 'Coin'>) =>
  !!Coin && !!other && Coin.BelongToChain === other.BelongToChain && Coin.hasSameIds(other)

/** About as much of the same coin to the same receiver, with the same call. */
export function isSameBill(one: Payment, other: Payment): boolean {
  if (!isSameCoin(one, other) || callOf(one) !== callOf(other)) return false
  const shares = sharesIn(other).filter(({ units }) => units !== '0')
  return sharesIn(one).some(({ to, units }) =>
    shares.some((share) => Tools.isSameAddress(share.to, to) && isAboutAsMuch(units, share.units)),
  )
}

const mayArrive = ({ isOpen }: Payment) => isOpen
const hasFailed = ({ ReceiptStatus }: Payment) => ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.FAIL

const isItself = (one: Payment, next: Payment) =>
  one === next || (!!one.signedHash && one.signedHash === next.signedHash)

/**
 * The same bill, paid from whichever wallet of this phone: it may still arrive, or was made since an hour before `next`. Not one
 * that has failed, nor one whose place `next` takes.
 */
export function samePayment(next: Payment, sent: readonly BlockchainTransaction[]): BlockchainTransaction | null {
  const since = (next.Time || Date.now()) - HOUR
  const isSame = (one: BlockchainTransaction) =>
    !isItself(one, next) &&
    !hasFailed(one) &&
    (mayArrive(one) || Number(one.Time) > since) &&
    one.TxDirection() !== 'RECEIPT' &&
    isSameBill(one, next) &&
    !next.excludes?.(one)
  const same = sent.filter(isSame)
  return same.find(mayArrive) ?? same[0] ?? null
}

/** All addresses of a chain begin with the same. Two more characters tell some apart, but not bc1q from bc1p. */
const beginningOf = (address: string) =>
  address.replace(/^bc1./, 'bc1').slice(0, /^(?:0x(?:ych)?|bc1|.?)/.exec(address)![0].length + 2)
/** What is burnt goes to the zero address: nobody was paid there. */
const isZero = (address: string) => /^0x0+$/.test(address)
/** Thieves match the end, and some of the beginning or more of the end. People like endings such as 8888. */
export function isAlike(address: string, other: string): boolean {
  const [one, two] = [address.toLowerCase(), other.toLowerCase()] // checksums differ in capitals only
  if (one.slice(-4) !== two.slice(-4) || isZero(one) || isZero(two)) return false
  return (one.length === two.length && one.slice(-6) === two.slice(-6)) || beginningOf(one) === beginningOf(two)
}
/** Null, too, where the address itself was paid, or is the user's own: `paid` has these as well. */
export function lookalikeOf(address: string, paid: readonly string[]): string | null {
  if (paid.some((one) => Tools.isSameAddress(one, address))) return null
  return paid.find((one) => isAlike(one, address)) ?? null
}

/** So many times the fast price serve no payment, unless it is next to nothing. */
const FAR_ABOVE = 5
/** In gwei, or satoshis for each byte. */
const CHEAP = 50
/** An estimate of gas is so many times what the payment takes. */
const GAS_MARGIN = 2

export const isFarAbove = (price: BigNumber.Value, prices: Pick<GasPrices, 'fast'> | null): boolean =>
  !!prices && BigNumber(price).gt(Math.max(prices.fast * FAR_ABOVE, CHEAP))
/** At such a price a payment may never get its block, and on EVM chains all later ones wait behind it. */
export const isFarBelow = (price: BigNumber.Value, prices: Pick<GasPrices, 'safeLow'> | null): boolean =>
  BigNumber(price).lt((prices?.safeLow ?? 0) / 2)

/** In the unit of the chain's recommended prices; 0 where the payment itself doesn't say. */
const priceOf = ({ GasPrice, FeeRate }: Payment): number =>
  GasPrice ? BigNumber(GasPrice).shiftedBy(-9).toNumber() : Number(FeeRate ?? 0)

function costsMoreThanItPays(payment: Payment, carrier: Payment): boolean {
  const { Coin } = payment
  const amount = payment.AmountString().defaultUnit
  const cost = BigNumber(carrier.MaxFeeString?.defaultUnit ?? 0).div(carrier.GasPrice ? GAS_MARGIN : 1)
  if (!Coin || !(Number(amount) > 0)) return false // a call moves nothing
  if (Coin.isGasToken || Coin.isMultiKeyGasToken) return cost.gt(amount)
  const [worth, gasWorth] = [Coin, Coin.GasToken].map((coin) => coin?.MarketPrice?.USD)
  return !!worth && !!gasWorth && cost.times(gasWorth).gt(BigNumber(amount).times(worth))
}

/**
 * @param most what no day has seen: a server that is ill may call any price usual
 * @param carrier has the fee: a contract account's payment goes out in another wallet's call
 */
export function feeProblem(
  payment: Payment,
  prices: GasPrices | null,
  most = Infinity,
  carrier = payment,
): 'abovePayment' | 'farAbove' | 'farBelow' | null {
  const price = priceOf(carrier)
  if (price > most || isFarAbove(price, prices)) return 'farAbove'
  if (costsMoreThanItPays(payment, carrier)) return 'abovePayment'
  return price > 0 && isFarBelow(price, prices) ? 'farBelow' : null
}
