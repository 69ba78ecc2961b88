import { utxoKeys } from '../keys'
import { unitsOf, valueFormatter } from '../units'
import { addressesOf, type AltChain, AltCoin, AltTransaction } from '../utxo/altChain'
import { CrystalBTC, CrystalUTXO } from '../utxo/Crystal'
import LTC from './coin/icon/ltc.svg'
import { LTCNetwork } from './LTCNetwork'
import { names } from './names'

const net = { p2pkh: [0x30], p2sh: [0x32], bech32: 'ltc', wif: 0xb0 }
const unitMap = { litoshi: 1, ltc: 100_000_000 }

export const formatLTCValue = valueFormatter(unitMap, ['litoshi', 'ltc'])
export const LitecoinUtil = {
  ...unitsOf(unitMap, { coin: 'ltc', toSmallest: 'toLitoshi', toCoin: 'toLTC', fromFiat: 'fiatToSatoshi' }),
  ...addressesOf(net),
}
export const networks = { LtcNetwork: LTCNetwork }

export class CrystalLTC extends CrystalBTC {}
export class CrystalLTCUTXO extends CrystalUTXO {}
export class TransactionLTC extends AltTransaction {}
export class LitecoinLTC extends AltCoin {}

export { names, LitecoinLTC as Coin }

export const chain: AltChain = {
  names,
  info: { Decimal: 8 },
  icons: { LTC },
  Coin: LitecoinLTC,
  util: LitecoinUtil,
  keys: utxoKeys(2, net.p2pkh, net.wif),
  networks,
  transactions: { [names.TX_TYPE.LTCTX]: [names.COIN_NAME.LTC, TransactionLTC, { spendsOutputs: true }] },
  classes: { Crystal: CrystalLTC, CrystalUTXO: CrystalLTCUTXO },

  title: 'Litecoin',
  kind: 'isLTCChainToken',
  stores: 'LTC',
  keyPrefix: '',
  net,
  formatValue: formatLTCValue,
  signing: 'legacy',
  signingFailure: 'sign ltc transaction error',
  dust: 5460,
  gasFloor: 100,
  gasPriceAtStart: true,
}
