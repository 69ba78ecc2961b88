import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import { isNamed } from '@nk/blockchain/coin/blockchainCoinTools'
import type { UtxoChain } from '@nk/blockchain/chain/utxo/UtxoChain'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { formatFee, formatRest } from './figures'

/** Digits, and perhaps a point with more digits. */
export const isDecimalText = (text: string): boolean => /^\d*(\.\d*)?$/.test(text)

/** Where other keyboards' digits begin, from Arabic to full-width ones. */
const ZEROS = [
  0x660, 0x6f0, 0x966, 0x9e6, 0xa66, 0xae6, 0xb66, 0xbe6, 0xc66, 0xce6, 0xd66, 0xe50, 0xed0, 0x1040, 0x17e0, 0xff10,
]
function plainDigit(digit: string): string {
  const code = digit.charCodeAt(0)
  const zero = ZEROS.find((first) => code >= first && code < first + 10)
  return zero === undefined ? digit : String(code - zero)
}
/** Trimmed, with the digits of other scripts as plain ones, and without the marks that a text from right to left brings. */
export const plainDigits = (text: string): string =>
  text
    .replace(/\p{Cf}/gu, '')
    .trim()
    .replace(/\p{Nd}/gu, plainDigit)

/** "1,000" is a thousand in one country and one in the next. A typed comma has become a point before its digits come. */
const mayBeGrouped = (text: string) =>
  /^[\d.,\s']+$/.test(text) && /^[1-9]\d{0,2},\d{3}$|[.,]\d+[.,]|\d[\s']\d/.test(text)

/** Why a field's text counts for nothing: it holds a number that can be read in two ways. */
export const whyUnclear = (text: string): string | null => (isDecimalText(text) ? null : _t('common.ambiguousNumber'))

const plainNumber = (text: string): string =>
  plainDigits(text)
    .replace(/[，、\u060c]/g, ',')
    .replace(/[。．｡\u066b]/g, '.')

/** How a field writes a number that is typed, on whatever keyboard. */
export const numberIn = (typed: string): string => plainNumber(typed).replace(',', '.').replace(/^\.$/, '0.')

/** 05 as 5. */
export const withoutZeros = (number: string): string => number.replace(/^0+(?=[^.])/, '')

/** As "2.", once somebody has typed "2,": what follows may be thousands. */
let afterComma = ''
/** Some number pads have no other point than the comma. */
const isCommaPoint = () => (1.5).toLocaleString().includes(',')

/**
 * What a number field holds after typing or pasting: the old text when the new one is no number of that many decimals. One that
 * can be read in two ways keeps its comma, and counts for nothing until it is corrected: `whyUnclear`.
 */
export function amountText(old: string, typed: string, decimals: number): string {
  const plain = plainNumber(typed)
  if (mayBeGrouped(plain)) return plain
  const number = numberIn(typed)
  // While the first digit of 100 is corrected, the zeros behind it stay
  const text = number.startsWith(old) ? withoutZeros(number) : number
  if (!isDecimalText(text)) return old
  if (/^[1-9]\d{0,2},$/.test(plain)) afterComma = text
  else if (!old || !text.startsWith(afterComma) || plain.endsWith('.')) afterComma = ''
  const { length } = text.split('.')[1] ?? ''
  const unclear = text.replace('.', ',')
  if (afterComma && length === 3 && !isCommaPoint()) return unclear
  if (length <= decimals) return text
  // 1,000 dollars would be 1
  return decimals < 3 && (afterComma || /^[1-9]\d{0,2}\.0+$/.test(text)) ? unclear : old
}

/** What a form accepts as its amount. All amounts are texts in whole coins. */
export interface AmountRule {
  readonly balance: string
  /** Whether the whole balance may go; a coin that pays its own fee keeps something. */
  readonly all: boolean
  /** Without it, 0 passes: a call of a contract may carry no money. */
  readonly least?: string
}

/** In whole coins. Nodes pass on no smaller output. */
export const leastOutput = (coin: BlockChainCoin): string =>
  isNamed(coin, 'DOGE') ? '1' : coin.formatValue(String((coin.chain as Partial<UtxoChain>).dust ?? 546)).defaultUnit

export function isAboveBalance(text: string, { balance, all }: AmountRule): boolean {
  if (!isDecimalText(text) || text === '' || text === '.') return false
  const amount = BigNumber(text)
  return all ? amount.gt(balance) : amount.gte(balance)
}

export function isValidAmount(text: string, rule: AmountRule): boolean {
  if (['', '.', '0.'].includes(text) || !isDecimalText(text)) return false
  return !isAboveBalance(text, rule) && (rule.least === undefined || BigNumber(text).gte(rule.least))
}

/** The fee is more than there is of the coin that pays it. */
export const feeAlone = (fee: BigNumber.Value, has: BigNumber.Value, symbol: string): string =>
  _t('paymentETHPage.feeAlone')
    .replace('{}', () => formatFee(fee, symbol))
    .replace('{}', () => formatRest(has, symbol))
