import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { namedLine, NamedNetwork } from '../../network/NamedNetwork'
import { NorvikTRXNetwork } from './client'
import { TronscanOrgNetwork } from './publicSources'

const { keys, same } = namedLine

export type TronClient = NorvikTRXNetwork | TronscanOrgNetwork

export class TronNetwork extends NamedNetwork {
  declare readonly Network: TronClient | null

  static override readonly spec: NetworkSpec = {
    list: 'TRX',
    names: { Mainnet: 1, Shasta: -99 },
    keys,
    sources: {
      Tronscan: { type: 'TronscanDataSource', Client: TronscanOrgNetwork, same },
      NorvikTRX: { type: 'NorvikTRXNetwork', Client: NorvikTRXNetwork, same },
    },
  }
}
