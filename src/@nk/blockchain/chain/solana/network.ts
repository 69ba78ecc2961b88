import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { namedLine, NamedNetwork } from '../../network/NamedNetwork'
import { SubscanSOLNetwork } from './client'

export class SolanaNetwork extends NamedNetwork {
  declare readonly Network: SubscanSOLNetwork | null

  static override readonly spec: NetworkSpec = {
    list: 'SOL',
    names: { Mainnet: -99, Shasta: -99 },
    keys: namedLine.keys,
    sources: { SubscanSOL: { type: 'SubscanSOLNetwork', Client: SubscanSOLNetwork, same: namedLine.same } },
  }
}
