import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { namedLine, NamedNetwork } from '../../network/NamedNetwork'
import { NorvikDOTNetwork } from './client'

export class PolkadotNetwork extends NamedNetwork {
  declare readonly Network: NorvikDOTNetwork | null

  static override readonly spec: NetworkSpec = {
    list: 'PolkaDOT',
    names: { Mainnet: 1, Shasta: 4 },
    keys: namedLine.keys,
    sources: { NorvikDOT: { type: 'NorvikDOTNetwork', Client: NorvikDOTNetwork, same: namedLine.same } },
  }
}
