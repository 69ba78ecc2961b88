import { BigNumber } from '@core/bigNumber'
import { Tools } from '@core/tools'
import { pageOf } from '@nk/blockchain/network/DataServerClient'
import { type Pair, pairOfType } from './pairTable'
import { type Family, type Members, services } from './services'

// What the exchange service says, in the names of the models. A value of the wrong form counts as absent

export type Row = Readonly<Record<string, unknown>>
export const rowsOf = (list: unknown): Row[] => (Array.isArray(list) ? pageOf(list).map((row): Row => Object(row)) : [])

const textOf = (form: RegExp) => (value: unknown) => {
  const written = typeof value === 'number' && value !== 0 ? BigNumber(String(value)).toFixed() : value
  return typeof written === 'string' && form.test(written) ? written : undefined
}
/** An address, a hash or an id. */
export const word = textOf(/^[\w:-]{1,200}$/)
export const words = (list: unknown): string[] =>
  Array.isArray(list) ? pageOf(list).flatMap((one) => word(one) ?? []) : []
const written = (value: unknown) => (value ? JSON.stringify(value).replace(/[\s"[\]+]/g, '') : '')
/** Rubbish stays apart from what is missing: the check of an order's terms passes over the one and refuses the other. */
const party = (value: unknown) => word(value) ?? (written(value) ? 'unreadable' : undefined)
const units = textOf(/^\d{1,78}$/)
/** Other software reads " 1", "+1", ["1"] and "0x1" as well. What only that can read would count as left out. */
function amount(value: unknown): string | undefined {
  if (typeof value === 'number') return units(value)
  const text = written(value)
  return units(/^0x[\da-f]{1,64}$/i.test(text) ? BigNumber(text).toFixed() : text)
}
export const decimal = textOf(/^-?\d{1,40}(\.\d{1,40})?$/)
const hex = textOf(/^(0x)?[\da-f]{1,64}$/i)

function whole(value: unknown): number | undefined {
  const number = typeof value === 'string' && value !== '' ? Number(value) : value
  return typeof number === 'number' && Number.isSafeInteger(number) ? number : undefined
}
const LAST_DATE = 8.64e15
function time(value: unknown, unit = 1): number | undefined {
  const milliseconds = (whole(value) ?? 0) * unit
  return milliseconds > 0 && milliseconds <= LAST_DATE ? milliseconds : undefined
}
const count = (value: unknown) => whole(value) || undefined

const readers = {
  Time: time,
  UpdateTime: time,
  Status: whole,
  WalletUniqueTag: word,
  PaymentTokenAmount: amount,
  ProvideTokenAmount: amount,
  PaymentTokenPrice: decimal,
  ProvideTokenPrice: decimal,
  Payment2ProvideRate: decimal,
  Payment2ProvideFeeRate: decimal,
  PaymentAddress: party,
  PaymentTxHash: word,
  PaymentTxConfirmBlock: count,
  ProvideToAddress: party,
  ProvideTxHash: word,
  ProvideTxConfirmBlock: count,
  ClaimOrderIndex: whole,
  ClaimTxInnerIndex: whole,
  ReclaimID: word,
}
type Read = { [Field in keyof typeof readers]?: ReturnType<(typeof readers)[Field]> | null }
const isRead = (field: string): field is keyof typeof readers => field in readers

/** The fields of an order, as far as the store, the service or an exchanger knows them. */
export type OrderRecord = Read & {
  /** Both are the tag of the pair. */
  OrderType?: string
  ExchangeTag?: string
  Hash?: string | null
  LockAddress?: string | null
  /** In milliseconds. */
  ReclaimDeadline?: number | null
  ClaimSignRSV?: string | null
}

const inEveryReply: Members = {
  time: 'Time',
  update_time: 'UpdateTime',
  status: 'Status',
  confirm_block_numbers: 'PaymentTxConfirmBlock',
}

function permitSignature({ r, s, v }: Row): string | undefined {
  const parts = [r, s, v].map(hex)
  return parts.every((part) => part !== undefined) ? `0x${parts.map(Tools.removeHexHeader).join('')}` : undefined
}

export function decodeServerOrderInfo(family: Family, given: unknown): OrderRecord | null {
  const row: Row = Object(given)
  if (Object.keys(row).length === 0) return null
  const { reply, message } = services[family]
  const isUntyped = (row.orderType ?? '') === ''
  const tag = pairOfType(family, row.orderType)?.tag ?? (isUntyped ? undefined : 'UnknownType')
  const read: Read = {}
  for (const [member, field] of [reply, inEveryReply, message].flatMap((members) => Object.entries(members))) {
    if (!isRead(field) || field in read) continue
    const value = readers[field](row[member.replace(/[?!]$/, '')])
    if (value !== undefined) Object.assign(read, { [field]: value })
  }
  const [ReclaimDeadline, ClaimSignRSV] = [time(row.deadline, 1000), permitSignature(row)]
  return {
    ...(tag && { OrderType: tag, ExchangeTag: tag }),
    ...read,
    ...(read.PaymentTxHash && { Hash: read.PaymentTxHash }),
    ...(ReclaimDeadline && { ReclaimDeadline }),
    ...(ClaimSignRSV && { ClaimSignRSV }),
  }
}

/** An order that the service has signed a mint permit for. */
export interface UnclaimedRecord {
  readonly ExchangeTag?: string | null
  readonly ExchangeOrderID?: string | null
  readonly ReclaimID?: string | null
  readonly ClaimToAddress?: string | null
  readonly ClaimAmount?: string | null
  /** In seconds, as the contract takes it. */
  readonly Deadline?: number | null
  readonly ClaimSignRSV?: string | null
}

export const decodeUnclaimedOrderInfo = (row: Row): UnclaimedRecord => ({
  ExchangeTag: pairOfType('claim', row.orderType)?.tag ?? 'UnknownType',
  ExchangeOrderID: word(row.txHash),
  ReclaimID: word(row.nonce),
  ClaimToAddress: word(row.receiveAddress),
  ClaimAmount: amount(row.toValue),
  Deadline: count(row.deadline),
  ClaimSignRSV: permitSignature(row),
})

export interface Rate {
  readonly Enable: boolean
  readonly ExchangeRate?: string
  readonly ExchangeFee?: string
  readonly PaymentTokenPrice?: string
  readonly ProvideTokenPrice?: string
}

/** As with addresses: the check of a rate passes over what is missing and refuses rubbish. */
const term = (value: unknown) => (value ? (decimal(value) ?? 'NaN') : undefined)

/** The YCoin service has no switch, and may leave its prices out. */
function ycoinTerms(row: Row) {
  const rate = BigNumber(term(row.from_to_rate) ?? 0)
  const PaymentTokenPrice = term(row.usdtPrice) ?? '1'
  const implied = rate.isZero() ? undefined : BigNumber(PaymentTokenPrice).div(rate).toFixed()
  return { Enable: true, PaymentTokenPrice, ProvideTokenPrice: term(row.ycoinPrice) ?? implied }
}

/** By tag. The service lists the pairs of other families too. */
export function decodeServerExchangeRateInfo(family: Family, list: unknown): Record<string, Rate> {
  const rates = rowsOf(list).flatMap((row): [string, Rate][] => {
    const pair = pairOfType(family, row.order_type)
    const terms =
      family === 'ycoin'
        ? ycoinTerms(row)
        : {
            Enable: row.status === 0,
            PaymentTokenPrice: term(row.from_price),
            ProvideTokenPrice: term(row.to_price),
          }
    return pair ? [[pair.tag, { ExchangeRate: term(row.from_to_rate), ExchangeFee: term(row.fee_rate), ...terms }]] : []
  })
  return Object.fromEntries(rates)
}

/** YChain's addresses come as people read them: "0xych" and the digits. */
const fromYChain = (address: string) => `0x${address.toLowerCase().replace(/^(0x)?(ych)?/, '')}`

export function payoutAddresses(type: 'oku' | 'ych', accounts: readonly Row[]): string[] {
  const addresses = accounts.flatMap((account) => word(account[`${type}_address`]) ?? [])
  return type === 'ych' ? addresses.map(fromYChain) : addresses
}

/** The one to pay to now, then the earlier ones. Null without a current one. */
export function lockAddresses({ lockMember = '' }: Pair, accounts: readonly Row[]): string[] | null {
  const current = word(accounts.find(({ status }) => status === 0)?.[lockMember])
  const earlier = accounts.filter(({ status }) => status !== 0).flatMap((account) => word(account[lockMember]) ?? [])
  return current ? [current, ...earlier] : null
}
