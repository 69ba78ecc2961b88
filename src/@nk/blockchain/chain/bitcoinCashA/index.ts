import { BCH_NETWORK_NAME, BitcoinCashUtil, formatBCHValue } from '../bitcoinCashN/BitcoinCashUtil'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { utxoKeys } from '../keys'
import { type AltChain, nodeSource, serverSource, severalSources, UNSERVED } from '../utxo/altChain'
import { cashAddr, cashNet } from '../utxo/cashAddr'
import { CashCrystal, cashRules, PrefixedCashCoin, PrefixedCashTransaction } from '../utxo/cashChain'
import { CrystalUTXO } from '../utxo/Crystal'
import { BitcoinComExplorer } from '../utxo/explorers'
import { BchRPCNetwork } from '../utxo/nodeSources'
import { NorvikUtxoClient, UtxoNetwork } from '../utxo/NorvikUtxoClient'
import BCHA from './coin/icon/bcha.svg'
import { names } from './names'

export { formatBCHValue as formatBCHAValue }
export const BitcoinCashAUtil = { ...BitcoinCashUtil, isValidatdAduriAddress: cashAddr.isEcashAddress }

export class NorvikBCHANetwork extends NorvikUtxoClient {
  protected override readonly server = { address: 'bchAddress', listAddress: 'address', link: '/transaction/' }
}
export class BCHANetwork extends UtxoNetwork {
  static override readonly spec: NetworkSpec = {
    ...severalSources,
    list: 'BCHA',
    names: { [BCH_NETWORK_NAME.Mainnet]: 1, [BCH_NETWORK_NAME.Testnet3]: UNSERVED },
    sources: {
      BitcoinCom: serverSource('BitcoinComAPIDataSource', BitcoinComExplorer),
      Rpc: nodeSource('BCHARpcDataSource', BchRPCNetwork),
      NorvikBCHA: serverSource('NorvikBCHANetwork', NorvikBCHANetwork),
    },
  }
}
export const networks = { BchANetwork: BCHANetwork }

export class CrystalBCHA extends CashCrystal {}
export class CrystalBCHAUTXO extends CrystalUTXO {}
export class TransactionBCHA extends PrefixedCashTransaction {}
export class BitcoinCashA extends PrefixedCashCoin {}

export { names, BitcoinCashA as Coin }

export const chain: AltChain = {
  names,
  info: { Decimal: 8 },
  icons: { BCHA },
  Coin: BitcoinCashA,
  util: BitcoinCashAUtil,
  keys: utxoKeys(899, cashNet.p2pkh, cashNet.wif),
  networks,
  transactions: { [names.TX_TYPE.BCHATX]: [names.COIN_NAME.BCHA, TransactionBCHA, { spendsOutputs: true }] },
  classes: { Crystal: CrystalBCHA, CrystalUTXO: CrystalBCHAUTXO },

  ...cashRules,
  title: 'Bitcoin ABC',
  kind: 'isBCHAChainToken',
  stores: 'BCHA',
  keyPrefix: 'BCHA-',
  formatValue: formatBCHValue,
}
