import { AppConfig } from '@core/globals'
import type { NetworkConfig } from '../../network/ChainNetworkDescriptor'

/** Public nodes of Ethereum's older test networks. Without a source type no client is built from them. */
export function testNodeLines(type: string): NetworkConfig[] {
  const { hosts, project } = AppConfig.Settings.nodes.EthereumTests
  return Object.entries(hosts).map(([network, host]) => ({ network, type, rpcUrl: `${host}/v3/${project}` }))
}
