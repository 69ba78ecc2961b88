import { ChainNetworkDescriptor, type NetworkConfig } from '../../network/ChainNetworkDescriptor'
import type { EvmServerClient } from './client'
import type { EvmChain } from './EvmChain'
import type { EvmNodeClient } from './nodeClient'

export interface Verified {
  readonly isNetworkValid: boolean
  readonly chainID: number
  /** Of a user's own node. */
  readonly isRpcValid: boolean
  readonly rpcChainID: number
}

/** What the rows of `sources` share: those of servers and explorers, and those of nodes. */
export const serverSource = { same: ['type', 'network', 'apiUrl'] } as const
export const nodeSource = { needs: ['rpcUrl'], anyName: true, same: ['type', 'network', 'apiUrl', 'rpcUrl'] } as const

/** What the registry tells a class of its chain. */
export interface EvmNetwork {
  readonly chain: EvmChain
  readonly BelongToChain: string
}

/** A network of an EVM chain and the server that knows it. */
export class EvmNetwork extends ChainNetworkDescriptor {
  declare readonly Network: EvmServerClient | null

  /** The id that belongs to the network's name. */
  get BrowserAPIChainID(): number {
    return super.ChainID
  }
  private get node(): EvmNodeClient | null {
    return this.Network && 'verifyRpc' in this.Network ? (this.Network as EvmNodeClient) : null
  }
  /** Of a line to a node, once the node has answered. */
  get RpcChainID(): number | null {
    return this.node && this.node.ChainID > 0 ? this.node.ChainID : null
  }
  override get ChainID(): number {
    return this.RpcChainID ?? this.BrowserAPIChainID
  }
  override get isMainNetwork(): boolean {
    return this.ChainID === this.spec.names?.Mainnet
  }
  /** Those of the build's server for a network of this name. */
  get configuredBases(): NetworkConfig['apiUrl'] {
    const lines = (this.constructor as typeof EvmNetwork).networkConfigList()
    return lines.find(({ network }) => network === this.NetworkName)?.apiUrl
  }
  get isNetworkValid(): boolean {
    return Object.hasOwn(this.spec.names ?? {}, this.NetworkName)
  }

  /** The first two answers of `verifyNetwork` under the chain's own words for them. */
  protected get verifiedAs(): object {
    return {}
  }
  verifyNetwork(callback?: (verified: Verified) => void): void {
    if (this.node) return this.node.verifyRpc(callback)
    const { isNetworkValid, BrowserAPIChainID: chainID } = this
    callback?.({ isNetworkValid, chainID, ...this.verifiedAs, isRpcValid: false, rpcChainID: -1 })
  }
}
