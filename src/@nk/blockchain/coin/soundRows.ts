import type { Source } from '../model'

// What a server tells of transactions, outputs and tokens is checked here, in the models' names, before anything is stored.
// A field that a row doesn't have is no fault.

type Rule = (value: unknown) => boolean

const matches = (form: RegExp): Rule => {
  return (value) => typeof value === 'string' && form.test(value)
}
const between = (least: number, most: number): Rule => {
  return (value) => typeof value === 'number' && Number.isInteger(value) && value >= least && value <= most
}
const count = between(0, Number.MAX_SAFE_INTEGER)
/** 78 digits hold 256 bits. */
const digits = matches(/^\d{1,78}$/)
const whole: Rule = (value) => count(value) || digits(value)
const hash = matches(/^[\w+/=-]{0,200}$/)
/** Some servers say "CoinBase" or the like. A sentence, or the name of a site, would speak to the user where an address belongs. */
const address = matches(/^(?=.{0,200}$)[^\s\p{C}./]*(\s[^\s\p{C}./]*)?$/u)
/** A Polkadot transfer names its receivers in the JSON text of a list. */
const receivers: Rule = (value) => address(value) || matches(/^\[\{"toAddress":[^\s\p{C}./]{0,100000}\}\]$/u)(value)
const label: Rule = (value) => typeof value === 'string' && value.length <= 500
/** Stored records keep these as JSON text, which was checked when it came. */
const list: Rule = (value) => typeof value === 'string' || (Array.isArray(value) && value.every((row) => !faultOf(row)))

const each = (rule: Rule, names: string) => names.split(' ').map((name) => [name, rule] as const)
const rules = new Map<string, Rule>([
  ...each(
    whole,
    'Amount HoldAmount OmniTokenAmount BTC20TokenAmount Satoshis Piconero Swartz Balance ValueIn ValueOut TxFee',
  ),
  ...each(whole, 'GasPrice GasLimit GasUsed CumulativeGasUsed Fee NetFee EnergyFee NetUsage EnergyUsageTotal'),
  ...each(whole, 'ConfirmBlock Nonce Sequence LedgerVersion InnerIndex IndexInBlock OutIndex PropertyID'),
  ...each(hash, 'Hash BlockHash TransactionHash'),
  ...each(address, 'FromAddress OwnerAddress ContractAddress From To'),
  ['ToAddress', receivers],
  ...each(label, 'Name Symbol TokenName TokenSymbol TxAsset'),
  ...each(between(0, 255), 'Decimal TokenDecimal'),
  ...each(list, 'InputCrystals OutputCrystals RC20Txs'),
  ['Cost', (value) => list(typeof value === 'string' ? value : [value])],
  // Some servers give what waits in the pool the height −1
  ['BlockNumber', (value) => value === -1 || whole(value)],
  ['ReceiptStatus', between(0, 2)],
  // Milliseconds, up to the year 2286
  ['Time', between(0, 1e13)],
])

/** The first field that can't be what its name says; null for a sound row. */
function faultOf(row: unknown): string | null {
  if (typeof row !== 'object' || row === null) return 'row'
  for (const field in row) {
    const value: unknown = Reflect.get(row, field)
    if (value !== undefined && value !== null && rules.get(field)?.(value) === false) return field
  }
  return null
}

/** Logs what is wrong with a row. The value stays out of the log: it may be megabytes long. */
export function isSoundRow(row: unknown): boolean {
  const fault = faultOf(row)
  if (fault) console.log(`a row is left out: unusable ${fault}`)
  return !fault
}

export type Row = Readonly<Record<string, unknown>>

/** What `read` makes of the rows of a reply. One that can't be read is logged and left out alone, as is null. */
export function readRows<T, R = Row>(rows: unknown, read: (row: R) => T): NonNullable<T>[] {
  if (rows === null || rows === undefined) return []
  if (!Array.isArray(rows)) throw new TypeError('no list where one belongs')
  return rows.flatMap((row: R) => {
    try {
      const record = read(row)
      return record && isSoundRow(record) ? [record] : []
    } catch (error) {
      console.log('error: ', error)
      return []
    }
  })
}

export const countRows = (rows: unknown): number => (Array.isArray(rows) ? rows.length : 0)

/** Without a hash a row of a history can't be told from the others. */
export const soundHistory = (rows: readonly Source[]): Source[] => rows.filter((row) => isSoundRow(row) && !!row.Hash)
