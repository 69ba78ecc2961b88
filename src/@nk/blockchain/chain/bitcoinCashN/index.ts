import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { utxoKeys } from '../keys'
import { type AltChain, nodeSource, serverSource, severalSources, UNSERVED } from '../utxo/altChain'
import { cashNet } from '../utxo/cashAddr'
import { CashCrystal, cashRules, PrefixedCashCoin, PrefixedCashTransaction } from '../utxo/cashChain'
import { CrystalUTXO } from '../utxo/Crystal'
import { BitcoinComExplorer } from '../utxo/explorers'
import { BchRPCNetwork } from '../utxo/nodeSources'
import { NorvikUtxoClient, UtxoNetwork } from '../utxo/NorvikUtxoClient'
import { BCH_NETWORK_NAME, BitcoinCashUtil, formatBCHValue } from './BitcoinCashUtil'
import BCH from './coin/icon/bch.svg'
import { names } from './names'

export { BCH_NETWORK_NAME, BitcoinCashUtil, formatBCHValue }

export class NorvikBCHNetwork extends NorvikUtxoClient {
  protected override readonly server = { address: 'bchAddress', listAddress: 'address', link: '/tx/' }
}
export class BCHNetwork extends UtxoNetwork {
  static override readonly spec: NetworkSpec = {
    ...severalSources,
    list: 'BCH',
    names: { [BCH_NETWORK_NAME.Mainnet]: 1, [BCH_NETWORK_NAME.Testnet3]: UNSERVED },
    sources: {
      BitcoinCom: serverSource('BitcoinComAPIDataSource', BitcoinComExplorer),
      Rpc: nodeSource('BCHRpcDataSource', BchRPCNetwork),
      NorvikBCH: serverSource('NorvikBCHNetwork', NorvikBCHNetwork),
    },
  }
}
export const networks = { BchNetwork: BCHNetwork }

export class CrystalBCH extends CashCrystal {}
export class CrystalBCHUTXO extends CrystalUTXO {}
export class TransactionBCH extends PrefixedCashTransaction {}
export class BitcoinCash extends PrefixedCashCoin {}

export { names, BitcoinCash as Coin }

export const chain: AltChain = {
  names,
  info: { Decimal: 8 },
  icons: { BCH },
  Coin: BitcoinCash,
  util: BitcoinCashUtil,
  keys: utxoKeys(145, cashNet.p2pkh, cashNet.wif),
  networks,
  transactions: { [names.TX_TYPE.BCHTX]: [names.COIN_NAME.BCH, TransactionBCH, { spendsOutputs: true }] },
  classes: { Crystal: CrystalBCH, CrystalUTXO: CrystalBCHUTXO },

  ...cashRules,
  title: 'Bitcoin Cash Node',
  kind: 'isBCHChainToken',
  stores: 'BCH',
  keyPrefix: 'BCHN-',
  formatValue: formatBCHValue,
}
