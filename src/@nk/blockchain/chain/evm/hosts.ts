import type { NetworkConfig } from '../../network/ChainNetworkDescriptor'
import type { EvmNetwork } from './network'
import type { EvmDataSource, EvmLine } from './source'

// Reads race the servers of a line, so one that lies can speak for all. What money rests on is asked of each host alone

/** Each host that serves the network, with a client that asks nobody else. */
export function clientsByHost(line: EvmLine): Map<string, EvmDataSource> {
  const Line = line.constructor as typeof EvmNetwork
  const explorer: NetworkConfig = { network: line.NetworkName, type: Line.DATA_TYPE.BrowserAPI ?? '' }
  const hosts = new Map<string, EvmDataSource>()
  const lines = [line.config, ...Line.networkConfigList(), explorer]
    .filter(({ network }) => network === line.NetworkName)
    // Under the name of a known network a node's line would ask the network's server
    .map((config) => new Line(config.rpcUrl ? { ...config, network: 'Custom', apiUrl: undefined } : config))
  for (const { Network, RpcUrl, ApiUrl } of lines.flatMap(({ eachServer }) => eachServer)) {
    const client = Network as EvmDataSource | null
    const url = String(RpcUrl ?? [ApiUrl].flat()[0] ?? (client && Reflect.get(client, 'API_URL')))
    const host = URL.canParse(url) && new URL(url).host
    if (client && host && !hosts.has(host)) hosts.set(host, client)
  }
  return hosts
}
