import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { namedLine, NamedNetwork } from '../../network/NamedNetwork'
import { BNBExplorerOrgNetwork, Default_BNBSCAN_API_URL } from './client'

const type = 'BNBExplorerOrgNetwork'

export class BinanceNetwork extends NamedNetwork {
  declare readonly Network: BNBExplorerOrgNetwork | null

  static override readonly spec: NetworkSpec = {
    list: 'BNB',
    names: { Mainnet: 1, Shasta: 4 },
    keys: namedLine.keys,
    sources: { BNBExplorerOrg: { type, Client: BNBExplorerOrgNetwork, same: namedLine.same } },
    get lines() {
      return [{ network: 'Mainnet', type, apiUrl: Default_BNBSCAN_API_URL() }]
    },
  }
}
