import { AppConfig } from '@core/globals'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { utxoKeys } from '../keys'
import { unitsOf, valueFormatter } from '../units'
import { type AltChain, nodeSource, serverSource, severalSources, UNSERVED } from '../utxo/altChain'
import { CASH_PREFIX, cashAddr, cashNet } from '../utxo/cashAddr'
import { cashAddresses, CashCoin, CashCrystal, cashRules, CashTransaction } from '../utxo/cashChain'
import { CrystalUTXO } from '../utxo/Crystal'
import { BtccomBsvExplorer } from '../utxo/explorers'
import { NorvikUtxoClient, UtxoNetwork, type UtxoServer } from '../utxo/NorvikUtxoClient'
import { BsvRPCNetwork } from './BsvRPCNetwork'
import BSV from './coin/icon/bsv.svg'
import { names } from './names'

const unitMap = { sat: 1, ubc: 100, mbc: 100_000, satsv: 1, bsv: 100_000_000 }

export const BSV_NETWORK_NAME = { Mainnet: 'livenet', Testnet3: 'testnet' } as const
export const formatBSVValue = valueFormatter(unitMap, ['satsv', 'bsv'])
export const BitcoinsvUtil = {
  ...unitsOf(unitMap, { coin: 'bsv', toSmallest: 'toSatoshi', toCoin: 'toBSV', fromFiat: 'fiatToSatoshi' }),
  ...cashAddresses(''),
  /** The prefix says that its owner expects another coin. */
  isValidatdAduriAddress: (address: string): boolean =>
    cashAddr.isValidatdAduriAddress(address) && !address.toLowerCase().includes(CASH_PREFIX),
}

export class NorvikBSVNetwork extends NorvikUtxoClient {
  protected override readonly server: UtxoServer = {
    address: 'addr',
    listAddress: 'addr',
    details: ['/txinfo', 'txId'],
    keeps0x: true,
    link: '/',
  }
}
export class BSVNetwork extends UtxoNetwork {
  static override readonly spec: NetworkSpec = {
    ...severalSources,
    list: 'BSV',
    names: { [BSV_NETWORK_NAME.Mainnet]: 1, [BSV_NETWORK_NAME.Testnet3]: UNSERVED },
    sources: {
      BtccomBSV: serverSource('BtcComBSVDataSource', BtccomBsvExplorer),
      Rpc: nodeSource('BsvRpcDataSource', BsvRPCNetwork),
      NorvikBSV: serverSource('NorvikBSVNetwork', NorvikBSVNetwork),
    },
  }
  static override defaultTestNetworkList() {
    return [
      { network: BSV_NETWORK_NAME.Testnet3, type: 'BtcComBSVDataSource', apiUrl: AppConfig.Settings.nodes.BSVExplorer },
    ]
  }
}
export const networks = { BsvNetwork: BSVNetwork }

export class CrystalBSV extends CashCrystal {}
export class CrystalBSVUTXO extends CrystalUTXO {}
export class TransactionBSV extends CashTransaction {}
export class BitcoinBSV extends CashCoin {}

export { names, BitcoinBSV as Coin }

export const chain: AltChain = {
  names,
  info: { Decimal: 8 },
  icons: { BSV },
  Coin: BitcoinBSV,
  util: BitcoinsvUtil,
  keys: utxoKeys(236, cashNet.p2pkh, cashNet.wif),
  networks,
  transactions: { [names.TX_TYPE.BSVTX]: [names.COIN_NAME.BSV, TransactionBSV, { spendsOutputs: true }] },
  classes: { Crystal: CrystalBSV, CrystalUTXO: CrystalBSVUTXO },

  ...cashRules,
  title: names.COIN_NAME.BSV,
  kind: 'isBSVChainToken',
  stores: 'BSV',
  keyPrefix: '',
  formatValue: formatBSVValue,
}
