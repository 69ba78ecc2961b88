import { AppConfig } from '@core/globals'
import { type ChainKey, type ChainModule, chains, type NetworkMember } from '../chain/chains'
import { registered } from '../chain/registry'
import type { ChainNetworkDescriptor, NetworkConfig } from './ChainNetworkDescriptor'

type DescriptorOf<M extends NetworkMember> = {
  [K in ChainKey]: ChainModule<K> extends { networks: { readonly [N in M]: new (...args: never[]) => infer D } }
    ? D
    : never
}[ChainKey]
/** A descriptor for each chain or layer, in the chain's own class; null where the build or the line gives none. */
export type Networks = {
  readonly [M in NetworkMember]: ([DescriptorOf<M>] extends [never] ? ChainNetworkDescriptor : DescriptorOf<M>) | null
}

/** The member through which a chain is reached is the first of its line. */
const members = Object.values(chains).flatMap(({ name, networks }) =>
  networks.map((member) => ({ chain: name, member })),
)

export const chainOfNetwork = (member: NetworkMember): string => members.find((line) => line.member === member)!.chain

/** The class of a member's descriptors; undefined for a chain that the build doesn't support. */
export const descriptorClass = (member: NetworkMember) => registered.get(chainOfNetwork(member))?.networks?.[member]
export const networkMembers: readonly NetworkMember[] = members.map(({ member }) => member)

/** The build's own line of a chain, which leads to its real coins. */
export function builtLine(chain: string): ChainNetworkDescriptor | null {
  const line = members.find((one) => one.chain === chain)
  const Descriptor = line && descriptorClass(line.member)
  return Descriptor?.networkFromDataJson(Descriptor.networkConfigList()[0]) ?? null
}

/** A line of the build or the user, or the enciphered text in which a wallet keeps one. */
export type NetworkLines = { readonly [M in NetworkMember]?: NetworkConfig | string | null }

/** The descriptors of the app or of one wallet, each made when it is first asked for. */
export class chainNetworkSet {
  private readonly made = new Map<NetworkMember, ChainNetworkDescriptor | null>()

  /** Where this set has no line, `otherwise` answers. */
  constructor(
    private readonly lines: NetworkLines,
    private readonly otherwise?: (member: NetworkMember) => ChainNetworkDescriptor | null,
  ) {}

  descriptor(member: NetworkMember): ChainNetworkDescriptor | null {
    return this.own(member) ?? this.otherwise?.(member) ?? null
  }
  private own(member: NetworkMember): ChainNetworkDescriptor | null {
    if (!this.made.has(member)) this.made.set(member, this.make(member))
    return this.made.get(member) ?? null
  }

  private make(member: NetworkMember): ChainNetworkDescriptor | null {
    const Descriptor = descriptorClass(member)
    const line = this.lines[member]
    if (!Descriptor || !line) return null
    return typeof line === 'string' ? Descriptor.networkFromDataSource(line) : Descriptor.networkFromDataJson(line)
  }

  getNetworkOfChain(chain: string): ChainNetworkDescriptor | null {
    const main = members.find((line) => line.chain === chain)
    return main && AppConfig.isSupportChain(chain) ? this.descriptor(main.member) : null
  }

  /** The texts in which wallet records keep the lines; null where the app's line holds, which may change. */
  networkToJSON(): { [M in NetworkMember]?: string | null } {
    return Object.fromEntries(networkMembers.map((member) => [member, this.own(member)?.toString() ?? null]))
  }
}

export interface chainNetworkSet extends Networks {}
defineNetworks(chainNetworkSet.prototype, (set) => set)

/** Gives a class the getters `BtcNetwork`, `EthNetwork` … of the set that it holds. */
export function defineNetworks<T extends object>(prototype: T, setOf: (owner: T) => chainNetworkSet): void {
  for (const member of networkMembers)
    Object.defineProperty(prototype, member, {
      get(this: T) {
        return setOf(this).descriptor(member)
      },
    })
}
