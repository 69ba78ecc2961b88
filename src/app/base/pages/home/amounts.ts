import { BigNumber } from '@core/bigNumber'
import { AppSetting } from '@core/globals'
import { Tools } from '@core/tools'
import { isNamed, isTableToken } from '@nk/blockchain/coin/blockchainCoinTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { UNKNOWN } from '../../ui/figures'

export const HIDDEN = '----.----'

/** In whole coins: "5.00" when the coin can be divided, "5" when not, more digits as they are. */
export function balanceText({ Balance, Decimal, isBalanceKnown }: BlockChainCoin): string {
  if (!isBalanceKnown) return UNKNOWN
  const amount = Balance.defaultUnit
  return Decimal > 0 && !amount.includes('.') ? `${amount}.00` : amount
}

/** There is money, and nobody has told what it is worth: prices come one by one, and some never do. */
const isUnpriced = (coin: BlockChainCoin, currency: string) =>
  coin._BalanceCache !== '0' && !(currency in (coin.MarketPrice ?? {})) && !coin.isWorthless

/** What the balance is worth in the user's currency. */
export function valueText(coin: BlockChainCoin): string {
  if (!coin.isBalanceKnown) return UNKNOWN
  const currency = AppSetting.ShowCoinValue
  const value = worth(coin, currency)
  if (value.isZero()) return isUnpriced(coin, currency) ? UNKNOWN : '0.00'
  return currency === 'BTC' ? bitcoins(value) : value.toFixed(4)
}

const NOTHING = BigNumber(0)
function worth(coin: BlockChainCoin, currency: string): BigNumber {
  const values: Readonly<Record<string, string | undefined>> = coin.BalanceValue
  const value = values[currency]
  return value && value !== '0' ? BigNumber(value) : NOTHING
}
const bitcoins = (value: BigNumber) => value.decimalPlaces(8, BigNumber.ROUND_DOWN).toFixed()

const sum = (amounts: readonly BigNumber.Value[]) => BigNumber.sum(0, ...amounts)

/** While a coin's balance is unknown, a total of zero doesn't mean "none". */
const isUnknown = (total: BigNumber, coins: readonly BlockChainCoin[]) =>
  total.isZero() && coins.some(({ isBalanceKnown }) => !isBalanceKnown)

/** What the coins are worth together. */
const totalValue = (coins: readonly BlockChainCoin[], currency = AppSetting.ShowCoinValue): BigNumber =>
  sum(coins.map((coin) => worth(coin, currency)).filter((value) => value !== NOTHING))

export function totalValueText(coins: readonly BlockChainCoin[], currency = AppSetting.ShowCoinValue): string {
  const total = totalValue(coins, currency)
  if (isUnknown(total, coins) || (total.isZero() && coins.some((coin) => isUnpriced(coin, currency)))) return UNKNOWN
  if (currency !== 'BTC') return Tools.toFixWithoutZero(total, 4, 2)
  return total.isZero() ? '0.00' : bitcoins(total)
}

/** OKU itself, and the tokens that stand for it on other chains. */
const isOkuCoin = (coin: BlockChainCoin): boolean =>
  (coin.isGasToken && isNamed(coin, 'OKU')) ||
  isTableToken(coin, 'ERC20', 'OKUToken') ||
  isTableToken(coin, 'ERC20_Test', 'OKUToken')

export function totalOkuText(coins: readonly BlockChainCoin[]): string {
  const held = coins.filter(isOkuCoin)
  const total = sum(held.map(({ Balance }) => Balance.defaultUnit))
  if (isUnknown(total, held)) return UNKNOWN
  return total.toFixed(total.isInteger() ? 2 : 8, BigNumber.ROUND_DOWN)
}
