import { AppConfig, AppSetting } from '@core/globals'
import type { ChainNetworkDescriptor } from '../network/ChainNetworkDescriptor'
import { chainNetworkSet, defineNetworks, type Networks } from '../network/chainNetworkSet'
import { networkConfigMgr } from './networkConfigMgr'
import { recommendedGasPricesHelper } from './recommendedGasPricesHelper'

export interface Price {
  readonly USD: number | string
  readonly CNY: number | string
  readonly JPY: number | string
  readonly BTC?: number | string
}

/** Everything of the chains that belongs to the app and to no wallet. */
export class blockchain {
  readonly NetworkMgr = new networkConfigMgr()
  Network = new chainNetworkSet(this.NetworkMgr.NetworkConfig)
  readonly RecommendedGasPricesHelper = new recommendedGasPricesHelper(() => this.Network)

  /** Market prices by symbol. */
  get CoinPrice(): Readonly<Record<string, Price | undefined>> {
    return {}
  }

  async initDelay(): Promise<void> {
    await this.loadNetworkConfig()
    this.RecommendedGasPricesHelper.loadRecommendedGasPricesFromStore().catch((error: unknown) =>
      console.log('loadRecommendedGasPricesFromStore error: ', error),
    )
  }

  async loadNetworkConfig(): Promise<void> {
    try {
      const last = AppSetting.setting.LastRunAppVersion
      const selection = await this.NetworkMgr.loadConfigFromLocalStore(!!last && last !== AppConfig.AppVersion)
      if (selection) this.Network = new chainNetworkSet(selection)
    } catch (error) {
      console.error('load network config from store error: ', error)
    }
  }

  getNetworkOfChain(chain: string): ChainNetworkDescriptor | null {
    return this.Network.getNetworkOfChain(chain)
  }
}

export interface blockchain extends Networks {}
defineNetworks(blockchain.prototype, (facade) => facade.Network)
