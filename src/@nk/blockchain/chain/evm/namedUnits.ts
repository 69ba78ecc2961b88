import { evmAddress } from '../keys'
import { unitsOf } from '../units'
import { NorvikDAduriUtil } from './util'

/** In wei. "ada" and "babbage" stand a step higher than on Ethereum. */
const sharedUnits = {
  wei: 1,
  kwei: 1e3,
  ada: 1e3,
  mwei: 1e6,
  babbage: 1e6,
  gwei: 1e9,
  shannon: 1e9,
  nano: 1e9,
  szabo: 1e12,
  micro: 1e12,
  finney: 1e15,
  milli: 1e15,
  grand: 1e21,
  einstein: 1e21,
}
const fractions = { femto: 1e3, pico: 1e6, nano: 1e9, micro: 1e12, milli: 1e15 }
const multiples = { '': 1e18, k: 1e21, m: 1e24, g: 1e27, t: 1e30 }
const after = (stem: string, prefixes: Readonly<Record<string, number>>) =>
  Object.fromEntries(Object.entries(prefixes).map(([prefix, wei]) => [prefix + stem, wei]))

/** The util of a chain whose units are named after its coin: "microkep", "kep", "kkep". Fractions may use a shorter stem. */
export function utilWithUnits<ToCoin extends string>(coin: string, toCoin: ToCoin, stem = coin) {
  const unitMap = { ...sharedUnits, ...after(stem, fractions), ...after(coin, multiples) }
  const units = unitsOf(unitMap, { coin, toSmallest: 'toWei', toCoin, fromFiat: 'fiatToWei' })
  return {
    ...NorvikDAduriUtil,
    ...units,
    toGwei: (amount: string | number, unit = coin): string => units.unitToUnit(amount, unit, 'gwei'),
    pubToAddress: evmAddress,
  }
}
