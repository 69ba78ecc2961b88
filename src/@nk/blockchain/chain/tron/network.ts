import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { namedLine, NamedNetwork } from '../../network/NamedNetwork'
import { NorvikTRXNetwork } from './client'

const { keys, same } = namedLine

export class TronNetwork extends NamedNetwork {
  declare readonly Network: NorvikTRXNetwork | null

  static override readonly spec: NetworkSpec = {
    list: 'TRX',
    names: { Mainnet: 1, Shasta: -99 },
    keys,
    sources: {
      Tronscan: { type: 'TronscanDataSource', same },
      NorvikTRX: { type: 'NorvikTRXNetwork', Client: NorvikTRXNetwork, same },
    },
  }
}
