import { AppConfig, RedEvave, StoreMgr } from '@core/globals'
import { HttpRequestBase } from '@core/httpRequest'
import { Tools } from '@core/tools'
import type { NetworkMember } from '../chain/chains'
import type { WalletAccount } from '../wallet/WalletAccount'
import type { ChainNetworkDescriptor, NetworkConfig } from '../network/ChainNetworkDescriptor'
import { chainNetworkSet, chainOfNetwork, descriptorClass, networkMembers } from '../network/chainNetworkSet'

const STORE_KEY = 'GlobalBlockchainNetworkConfig'
const CUSTOM_KEY = 'CustomBlockchainNetworks' // kept when an update of the app drops the choice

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

const builtLists = (): Lines =>
  Object.fromEntries(networkMembers.map((member) => [member, descriptorClass(member)?.networkConfigList() ?? []]))

/** The shared accounts go by the app's lines. Nothing that is known of them holds where these lead to another network now. */
async function moveShared(former: chainNetworkSet): Promise<void> {
  const { Blockchain, WalletMgr } = RedEvave
  const moved = WalletMgr.MultisigAccounts.filter(({ BelongToChain: chain }) => {
    const left = former.getNetworkOfChain(chain)
    return left && !left.servesSameChain(Blockchain.getNetworkOfChain(chain))
  })
  if (moved.length > 0) await StoreMgr.readHistories()
  for (const account of moved) account.startAnew()
  await StoreMgr.flushed()
}

/** The server lines that the app may use, and the chosen one of each chain. */
export class networkConfigMgr extends HttpRequestBase {
  private configs: Lines = {}
  private custom: Lines = {}
  /** The app's lines: the chosen ones, and the build's first where nobody chose. */
  NetworkConfig: Selection = {}
  /** All that is stored, so the others follow the build. */
  private chosen: Selection = {}
  /** What an update of the app has dropped. */
  private dropped: Selection | null = null
  updateTime: number | string | null = null

  constructor() {
    super()
    this.initLocalNetworkConfigList()
  }

  initLocalNetworkConfigList(): void {
    this.configs = builtLists()
    this.chosen = {}
    this.NetworkConfig = Object.fromEntries(networkMembers.map((member) => [member, this.configs[member]?.[0]]))
  }

  /** Resolves with the chosen lines when a stored choice was applied. After an update of the app it is dropped. */
  async loadConfigFromLocalStore(versionChanged = false): Promise<Selection | null> {
    const custom = await StoreMgr.AppAsyncStore.load({ key: CUSTOM_KEY }).catch(() => null)
    this.custom = Tools.JSONParse<Lines>(custom) ?? {}
    if (versionChanged) {
      const text = await StoreMgr.AppAsyncStore.load({ key: STORE_KEY }).catch(() => null)
      this.dropped = Tools.JSONParse<Stored>(text)?.SelectConfig ?? {}
      return null
    }
    return (await this._loadConfigFromDB()) ? this.NetworkConfig : null
  }

  /** Once the accounts are there. Until they are moved the dropped choice stays stored: the app may end before. */
  async leaveDropped(): Promise<void> {
    const { dropped } = this
    if (!dropped) return
    await moveShared(new chainNetworkSet(dropped))
    this.dropped = null
    await this._saveConfigToDB()
  }

  private async _loadConfigFromDB(): Promise<boolean> {
    try {
      const text = await StoreMgr.AppAsyncStore.load({ key: STORE_KEY })
      const { SelectConfig, NetworkList } = JSON.parse(text) as Stored
      this.chosen = { ...SelectConfig }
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

  private _saveConfigToDB(): Promise<void> {
    const stored: Stored = {
      SelectConfig: this.chosen,
      // The build's own lists may change with its next version: only the service's are kept
      ...(this.updateTime && { NetworkList: { ...this.configs, updateTime: this.updateTime } }),
    }
    return save(STORE_KEY, stored)
  }

  private async _removeConfigFromDB(): Promise<void> {
    await StoreMgr.AppAsyncStore.remove({ key: STORE_KEY })
  }

  /** Asks the service for newer Bitcoin and Ethereum lines. `updateTime` tells whether any came. */
  async updateNetworkList(): Promise<this> {
    const url = AppConfig.updateNetworkListUrl
    if (!url) throw new Error('No network update url')
    const reply = await new Promise<ListReply>((resolve, reject) =>
      this.pushRequest<ListReply | null>({
        model: 'GET',
        url,
        callback: ({ error, msg, data }) => (error ? reject(new Error(msg)) : resolve(data ?? {})),
      }),
    )
    if (reply.Reset === true) {
      this.initLocalNetworkConfigList()
      this.updateTime = null
      const former = RedEvave.Blockchain.Network
      this.applySelection()
      await moveShared(former)
      await this._removeConfigFromDB()
    } else if (!reply.UpdateTime || ![reply.Bitcoin, reply.Ethereum].every((list) => Array.isArray(list ?? []))) {
      throw new Error('Receive data but not correct format')
    } else if (reply.UpdateTime !== this.updateTime) {
      const { UpdateTime: updateTime, Bitcoin: BtcNetwork, Ethereum: EthNetwork } = reply
      this.updateLocalNetworkList({
        updateTime,
        ...(BtcNetwork && { BtcNetwork }),
        ...(EthNetwork && { EthNetwork }),
      })
      await this._saveConfigToDB()
    }
    return this
  }

  /** The lines of a chain or layer that a user may choose from. */
  lines(member: NetworkMember): ChainNetworkDescriptor[] {
    return descriptors(member, this.configs[member])
  }
  /** The lines that users added: for all wallets. */
  customLines(member: NetworkMember): ChainNetworkDescriptor[] {
    return descriptors(member, this.custom[member])
  }
  /** False for a line that no client can be built from. */
  addCustomLine(member: NetworkMember, config: NetworkConfig): boolean {
    if (descriptors(member, [config]).length === 0) return false
    this.custom[member] = [...(this.custom[member] ?? []), config]
    void save(CUSTOM_KEY, this.custom)
    return true
  }
  deleteCustomLine(member: NetworkMember, line: ChainNetworkDescriptor): void {
    const others = this.customLines(member).filter((custom) => !custom.isSameNetwork(line))
    this.custom[member] = others.map(({ config }) => config)
    void save(CUSTOM_KEY, this.custom)
  }

  /** The wallets that hold a coin of the member's chain. */
  walletsOn(member: NetworkMember): WalletAccount[] {
    const chain = chainOfNetwork(member)
    return RedEvave.WalletMgr.WalletAccounts.filter(({ HoldingChainCoin }) =>
      HoldingChainCoin.some(({ BelongToChain }) => BelongToChain === chain),
    )
  }
  isUsedByWallet(member: NetworkMember, line: ChainNetworkDescriptor): boolean {
    return RedEvave.WalletMgr.WalletAccounts.some((wallet) => wallet[member]?.isSameNetwork(line))
  }

  /**
   * Makes a line the app's own. Settles when it is saved, after the same task's changes in the wallets: else a kill
   * could leave a wallet on the new network with data of the former one.
   */
  async select(member: NetworkMember, line: ChainNetworkDescriptor): Promise<void> {
    this.NetworkConfig[member] = this.chosen[member] = line.config
    this.applySelection()
    await StoreMgr.flushed().then(
      () => this._saveConfigToDB(),
      () => {}, // the change of the wallets rejects, too
    )
  }
  private applySelection(): void {
    RedEvave.Blockchain.Network = new chainNetworkSet(this.NetworkConfig)
  }
}

function save(key: string, value: object): Promise<void> {
  return StoreMgr.AppAsyncStore.save({ key, data: JSON.stringify(value) }).catch((error: unknown) =>
    console.error('save network config error: ', error),
  )
}

function descriptors(member: NetworkMember, configs: readonly NetworkConfig[] = []): ChainNetworkDescriptor[] {
  const Descriptor = descriptorClass(member)
  if (!Descriptor || !Array.isArray(configs)) return []
  return configs.flatMap((config: NetworkConfig) => Descriptor.networkFromDataJson(config) ?? [])
}
