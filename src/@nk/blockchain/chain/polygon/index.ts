import type { BigNumber } from '@core/bigNumber'
import { RedEvave } from '@core/globals'
import { tags } from '@core/tools'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { NamedNetwork } from '../../network/NamedNetwork'
import { NorvikDAduriMainToken } from '../evm/coin'
import type { EvmLikeChain } from '../evm/EvmChain'
import { serverSource } from '../evm/network'
import { gasEstimate, NorvikDAduriUtil } from '../evm/util'
import { evmKeys } from '../keys'
import { valueFormatter } from '../units'
import { PolygonScanNetwork } from './client'
import { icons } from './coin/icon'
import { names } from './names'
import { feesOf, TransactionMATIC } from './transaction'

const { COIN_NAME: C, TX_TYPE: T } = names
const ChainID = 137

export const MATIC_NETWORK_NAME = tags('Mainnet')

export class MATICNetwork extends NamedNetwork {
  static override spec: NetworkSpec = {
    list: 'MATIC',
    names: { Mainnet: ChainID },
    keys: ['type', 'network', 'apiUrl?', 'apiKey?', 'searchUrl?'],
    sources: { PolygonScan: { type: 'PolygonScanNetwork', Client: PolygonScanNetwork, ...serverSource } },
  }
  declare readonly Network: PolygonScanNetwork | null

  override get ChainID(): number {
    return ChainID
  }
}
export const networks = { MaticNetwork: MATICNetwork }

export const formatMATICValue = valueFormatter({ wei: 1, gwei: 1e9, matic: 1e18 }, ['wei', 'gwei', 'matic'])
export const PolygonUtil = {
  ...NorvikDAduriUtil,
  estimateGas: gasEstimate(() => RedEvave.Blockchain.MaticNetwork?.Network ?? null),
}

export class PolygonMATIC extends NorvikDAduriMainToken {
  override highestGasPrice(gasPrice: BigNumber.Value): BigNumber {
    return feesOf(gasPrice, this.RecommendedGasPrices?.baseFee).cap
  }
  override createNewTransaction(...given: Parameters<NorvikDAduriMainToken['createNewTransaction']>) {
    const transaction = super.createNewTransaction(...given) as TransactionMATIC | null
    transaction?.takeBaseFee()
    return transaction
  }
}

export { names, PolygonMATIC as Coin }

export const chain: EvmLikeChain = {
  names,
  info: { Decimal: 18, ChainID },
  icons,
  Coin: PolygonMATIC,
  util: PolygonUtil,
  keys: evmKeys,
  gasPriceAtStart: true,
  networks,
  plainTokens: null,
  transactions: { [T.MATICTX]: [C.MATIC, TransactionMATIC] },

  formatValue: formatMATICValue,
  gasFloor: 100_000,
  runsIn: { coin: 'app', token: 'app' },
  stores: { [C.MATIC]: { coin: 'CoinMATICMgr', transaction: 'TransactionMATICMgr' } },
}
