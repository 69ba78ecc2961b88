import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { utxoKeys } from '../keys'
import { unitsOf, valueFormatter } from '../units'
import { addressesOf, type AltChain, AltCoin, AltTransaction, oneSource, serverSource } from '../utxo/altChain'
import { MaturingCrystal } from '../utxo/Crystal'
import { NorvikUtxoClient, UtxoNetwork } from '../utxo/NorvikUtxoClient'
import DOGE from './coin/icon/dogecoin.svg'
import { names } from './names'

const net = { p2pkh: [0x1e], p2sh: [0x16], wif: 0x9e }
const unitMap = { sat: 1, doge: 100_000_000 }

export const formatDOGEValue = valueFormatter(unitMap, ['sat', 'doge'])
export const DogecoinUtil = {
  ...unitsOf(unitMap, { coin: 'doge', toSmallest: 'toSatoshi', toCoin: 'toDOGE', fromFiat: 'fiatToSatoshi' }),
  ...addressesOf(net),
}
export const DOGE_NETWORK_NAME = { Mainnet: 'livenet', Shasta: 'Shasta' } as const

export class NorvikDOGENetwork extends NorvikUtxoClient {
  protected override readonly server = { address: 'dogeAddress', listAddress: 'address', link: '/tx/' }
}
export class DogecoinNetwork extends UtxoNetwork {
  static override readonly spec: NetworkSpec = {
    ...oneSource,
    list: 'DOGE',
    names: { [DOGE_NETWORK_NAME.Mainnet]: 1, [DOGE_NETWORK_NAME.Shasta]: 1 },
    sources: { NorvikDOGE: serverSource('NorvikDOGENetwork', NorvikDOGENetwork) },
  }
}
export const networks = { DogecoinNetwork }

export class CrystalDOGEUTXO extends MaturingCrystal {}
export class TransactionDOGE extends AltTransaction {}
export class DogecoinDOGE extends AltCoin {}

export { names, DogecoinDOGE as Coin }

export const chain: AltChain = {
  names,
  info: { Decimal: 8 },
  icons: { DOGE },
  Coin: DogecoinDOGE,
  util: DogecoinUtil,
  keys: utxoKeys(3, net.p2pkh, net.wif),
  networks,
  transactions: { [names.TX_TYPE.DOGETX]: [names.COIN_NAME.DOGE, TransactionDOGE, { spendsOutputs: true }] },
  classes: { Crystal: CrystalDOGEUTXO, CrystalUTXO: CrystalDOGEUTXO },

  title: names.COIN_NAME.DOGE,
  kind: 'isDOGDAduriToken',
  stores: 'DOGE',
  keyPrefix: '',
  net,
  formatValue: formatDOGEValue,
  signing: 'legacy',
  signingFailure: 'sign doge transaction error',
  dust: 1_000_000,
  gasFloor: 1000,
  coinbaseConfirmations: 6,
  maturity: 240,
  failures: { noClient: 'DOGENetwork === null', otherAddress: 'get unspent list, but is not this wallet address!' },
}
