import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import { isNamed } from '@nk/blockchain/coin/blockchainCoinTools'
import type { UtxoChain } from '@nk/blockchain/chain/utxo/UtxoChain'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'

/** Digits, and perhaps a point with more digits. */
export const isDecimalText = (text: string): boolean => /^\d*(\.\d*)?$/.test(text)

/** Trimmed, with the full-width digits of Chinese and Japanese keyboards as plain ones. */
export const plainDigits = (text: string): string => text.trim().replace(/[０-９]/g, (digit) => digit.normalize('NFKC'))

/** "1,000" is a thousand in one country and one in the next. A typed comma has become a point before its digits come. */
const mayBeGrouped = (text: string) => /^[1-9]\d{0,2},\d{3}$|[.,]\d+[.,]|\d[\s']\d/.test(text)

/**
 * What a number field holds after typing or pasting: the old text when the new one is no number of that many decimals.
 * The point stays even where no digit may follow it, or typing "0.5" would give 5.
 */
export function amountText(old: string, typed: string, decimals: number, tell?: (reason: string) => void): string {
  const plain = plainDigits(typed)
    .replace(/[，、]/g, ',')
    .replace(/[。．｡]/g, '.')
  if (mayBeGrouped(plain)) {
    tell?.(_t('common.ambiguousNumber'))
    return old
  }
  const text = plain
    .replace(',', '.')
    .replace(/^0+(?=[^.])/, '')
    .replace(/^\.$/, '0.')
  const [, fraction = ''] = text.split('.')
  if (!isDecimalText(text)) return old
  if (fraction.length <= decimals) return text
  if (decimals < 3 && /^[1-9]\d{0,2}\.0+$/.test(text)) tell?.(_t('common.ambiguousNumber')) // 1,000 dollars would be 1
  return old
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
