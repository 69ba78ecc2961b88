import { ChainNetworkDescriptor, type NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { NorvikTRXNetwork } from './client'

const same = ['type', 'network', 'apiUrl'] as const

export class TronNetwork extends ChainNetworkDescriptor {
  declare readonly Network: NorvikTRXNetwork | null

  static override readonly spec: NetworkSpec = {
    list: 'TRX',
    names: { Mainnet: 1, Shasta: -99 },
    keys: ['type', 'network', 'apiUrl?', 'searchUrl?'],
    sources: {
      Tronscan: { type: 'TronscanDataSource', same },
      NorvikTRX: { type: 'NorvikTRXNetwork', Client: NorvikTRXNetwork, same },
    },
  }

  get BrowserAPIChainID(): number {
    return this.ChainID
  }
  get isNetworkValid(): boolean {
    return Object.hasOwn(this.spec.names!, this.NetworkName)
  }
  /** There is no node to ask, so the answer comes at once. */
  verifyNetwork(
    callback?: (result: { isNetworkValid: boolean; chainID: number; isRpcValid: false; rpcChainID: -1 }) => void,
  ): void {
    callback?.({ isNetworkValid: this.isNetworkValid, chainID: this.ChainID, isRpcValid: false, rpcChainID: -1 })
  }
}
