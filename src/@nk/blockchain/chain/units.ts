import { BigNumber } from '@core/bigNumber'

type Amount = BigNumber.Value
const number = (value: Amount) => BigNumber(typeof value === 'number' ? String(value) : value)

/** Amounts of tokens, between their smallest unit and the one that users read. */
export const tokenUnits = {
  miniToDefaultToken: (amount: Amount, decimals: number): string => number(amount).shiftedBy(-decimals).toFixed(),
  /** Rounds to a whole number of smallest units, half up. */
  defaultToMiniToken: (amount: Amount, decimals: number): string => number(amount).shiftedBy(decimals).toFixed(0),
  /** The same for what a server says. What is no plain decimal number stays as it is, for the check of rows to refuse. */
  decimalToMiniToken: (amount: unknown, decimals: number): string =>
    /^\d{1,78}(\.\d{1,78})?$/.test(String(amount))
      ? tokenUnits.defaultToMiniToken(String(amount), decimals)
      : String(amount),
  defaultTokenToFiat: (amount: Amount, price: Amount): string => number(amount).times(price).toFixed(5),
}

export type UnitMap = Readonly<Record<string, number | string>>

interface Names<Smallest extends string, Coin extends string, Fiat extends string> {
  /** Unit of the whole coin; what an absent unit name means. */
  readonly coin: string
  /** A second name of it, in exactly this spelling. */
  readonly alias?: string
  /** The names under which callers know the conversions to the smallest unit, to whole coins and from fiat. */
  readonly toSmallest: Smallest
  readonly toCoin: Coin
  readonly fromFiat: Fiat
  readonly isCaseSensitive?: boolean
}

/** The conversions of a chain's `…Util`, from its units and their value in the smallest one. */
export function unitsOf<Smallest extends string, Coin extends string, Fiat extends string>(
  unitMap: UnitMap,
  { coin, alias, toSmallest, toCoin, fromFiat, isCaseSensitive }: Names<Smallest, Coin, Fiat>,
) {
  const getValueOfUnit = (unit?: string | null): BigNumber => {
    const given = !unit || unit === alias ? coin : unit
    const name = isCaseSensitive ? given : given.toLowerCase()
    if (!Object.hasOwn(unitMap, name)) throw new Error(`This unit (${name}) doesn't exists!`)
    return BigNumber(unitMap[name]!)
  }
  const unitToUnit = (amount: Amount, from: string, to: string): string =>
    number(amount).times(getValueOfUnit(from)).div(getValueOfUnit(to)).toFixed()
  const smallest = (amount: Amount, unit?: string): string => number(amount).times(getValueOfUnit(unit)).toFixed()
  const whole = (amount: Amount, unit?: string): string =>
    BigNumber(smallest(amount, unit)).div(getValueOfUnit()).toFixed()

  type Convert = (amount: Amount, unit?: string) => string
  type FromFiat = (fiat: Amount, price: Amount) => string
  return {
    unitMap,
    getValueOfUnit,
    unitToUnit,
    toFiat: (amount: Amount, unit: string, price: Amount): string =>
      BigNumber(whole(amount, unit)).times(price).toFixed(5),
    ...tokenUnits,
    ...({ [toSmallest]: smallest, [toCoin]: whole } as Record<Smallest | Coin, Convert>),
    ...({
      [fromFiat]: (fiat: Amount, price: Amount) => number(fiat).div(price).times(getValueOfUnit()).toFixed(0),
    } as Record<Fiat, FromFiat>),
  }
}

/** One amount in the units that screens show: `defaultUnit` in whole coins, `minimumUnit` in the smallest unit. */
export type ValueRecord<Unit extends string = never> = Readonly<Record<Unit | 'defaultUnit' | 'minimumUnit', string>>

const numberOrZero = (raw: Amount | null | undefined): BigNumber => {
  try {
    return number(raw ?? 0)
  } catch {
    return BigNumber(0)
  }
}

/** The value record of a token, which has no named units. */
export function formatTokenValue(raw: Amount | null | undefined, decimals: number): ValueRecord {
  const amount = numberOrZero(raw)
  return { defaultUnit: amount.shiftedBy(-decimals).toFixed(), minimumUnit: amount.toFixed() }
}

/** `formatBTCValue` and its siblings. `shown` goes from the smallest unit to the whole coin. What is no number counts as 0. */
export function valueFormatter<Unit extends string>(unitMap: UnitMap, shown: readonly [Unit, ...Unit[]]) {
  return (raw: Amount | null | undefined): ValueRecord<Unit> => {
    const amount = numberOrZero(raw)
    const inUnits = shown.map((unit) => [unit, amount.div(unitMap[unit]!).toFixed()] as const)
    return {
      ...Object.fromEntries(inUnits),
      defaultUnit: inUnits.at(-1)![1],
      minimumUnit: amount.toFixed(),
    } as ValueRecord<Unit>
  }
}
