import { BigNumber } from '@core/bigNumber'

/** Digits, and perhaps a point with more digits. */
export const isDecimalText = (text: string): boolean => /^\d*(\.\d*)?$/.test(text)

/** What an amount field holds after typing: the old text when the new one is no amount of that many decimals. */
export function amountText(old: string, typed: string, decimals: number): string {
  if (typed === '.') return '0.'
  const text = typed.replace(/^0+(?=[^.])/, '')
  const [, fraction] = text.split('.')
  const fits = fraction === undefined || (decimals > 0 && fraction.length <= decimals)
  return isDecimalText(text) && fits ? text : old
}

/** What a form accepts as its amount. All amounts are texts in whole coins. */
export interface AmountRule {
  readonly balance: string
  /** Whether the whole balance may go; a coin that pays its own fee keeps something. */
  readonly all: boolean
  /** Without it, 0 passes: a call of a contract may carry no money. */
  readonly least?: string
}

export function isAboveBalance(text: string, { balance, all }: AmountRule): boolean {
  if (!isDecimalText(text) || text === '' || text === '.') return false
  const amount = BigNumber(text)
  return all ? amount.gt(balance) : amount.gte(balance)
}

export function isValidAmount(text: string, rule: AmountRule): boolean {
  if (['', '.', '0.'].includes(text) || !isDecimalText(text)) return false
  return !isAboveBalance(text, rule) && (rule.least === undefined || BigNumber(text).gte(rule.least))
}
