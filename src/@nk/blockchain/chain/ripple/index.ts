import type { AccountChain } from '../account/AccountChain'
import { bip44 } from '../keys'
import XRP from './coin/icon/xrp.svg'
import { RippleXRP } from './coin/RippleXRP'
import { TransactionXRP } from './coin/TransactionXRP'
import { upperHex } from './encode'
import { names } from './names'
import { RippleNetwork } from './network'
import { formatXRPValue, RippleUtil } from './util'

export const networks = { XrpNetwork: RippleNetwork }
export { names, RippleXRP as Coin }

export const chain: AccountChain = {
  names,
  info: { Decimal: 6 },
  icons: { XRP },
  Coin: RippleXRP,
  kind: 'isRippldAduriToken',
  util: RippleUtil,
  keys: {
    path: bip44(144),
    address: RippleUtil.addressFromKeypair,
    publicKey: ({ publicKey }) => upperHex(publicKey),
    // The ledger's tools fill it up to the length of the public key
    privateKey: ({ privateKey }) => `00${upperHex(privateKey)}`,
  },
  networks,
  transactions: { [names.TX_TYPE.XRPTX]: [names.COIN_NAME.XRP, TransactionXRP] },

  formatValue: formatXRPValue,
  gasPriceAtStart: true,
  gasFloor: 0,
  pendingAtOnce: 5,
  noClient: 'XrpNetwork === null',
}
