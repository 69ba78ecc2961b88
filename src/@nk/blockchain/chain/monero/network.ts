import { ChainNetworkDescriptor, type NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { NorvikMoneroNetwork } from './client'

export class MoneroNetwork extends ChainNetworkDescriptor {
  declare readonly Network: NorvikMoneroNetwork | null

  static override readonly spec: NetworkSpec = {
    list: 'Monero',
    names: null,
    keys: ['url', 'type?'],
    sources: {
      NorvikMonero: { type: 'NorvikMoneroNetwork', Client: NorvikMoneroNetwork, needs: ['url'], same: ['type', 'url'] },
    },
    unchecked: true,
  }
}
