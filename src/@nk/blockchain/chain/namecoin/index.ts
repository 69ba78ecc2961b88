import type { Source } from '../../model'
import { utxoKeys } from '../keys'
import { unitsOf, valueFormatter } from '../units'
import { addressesOf, type AltChain, AltCoin, AltTransaction } from '../utxo/altChain'
import { CrystalNMCUTXO } from './coin/CrystalNMCUTXO'
import NMC from './coin/icon/namecoin.svg'
import { names } from './names'
import { NMCNetwork } from './NMCNetwork'

const net = { p2pkh: [0x34], p2sh: [0x0d], bech32: 'nc', wif: 0xb4 }
const unitMap = { swartz: 1, nmc: 100_000_000 }

export const formatNMCValue = valueFormatter(unitMap, ['swartz', 'nmc'])
export const NamecoinUtil = {
  ...unitsOf(unitMap, { coin: 'nmc', toSmallest: 'toSwartz', toCoin: 'toNMC', fromFiat: 'fiatToSwartz' }),
  ...addressesOf(net),
}
export const networks = { NmcNetwork: NMCNetwork }

export class TransactionNMC extends AltTransaction {
  declare HoldAmount?: string

  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    const held = source.holdAmount ?? source.HoldAmount
    if (held) this.HoldAmount = String(held)
  }
  protected override record() {
    const record = super.record()
    return record && { ...record, HoldAmount: this.HoldAmount }
  }
}
export class NamecoinNMC extends AltCoin {
  protected override get pendingRefreshes(): number {
    return 4
  }
}

export { names, NamecoinNMC as Coin }

export const chain: AltChain = {
  names,
  info: { Decimal: 8 },
  icons: { NMC },
  Coin: NamecoinNMC,
  util: NamecoinUtil,
  keys: utxoKeys(7, net.p2pkh, net.wif),
  networks,
  transactions: { [names.TX_TYPE.NMCTX]: [names.COIN_NAME.NMC, TransactionNMC, { spendsOutputs: true }] },
  classes: { Crystal: CrystalNMCUTXO, CrystalUTXO: CrystalNMCUTXO },

  title: 'Namecoin',
  kind: 'isNMCChainToken',
  stores: 'NMC',
  keyPrefix: '',
  net,
  formatValue: formatNMCValue,
  signing: 'legacy',
  signingFailure: 'sign nmc transaction error',
  dust: 546,
  gasFloor: 1000,
  gasPriceAtStart: true,
}
