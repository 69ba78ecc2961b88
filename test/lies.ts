type Row = Readonly<Record<string, unknown>>

/** What a server that lies makes of its honest answers. */
export interface Lie {
  /** Of each row that tells of the user's payments. Null leaves it out. */
  readonly payment?: (row: Row) => Row | null
  readonly figure?: (path: string, told: unknown) => unknown
  /** Asked for a payment, it knows none by that hash. */
  readonly isUnknown?: true
  /** It puts a payment to somebody else in the place of each. */
  readonly isAnother?: true
}

/** Each chain's rows have other fields. */
const saying =
  (lies: Row) =>
  (row: Row): Row => ({ ...row, ...Object.fromEntries(Object.entries(lies).filter(([field]) => field in row)) })
const ofBalance = (change: (told: string) => string) => (path: string, told: unknown) =>
  path.includes('balance') && typeof told === 'string' ? change(told) : told

export const lies: readonly Lie[] = [
  {},
  { payment: () => null, isUnknown: true },
  { payment: () => null },
  { isUnknown: true, isAnother: true },
  { payment: saying({ status: '0x0', valid: false }) },
  { payment: saying({ status: '0x1', confirmed: 99 }) },
  { payment: saying({ status: 'pending', confirmed: 0, height: 0, blockNumber: 0 }) },
  { payment: saying({ time: 1, txTime: 1 }) },
  { figure: (path, told) => (path.endsWith('/utxo') ? [] : told) },
  { figure: ofBalance(() => '0') },
  { figure: ofBalance((told) => `${told}0`) },
]
