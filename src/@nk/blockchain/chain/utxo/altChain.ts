import { RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import type { ChainNetworkDescriptor, NetworkSource, NetworkSpec } from '../../network/ChainNetworkDescriptor'
import type { KeyNode } from '../keys'
import { type AddressNet, addressToScript, decodeAddress } from './address'
import { TransactionBTC } from './TransactionBTC'
import type { UtxoChain } from './UtxoChain'
import { UtxoCoin } from './UtxoCoin'

// What the relatives of Bitcoin share. A build without them loads none of it.

export interface AltChain extends UtxoChain {
  /** What screens call the coin. */
  readonly title: string
  /** Said in place of whatever has made the signing fail. */
  readonly signingFailure?: string
}

export class AltCoin extends UtxoCoin {
  declare readonly chain: AltChain

  override get ShowName(): string {
    return this.chain.title
  }
}

export class AltTransaction extends TransactionBTC {
  declare readonly chain: AltChain

  /** Its wallet's line; without the wallet, the first that the build has for a wallet of its kind. */
  override get RunInNetwork(): ChainNetworkDescriptor | null {
    const wallet = RedEvave.walletWithID(this.WalletID)
    if (wallet) return wallet.networks.getNetworkOfChain(this.BelongToChain)
    const [Descriptor] = Object.values(this.chain.networks ?? {})
    if (!Descriptor || !this.WalletID) return null
    const isMain = Tools.WalletTestingID(this.WalletID) === 0
    const [line] = isMain ? Descriptor.networkConfigList() : Descriptor.defaultTestNetworkList()
    return Descriptor.networkFromDataJson(line)
  }

  override async constructTransaction(node: KeyNode): Promise<this> {
    try {
      return await super.constructTransaction(node)
    } catch (cause) {
      const { signingFailure } = this.chain
      if (!signingFailure) throw cause
      console.log(`${signingFailure}: `, cause)
      throw new Error(signingFailure, { cause })
    }
  }
}

export const unchangedAddresses = {
  toMachineAddress: (address: string): string => address,
  toHumanAddress: (address: string): string => address,
}

/** Addresses are those of the main network, whatever a line is called. */
export const addressesOf = (net: AddressNet) => ({
  ...unchangedAddresses,
  isValidatdAduriAddress: (address: string): boolean => decodeAddress(address, net) !== null,
  addressToOutputScript: (address: string): Uint8Array | null =>
    decodeAddress(address, net) && addressToScript(address, net),
})

// Rows of the descriptors

/** The chain id of a network that a chain's data server doesn't serve. */
export const UNSERVED = -199

type Client = NetworkSource['Client']
export const serverSource = (type: string, Client: Client): NetworkSource => {
  return { type, Client, same: ['network', 'type', 'apiUrl'] }
}
export const nodeSource = (type: string, Client: Client): NetworkSource => {
  return { type, Client, needs: ['sourceConfig'], same: ['network', 'type', 'sourceConfig'] }
}
/** Of a descriptor that chooses between the data server, explorers and a node. */
export const severalSources = {
  keys: ['network', 'type', 'sourceConfig?', 'browserUrl?', 'apiUrl?'],
  unchecked: true,
} satisfies Partial<NetworkSpec>
/** Of one that knows only the data server. */
export const oneSource = { keys: ['type', 'network', 'apiUrl?', 'searchUrl?'] } satisfies Partial<NetworkSpec>
