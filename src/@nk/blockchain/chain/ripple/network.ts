import { AppConfig } from '@core/globals'
import { ChainNetworkDescriptor, type NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { RippleAPINetwork, RippleWebSocketNetwork } from './client'

const source = { needs: ['sourceConfig'], same: ['type', 'sourceConfig'] } as const
const sources = {
  RippleAPI: { ...source, type: 'RippleAPIDataSource', Client: RippleAPINetwork },
  WebSocket: { ...source, type: 'RippleWebSocketDataSource', Client: RippleWebSocketNetwork },
}
const socketLine = (network: string, wsServer: string) => ({
  network,
  type: sources.WebSocket.type,
  sourceConfig: { wsServer },
})

export class RippleNetwork extends ChainNetworkDescriptor {
  declare readonly Network: RippleWebSocketNetwork | RippleAPINetwork | null

  static override readonly spec: NetworkSpec = {
    list: 'XRP',
    names: null,
    keys: ['type', 'sourceConfig?', 'browserUrl?'],
    sources,
    unchecked: true,
    get lines() {
      const { XRP, XRPData: apiUrl } = AppConfig.Settings.nodes
      const data = { network: 'Mainnet', type: sources.RippleAPI.type, sourceConfig: { apiUrl } }
      return [socketLine('Mainnet', XRP), ...(apiUrl ? [data] : [])]
    },
    get testLines() {
      return [socketLine('Testnet', AppConfig.Settings.nodes.XRPTest)]
    },
  }
}
