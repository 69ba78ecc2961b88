import { ChainNetworkDescriptor } from '../../network/ChainNetworkDescriptor'
import type { EvmServerClient } from './client'
import type { EvmChain } from './EvmChain'

interface Verified {
  readonly isNetworkValid: boolean
  readonly chainID: number
  /** Of a user's own node. */
  readonly isRpcValid: boolean
  readonly rpcChainID: number
}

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
    return this.BrowserAPIChainID > 0
  }

  verifyNetwork(callback: (verified: Verified) => void): void {
    const { isNetworkValid, BrowserAPIChainID: chainID } = this
    callback({ isNetworkValid, chainID, isRpcValid: false, rpcChainID: -1 })
  }

  static networkNameForChainID(id: number): string | null {
    return Object.entries(this.spec.names ?? {}).find(([, known]) => known === id)?.[0] ?? null
  }
}
