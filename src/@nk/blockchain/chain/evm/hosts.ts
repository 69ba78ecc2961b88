import { pause } from '@core/tools'
import type { NetworkConfig } from '../../network/ChainNetworkDescriptor'
import type { EvmNetwork } from './network'
import type { EvmDataSource, EvmLine } from './source'

// Reads race the servers of a line, so one that lies can speak for all. What money rests on is asked of each host alone

/** Milliseconds that further hosts have once one has answered. */
const PATIENCE = 4000

/** Each host that serves the network, with a client that asks nobody else. */
export function clientsByHost(line: EvmLine): Map<string, EvmDataSource> {
  const Line = line.constructor as typeof EvmNetwork
  const { NetworkName: network } = line
  const explorer: NetworkConfig = { network, type: Line.DATA_TYPE.BrowserAPI ?? '' }
  const clients = [line.config, ...Line.networkConfigList(), explorer]
    .filter((config) => config.network === network)
    .flatMap(({ type, rpcUrl, chainId, url, apiUrl = url, apiUrls = apiUrl }): NetworkConfig[] => {
      // Under the name of a known network a node's line would ask the network's server
      if (rpcUrl) return [{ type, network: 'Custom', rpcUrl, chainId }]
      return apiUrls ? [apiUrls].flat().map((base) => ({ type, network, apiUrl: base })) : [{ type, network }]
    })
    .map((config) => ({ config, client: new Line(config).Network as EvmDataSource | null }))
  const hosts = new Map<string, EvmDataSource>()
  for (const { config, client } of clients) {
    const url = String(config.rpcUrl ?? config.apiUrl ?? (client && Reflect.get(client, 'API_URL')) ?? '')
    const host = URL.canParse(url) && new URL(url).host
    if (client && host && !hosts.has(host)) hosts.set(host, client)
  }
  return hosts
}

/** All answers that have come by some seconds after the first one. */
export async function hear<T>(questions: readonly Promise<T>[]): Promise<T[]> {
  const answers: T[] = []
  const all = questions.map(async (question) => answers.push(await question))
  await Promise.any(all).catch(() => {})
  await Promise.race([Promise.allSettled(all), pause(PATIENCE)])
  return answers
}
