import { int, text, type RecordType } from '../recordManager'

/** What the network has refused or dropped, as its coin would keep it. `CoinKey` names the coin. */
export const refusedPayment = {
  key: 'Hash',
  fields: { Hash: text, WalletID: text, CoinKey: text, Time: int, Payment: text },
  names: {},
} as const satisfies RecordType
