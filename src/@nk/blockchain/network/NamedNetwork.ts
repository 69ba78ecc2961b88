import { ChainNetworkDescriptor, type NetworkSpec } from './ChainNetworkDescriptor'

interface Verified {
  readonly isNetworkValid: boolean
  readonly chainID: number
  readonly isRpcValid: false
  readonly rpcChainID: -1
}

/** The stored text of most such lines, and what makes two of them one network. */
export const namedLine = {
  keys: ['type', 'network', 'apiUrl?', 'searchUrl?'] satisfies NetworkSpec['keys'],
  same: ['type', 'network', 'apiUrl'],
} as const

/** A line of a chain whose networks are known by their names alone. */
export abstract class NamedNetwork extends ChainNetworkDescriptor {
  get BrowserAPIChainID(): number {
    return this.ChainID
  }
  get isNetworkValid(): boolean {
    return Object.hasOwn(this.spec.names ?? {}, this.NetworkName)
  }
  /** There is no node to ask, so the answer comes at once. */
  verifyNetwork(callback?: (result: Verified) => void): void {
    callback?.({ isNetworkValid: this.isNetworkValid, chainID: this.ChainID, isRpcValid: false, rpcChainID: -1 })
  }
}
