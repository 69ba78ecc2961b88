import { ChainNetworkDescriptor } from '../../network/ChainNetworkDescriptor'
import type { EvmServerClient } from './client'
import type { EvmChain } from './EvmChain'

export interface Verified {
  readonly isNetworkValid: boolean
  readonly chainID: number
  /** Of a user's own node. */
  readonly isRpcValid: boolean
  readonly rpcChainID: number
}

/** A table such as `ETH_NETWORK_NAME`: all that a chain's lines may be called. */
export const networkNames = <Name extends string>(...names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, name])) as { readonly [N in Name]: N }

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
  get isNetworkValid(): boolean {
    return Object.hasOwn(this.spec.names ?? {}, this.NetworkName)
  }

  /** The first two answers of `verifyNetwork` under the chain's own words for them. */
  protected get verifiedAs(): object {
    return {}
  }
  verifyNetwork(callback?: (verified: Verified) => void): void {
    const { isNetworkValid, BrowserAPIChainID: chainID } = this
    callback?.({ isNetworkValid, chainID, ...this.verifiedAs, isRpcValid: false, rpcChainID: -1 })
  }
}
