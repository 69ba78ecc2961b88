import type { ChainServer } from '@app/okuwallet/settings'
import type { NetworkRecord } from '@app/okuwallet/networkConfig'
import { AppConfig } from '@core/globals'
import { Tools } from '@core/tools'
import type { ChainDataSource } from './ChainDataSource'

/** A server line, as the build, the user and the wallet records hold it. */
export type NetworkConfig = NetworkRecord
type Key = keyof NetworkConfig

export interface NetworkSource {
  readonly type: string
  /** Absent: the line is sound but has no client. */
  readonly Client?: new (descriptor: never) => ChainDataSource
  readonly needs?: readonly Key[]
  /** Sound under any network name, as a user's own node is. */
  readonly anyName?: boolean
  /** Known by its type, but never sound. */
  readonly retired?: boolean
  /** Two lines are one network when these are equal; null: never. */
  readonly same: readonly Key[] | null
}

export interface NetworkSpec {
  /** Key in the server table and among the build's pass phrases. */
  readonly list: ChainServer
  /** Accepted network names and their chain ids; null where lines have no name. */
  readonly names: Readonly<Record<string, number>> | null
  /** Keys of the stored text, in order; "?" only when set. */
  readonly keys: readonly (Key | `${Key}?`)[]
  /** By `DATA_TYPE` key. */
  readonly sources: Readonly<Record<string, NetworkSource>>
  /** Comes back from its text even when no client can be built. */
  readonly unchecked?: boolean
  /** Where the server table has no list. */
  readonly lines?: readonly NetworkConfig[]
  readonly testLines?: readonly NetworkConfig[]
}

type DescriptorClass<D extends ChainNetworkDescriptor> = (new (config: NetworkConfig) => D) & {
  readonly spec: NetworkSpec
}

const NO_CHAIN_ID = -99
/** Bitcoin SV and Dogecoin have the latter. */
const MAIN_NETWORKS = ['Mainnet', 'livenet']

const passPhrase = ({ list }: NetworkSpec) => Tools.keyOf(AppConfig.Settings.passPhrases[list])

/** Which network a chain runs on and through which source it is reached. Never changes. */
export abstract class ChainNetworkDescriptor {
  static readonly spec: NetworkSpec

  readonly Network: ChainDataSource | null

  constructor(readonly config: NetworkConfig) {
    const Client = this.isParametersCorrect ? this.source!.Client : undefined
    this.Network = Client ? new Client(this as never) : null
  }

  get spec(): NetworkSpec {
    return (this.constructor as typeof ChainNetworkDescriptor).spec
  }
  private get source(): NetworkSource | undefined {
    return Object.values(this.spec.sources).find(({ type }) => type === this.config.type)
  }

  get NetworkName(): string {
    return this.config.network ?? ''
  }
  get SourceType(): string {
    return this.config.type ?? ''
  }
  get ApiUrl(): string | readonly string[] | undefined {
    return this.config.url ?? this.config.apiUrl ?? this.config.apiUrls
  }
  /** The same network through each server alone. Reads race the servers of a line, so one that lies can speak for all. */
  get eachServer(): readonly this[] {
    const { ApiUrl, config } = this
    if (typeof ApiUrl !== 'object' || ApiUrl.length < 2) return [this]
    const Descriptor = this.constructor as new (config: NetworkConfig) => this
    const member = config.url ? 'url' : 'apiUrl'
    return ApiUrl.map((server) => new Descriptor({ ...config, [member]: [server] }))
  }
  get SourceConfig(): unknown {
    return this.config.sourceConfig
  }
  get BrowserUrl(): string | undefined {
    return this.config.browserUrl
  }
  get RpcUrl(): string | undefined {
    return this.config.rpcUrl
  }
  get ApiKeys(): string | undefined {
    return this.config.apiKey
  }
  get SearchUrl(): string | undefined {
    return this.config.searchUrl
  }
  get ChainID(): number {
    return this.spec.names?.[this.NetworkName] ?? NO_CHAIN_ID
  }

  /** Neither a test network nor, behind a user's own node, another chain. */
  get isMainNetwork(): boolean {
    return !this.spec.names || MAIN_NETWORKS.includes(this.NetworkName)
  }

  get isParametersCorrect(): boolean {
    const { source } = this
    const { names } = this.spec
    if (!source || source.retired) return false
    if (names && !source.anyName && !Object.hasOwn(names, this.NetworkName)) return false
    return (source.needs ?? []).every((key) => !!this.config[key])
  }

  toJSON(): NetworkConfig | null {
    const { keys, unchecked } = this.spec
    if (!unchecked && !this.isParametersCorrect) return null
    const entries = keys.map((key) => [
      key.replace('?', ''),
      this.config[key.replace('?', '') as Key],
      key.endsWith('?'),
    ])
    return Object.fromEntries(entries.filter(([, value, optional]) => value || !optional))
  }

  /** The enciphered text in which a wallet keeps it; null for a line that is not sound. */
  toString(): string | null {
    return this.isParametersCorrect ? Tools.AESEncrypt(JSON.stringify(this.toJSON()), passPhrase(this.spec)) : null
  }

  isSameNetwork(other: ChainNetworkDescriptor | null | undefined): boolean {
    const same = this.source?.same
    if (!other || !same) return false
    return same.every((key) => JSON.stringify(this.config[key]) === JSON.stringify(other.config[key]))
  }

  /** Whether both lead to the same coins. Two lines named "Custom" may serve different chains. */
  servesSameChain(other: ChainNetworkDescriptor | null | undefined): boolean {
    return this.NetworkName === other?.NetworkName && (this.NetworkName !== 'Custom' || this.isSameNetwork(other))
  }

  static get DATA_TYPE(): Readonly<Record<string, string>> {
    return Object.fromEntries(Object.entries(this.spec.sources).map(([key, { type }]) => [key, type]))
  }

  static networkFromDataJson<D extends ChainNetworkDescriptor>(
    this: DescriptorClass<D>,
    config: NetworkConfig | null | undefined,
  ): D | null {
    const descriptor = config ? new this(config) : null
    return descriptor?.Network ? descriptor : null
  }

  static networkFromDataSource<D extends ChainNetworkDescriptor>(
    this: DescriptorClass<D>,
    text: string | null | undefined,
  ): D | null {
    const config = text ? Tools.JSONParse<NetworkConfig>(Tools.AESDecrypt(text, passPhrase(this.spec))) : null
    const descriptor = config ? new this(config) : null
    return descriptor?.Network || this.spec.unchecked ? descriptor : null
  }

  static networkNameForChainID(id: number): string | null {
    return Object.entries(this.spec.names ?? {}).find(([, known]) => known === id && id !== NO_CHAIN_ID)?.[0] ?? null
  }

  static networkConfigList(): readonly NetworkConfig[] {
    return AppConfig.NetworkConfig[this.spec.list] ?? this.spec.lines ?? []
  }
  static defaultTestNetworkList(): readonly NetworkConfig[] {
    return this.spec.testLines ?? []
  }
}
