import { bool, text, type RecordType } from '../recordManager'

/**
 * What the network has refused or dropped, as its coin would keep it. `CoinKey` names the coin. One that had been in its
 * history is still shown there. What waited when its coin left (`hasLeft`) comes back with it.
 */
export const refusedPayment = {
  key: 'Hash',
  fields: {
    Hash: text,
    WalletID: text,
    CoinKey: text,
    Payment: text,
    isShown: bool(false),
    hasLeft: bool(false),
  },
  names: {},
} as const satisfies RecordType
