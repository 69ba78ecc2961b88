import { AppConfig, StoreMgr } from '@core/globals'
import { HttpRequestBase } from '@core/httpRequest'
import type { NetworkMember } from '../chain/chains'
import type { ChainNetworkDescriptor, NetworkConfig } from '../network/ChainNetworkDescriptor'
import { descriptorClass, networkMembers } from '../network/chainNetworkSet'

const STORE_KEY = 'GlobalBlockchainNetworkConfig'

type Lines = { [M in NetworkMember]?: readonly NetworkConfig[] }
type Selection = { [M in NetworkMember]?: NetworkConfig }
interface Stored {
  readonly SelectConfig?: Selection
  readonly NetworkList?: Lines & { readonly updateTime?: number | string }
}
/** What the update service answers. */
interface ListReply {
  readonly Reset?: boolean
  readonly UpdateTime?: number | string
  readonly Bitcoin?: readonly NetworkConfig[]
  readonly Ethereum?: readonly NetworkConfig[]
}

/** The server lines that the app may use, and the chosen one of each chain. */
export class networkConfigMgr extends HttpRequestBase {
  private configs: Lines = {}
  /** The chosen lines. */
  NetworkConfig: Selection = {}
  updateTime: number | string | null = null

  constructor() {
    super()
    this.initLocalNetworkConfigList()
  }

  initLocalNetworkConfigList(): void {
    this.configs = Object.fromEntries(
      networkMembers.map((member) => [member, descriptorClass(member)?.networkConfigList() ?? []]),
    )
    this.NetworkConfig = Object.fromEntries(networkMembers.map((member) => [member, this.configs[member]?.[0]]))
  }

  /** Resolves with the chosen lines when a stored choice was applied. After an update of the app it is dropped. */
  async loadConfigFromLocalStore(versionChanged = false): Promise<Selection | null> {
    if (versionChanged) {
      await this._removeConfigFromDB()
      return null
    }
    return (await this._loadConfigFromDB()) ? this.NetworkConfig : null
  }

  private async _loadConfigFromDB(): Promise<boolean> {
    try {
      const text = await StoreMgr.AppAsyncStore.load({ key: STORE_KEY })
      const { SelectConfig, NetworkList } = JSON.parse(text) as Stored
      Object.assign(this.NetworkConfig, SelectConfig)
      if (NetworkList) this.updateLocalNetworkList(NetworkList)
      return true
    } catch {
      return false // nothing stored, or unreadable: the build's lines hold
    }
  }

  private updateLocalNetworkList({ updateTime, ...lists }: NonNullable<Stored['NetworkList']>): void {
    Object.assign(this.configs, lists)
    this.updateTime = updateTime ?? null
  }

  private _saveConfigToDB(): void {
    const stored: Stored = {
      SelectConfig: this.NetworkConfig,
      NetworkList: { ...this.configs, ...(this.updateTime ? { updateTime: this.updateTime } : {}) },
    }
    StoreMgr.AppAsyncStore.save({ key: STORE_KEY, data: JSON.stringify(stored) }).catch((error: unknown) =>
      console.error('save network config error: ', error),
    )
  }

  private async _removeConfigFromDB(): Promise<void> {
    await StoreMgr.AppAsyncStore.remove({ key: STORE_KEY })
  }

  /** Asks the service for newer Bitcoin and Ethereum lines. Compare `updateTime` to see whether any came. */
  async updateNetworkList(): Promise<this> {
    const url = AppConfig.updateNetworkListUrl
    if (!url) throw new Error('No network update url')
    const reply = await new Promise<ListReply>((resolve, reject) =>
      this.pushRequest<ListReply>({
        model: 'GET',
        url,
        callback: ({ error, msg, data }) => (error ? reject(new Error(msg)) : resolve(data)),
      }),
    )
    if (reply.Reset === true) {
      this.initLocalNetworkConfigList()
      await this._removeConfigFromDB()
    } else if (!reply.UpdateTime) {
      throw new Error('Receive data but not correct format')
    } else if (reply.UpdateTime !== this.updateTime) {
      const { UpdateTime: updateTime, Bitcoin: BtcNetwork, Ethereum: EthNetwork } = reply
      this.updateLocalNetworkList({ updateTime, ...(BtcNetwork && { BtcNetwork }), ...(EthNetwork && { EthNetwork }) })
      this._saveConfigToDB()
    }
    return this
  }

  /** The lines of a chain or layer that a user may choose from. */
  lines(member: NetworkMember): ChainNetworkDescriptor[] {
    const Descriptor = descriptorClass(member)
    if (!Descriptor) return []
    return (this.configs[member] ?? []).flatMap((config) => Descriptor.networkFromDataJson(config) ?? [])
  }

  /** Makes a line the app's own. The facade's networks follow it through `select` there. */
  select(member: NetworkMember, line: ChainNetworkDescriptor): void {
    this.NetworkConfig[member] = line.config
    this._saveConfigToDB()
  }
}
