import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { utxoKeys } from '../keys'
import { unitsOf, valueFormatter } from '../units'
import { addressesOf, type AltChain, oneSource, serverSource } from '../utxo/altChain'
import { MaturingCrystal } from '../utxo/Crystal'
import { NorvikUtxoClient, UtxoNetwork } from '../utxo/NorvikUtxoClient'
import ZEC from './coin/icon/zec.svg'
import { TransactionZEC, ZcashZEC } from './coin/ZcashZEC'
import { names } from './names'

const net = { p2pkh: [0x1c, 0xb8], p2sh: [0x1c, 0xbd], wif: 0x80 }
const unitMap = { sat: 1, zec: 100_000_000 }

export const formatZECValue = valueFormatter(unitMap, ['sat', 'zec'])
export const ZcashUtil = {
  ...unitsOf(unitMap, { coin: 'zec', toSmallest: 'toSatoshi', toCoin: 'toZEC', fromFiat: 'fiatToSatoshi' }),
  ...addressesOf(net),
}
export const ZEC_NETWORK_NAME = { Mainnet: 'Mainnet', Shasta: 'Shasta' } as const

export class NorvikZECNetwork extends NorvikUtxoClient {
  protected override readonly server = { address: 'addr', listAddress: 'addr', link: '/transactions/' }
}
export class ZcashNetwork extends UtxoNetwork {
  static override readonly spec: NetworkSpec = {
    ...oneSource,
    list: 'ZEC',
    names: { [ZEC_NETWORK_NAME.Mainnet]: 1, [ZEC_NETWORK_NAME.Shasta]: 1 },
    sources: {
      ChainsoZEC: { type: 'ChainsoZECNetwork', retired: true, same: null },
      NorvikZEC: serverSource('NorvikZECNetwork', NorvikZECNetwork),
    },
  }
}
export const networks = { ZcashNetwork }

export class CrystalZECUTXO extends MaturingCrystal {}

export { names, ZcashZEC as Coin }

/** How it signs depends on the build's settings and on the transaction's expiry. */
export const chain: Omit<AltChain, 'signing'> = {
  names,
  info: { Decimal: 8 },
  icons: { ZEC },
  Coin: ZcashZEC,
  util: ZcashUtil,
  keys: utxoKeys(133, net.p2pkh, net.wif),
  networks,
  transactions: { [names.TX_TYPE.ZECTX]: [names.COIN_NAME.ZEC, TransactionZEC, { spendsOutputs: true }] },
  classes: { Crystal: CrystalZECUTXO, CrystalUTXO: CrystalZECUTXO },

  title: names.COIN_NAME.ZEC,
  kind: 'isZECChainToken',
  stores: 'ZEC',
  keyPrefix: '',
  net,
  formatValue: formatZECValue,
  signingFailure: 'sign zec transaction error',
  dust: 546,
  gasFloor: 1000,
  coinbaseConfirmations: 6,
  failures: { noClient: 'ZECNetwork === null', otherAddress: 'get unspent list, but is not this wallet address!' },
}
