import { AppConfig } from '@core/globals'
import type { GasPrices } from '../../network/ChainDataSource'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { nodeSource, serverSource, severalSources, UNSERVED } from '../utxo/altChain'
import { InsightExplorer } from '../utxo/explorers'
import { NodeSource } from '../utxo/nodeSources'
import { NorvikUtxoClient, UtxoNetwork } from '../utxo/NorvikUtxoClient'

export const LTC_NETWORK_NAME = { Mainnet: 'Mainnet', Testnet3: 'Testnet3' } as const

/** No source of this chain tells fee rates. */
const fixedRates = async (): Promise<GasPrices> => ({ ...AppConfig.Settings.litecoin.feeRates, updateTime: Date.now() })

export class NorvikLTCNetwork extends NorvikUtxoClient {
  protected override readonly server = { address: 'addr', listAddress: 'addr', keeps0x: true, link: '/' }
  override readonly BROWSER_URL = (this.isNetworkValid && AppConfig.Settings.litecoin.transactionPages) || null
  override readonly getRecommendedGasPrices = fixedRates
}
export class InsightLitecoreExplorer extends InsightExplorer {
  readonly getRecommendedGasPrices = fixedRates
}
class LtcRPCNetwork extends NodeSource {
  readonly getRecommendedGasPrices = fixedRates
}

export class LTCNetwork extends UtxoNetwork {
  static override readonly spec: NetworkSpec = {
    ...severalSources,
    list: 'LTC',
    names: { [LTC_NETWORK_NAME.Mainnet]: 1, [LTC_NETWORK_NAME.Testnet3]: UNSERVED },
    sources: {
      Insight: serverSource('InsightLtcDataSource', InsightLitecoreExplorer),
      iHashRate: serverSource('chainSoDataSource', InsightLitecoreExplorer),
      Rpc: nodeSource('LtcRpcDataSource', LtcRPCNetwork),
      NorvikLTC: serverSource('NorvikLTCNetwork', NorvikLTCNetwork),
    },
  }
  static override defaultTestNetworkList() {
    return [
      {
        network: LTC_NETWORK_NAME.Testnet3,
        type: 'InsightLtcDataSource',
        apiUrl: AppConfig.Settings.nodes.LTCTestExplorer,
      },
    ]
  }
}
