import { AppConfig, AppSetting } from '@core/globals'
import { Tools } from '@core/tools'
import {
  chainAddressToHumanAddress,
  chainAddressToMachineAddress,
  tokenNameToChainName,
} from '../chain/blockchainTools'
import { registered } from '../chain/registry'
import { entriesOf } from '../multisig/chains'
import type { multisigModule } from '../multisig/multisigModule'
import type { ChainNetworkDescriptor } from '../network/ChainNetworkDescriptor'
import { chainNetworkSet, defineNetworks, type Networks } from '../network/chainNetworkSet'
import { coinPriceMgr, type Price, type PriceTable } from './coinPriceMgr'
import { networkConfigMgr } from './networkConfigMgr'
import { recommendedGasPricesHelper } from './recommendedGasPricesHelper'
import { tokenInfoMgr } from './tokenInfoMgr'

/** Everything of the chains that belongs to the app and to no wallet. */
export class blockchain {
  readonly NetworkMgr = new networkConfigMgr()
  Network = new chainNetworkSet(this.NetworkMgr.NetworkConfig)
  readonly RecommendedGasPricesHelper = new recommendedGasPricesHelper(() => this.Network)

  readonly CoinPriceMgr = new coinPriceMgr()
  readonly TokenInfoMgr = new tokenInfoMgr()
  private readonly multisigModules = new Map<string, multisigModule>()

  /** Market prices by symbol. */
  get CoinPrice(): PriceTable {
    return this.CoinPriceMgr.prices('CoinPrice')
  }
  get CoinPrice_RUDA(): PriceTable {
    return this.CoinPriceMgr.prices('CoinPrice_RUDA')
  }
  get CoinPrice_JX(): PriceTable {
    return this.CoinPriceMgr.prices('CoinPrice_JX')
  }
  get CoinPrice_YChain(): PriceTable {
    return this.CoinPriceMgr.prices('CoinPrice_YChain')
  }
  getLastCoinPrice(...asked: Parameters<coinPriceMgr['getLastCoinPrice']>): Promise<PriceTable> {
    return this.CoinPriceMgr.getLastCoinPrice(...asked)
  }
  checkCoinPrice(...asked: Parameters<coinPriceMgr['checkCoinPrice']>): Price | null {
    return this.CoinPriceMgr.checkCoinPrice(...asked)
  }
  checkoutTokenPrice(...asked: Parameters<coinPriceMgr['checkoutTokenPrice']>): number | string {
    return this.CoinPriceMgr.checkoutTokenPrice(...asked)
  }

  async initDelay(): Promise<void> {
    await this.loadNetworkConfig()
    await this.loadMultisigModules().catch((error: unknown) => console.error('loadMultisigModules error: ', error))
    for (const domain of this.CoinPriceMgr.domainsInUse) await this.CoinPriceMgr.loadCoinPriceFromStore(domain)
    this.RecommendedGasPricesHelper.loadRecommendedGasPricesFromStore().catch((error: unknown) =>
      console.log(`loadRecommendedGasPricesFromStore error: ${error}`),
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

  /** What users call some addresses of contracts. */
  specialAddrToHumanName(address: string): string | null {
    const { market, transferCenter } = AppConfig.Settings.namedAddresses
    const isOneOf = (list: readonly string[]) => list.some((one) => Tools.isSameAddress(one, address))
    if (isOneOf(market)) return 'Market'
    if (isOneOf(transferCenter)) return 'Transfer Center'
    return isOneOf([`0x${'0'.repeat(40)}`]) ? 'Base' : null
  }
  tokenNameToChainName(name: string): string | null {
    return tokenNameToChainName(name)
  }
  chainAddressToMachineAddress(chain: string, address: string): string {
    return chainAddressToMachineAddress(chain, address)
  }
  chainAddressToHumanAddress(chain: string, address: string): string {
    return chainAddressToHumanAddress(chain, address)
  }

  /** Null where the build switches multisig accounts off, or the chain has none. */
  multisigModuleOfChain(chain: string): multisigModule | null {
    return this.multisigModules.get(chain) ?? null
  }
  /** A build without multisig contracts never fetches their code. */
  async loadMultisigModules(): Promise<void> {
    const chains = [...registered.keys()].filter((chain) => entriesOf(chain).length > 0)
    if (chains.length === 0) return
    const { multisigModule: Module } = await import('../multisig/multisigModule')
    for (const chain of chains) this.multisigModules.set(chain, new Module(chain))
  }

  getNetworkOfChain(chain: string): ChainNetworkDescriptor | null {
    return this.Network.getNetworkOfChain(chain)
  }
}

export interface blockchain extends Networks {}
defineNetworks(blockchain.prototype, (facade) => facade.Network)
