import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { namedLine, NamedNetwork } from '../../network/NamedNetwork'
import { NorvikAPTNetwork } from './client'

export class APTNetwork extends NamedNetwork {
  declare readonly Network: NorvikAPTNetwork | null

  static override readonly spec: NetworkSpec = {
    list: 'APT',
    names: { Mainnet: 1, Testnet: 2 },
    keys: ['type', 'network', 'apiUrl?', 'apiKey?', 'searchUrl?'],
    sources: { NorvikAPT: { type: 'NorvikAPTNetwork', Client: NorvikAPTNetwork, same: namedLine.same } },
  }
}
