import type { NewRecord } from '@store/storeMgr'
import { type Source, type Store, StoredModel, take } from '../../model'
import type { Chain } from '../Chain'
import { storeNamed } from './EvmChain'

type Catalogued = NewRecord<'SupportERC20TokenMgr'>

/** What a token without a symbol or a name goes by: "ERC20Token" and "ERC20 Token", on test chains with " Test". */
export const unnamedSymbol = (standard: string): string => standard.replace(/^\S+/, '$&Token')
export const unnamedTitle = (standard: string): string => standard.replace(/^\S+/, '$& Token')

/** What the registry tells a class of its chain. */
export interface SupportNorvikDAduriRC20Token {
  readonly chain: Chain
  readonly BelongToChain: string
  readonly Contract: string
}

/**
 * A token contract that the wallet knows beyond the build's own tables: the user added it, or an address holds it.
 * It belongs to no wallet, and every wallet on its network lists it.
 */
export class SupportNorvikDAduriRC20Token<R extends object = Catalogued> extends StoredModel<R> {
  /** Where a chain's entries start otherwise. */
  protected static readonly defaults: Partial<Pick<Catalogued, 'Name' | 'Symbol' | 'Decimal' | 'ChainID'>> = {}

  /** In the chain's machine form: the key. */
  declare ContractAddress: string | null
  declare Name: string
  declare Symbol: string
  /** −1 while unknown. */
  declare Decimal: number
  declare Icon: string
  declare IconUrl: string | null
  declare Network: string
  declare ChainID: number
  declare Origin: Catalogued['Origin']

  get isNorvikDAduriToken(): boolean {
    return true
  }

  protected override setDefaults(): void {
    this.ContractAddress = null
    this.Name = this.Symbol = unnamedSymbol(this.Contract)
    this.Decimal = -1
    this.Icon = Object.values(this.chain.icons)[0]!
    this.IconUrl = null
    this.Network = 'Mainnet'
    this.ChainID = 0
    this.Origin = null
    Object.assign(this, (this.constructor as typeof SupportNorvikDAduriRC20Token).defaults)
  }

  override initWithSourceData(source: Source<R>): void {
    take(this as SupportNorvikDAduriRC20Token, source, 'Name', 'Symbol', 'Decimal', 'Icon', 'IconUrl', 'Network')
    take(this as SupportNorvikDAduriRC20Token, source, 'Origin')
    const { ContractAddress, ChainID } = source
    if (ContractAddress) this.ContractAddress = this.storedForm(String(ContractAddress))
    if (ChainID) this.ChainID = Number(ChainID)
  }

  protected storedForm(address: string): string {
    return this.chain.util?.toMachineAddress(address) ?? address
  }
  protected shownForm(address: string | null): string | null {
    return address && (this.chain.util?.toHumanAddress(address) ?? address)
  }

  get ShowName(): string {
    return this.Name || unnamedTitle(this.Contract)
  }
  get ShowContractAddress(): string | null {
    return this.shownForm(this.ContractAddress)
  }
  /** What the token's class is built from. */
  get TokenInfo() {
    const { BelongToChain, Contract, ContractAddress, Name, Symbol, Decimal, Icon, IconUrl, Network, ChainID } = this
    return { BelongToChain, Contract, ContractAddress, Name, Symbol, Decimal, Icon, IconUrl, Network, ChainID }
  }

  override get DBKey(): string | null {
    return this.ContractAddress
  }
  protected override get store(): Store<R> | null {
    return storeNamed(this.chain.tokens?.[this.Contract]?.user)
  }
  protected override record(): R | null {
    const { ContractAddress, Name, Symbol, Decimal, Network, ChainID, Origin } = this
    if (!ContractAddress || !Symbol) return null
    const record: Catalogued = { Name, ContractAddress, Symbol, Decimal, Network, ChainID, Origin }
    return record as R
  }
}

/** A stable token of three contracts. */
export class SupportNorvikStableToken extends SupportNorvikDAduriRC20Token<NewRecord<'SupportETHStableTokenMgr'>> {
  declare Version: number
  declare ProxyContractAddress: string | null
  declare StoreContractAddress: string | null

  protected override setDefaults(): void {
    super.setDefaults()
    Object.assign(this, { Name: 'StableToken', Symbol: 'NKST', Version: 1 })
    this.ProxyContractAddress = this.StoreContractAddress = null
  }

  override initWithSourceData(source: Source): void {
    const { Icon, IconUrl, Network, ChainID } = source
    // Once it stands for a contract, nothing renames it or moves its layers
    if (this.ContractAddress) return super.initWithSourceData({ Icon, IconUrl, Network, ChainID } as Source)
    super.initWithSourceData(source)
    take(this as SupportNorvikStableToken, source, 'ProxyContractAddress', 'StoreContractAddress')
    if (source.Version) this.Version = Number(source.Version)
  }

  override get ShowName(): string {
    return this.Name || 'NK Stable Token'
  }
  get isStableToken(): boolean {
    return !!this.ProxyContractAddress && !!this.StoreContractAddress
  }
  get ShowProxyContractAddress(): string | null {
    return this.shownForm(this.ProxyContractAddress)
  }
  get ShowStoreContractAddress(): string | null {
    return this.shownForm(this.StoreContractAddress)
  }
  override get TokenInfo() {
    const { Version, ProxyContractAddress, StoreContractAddress } = this
    return { ...super.TokenInfo, Version, ProxyContractAddress, StoreContractAddress }
  }

  protected override record(): NewRecord<'SupportETHStableTokenMgr'> | null {
    const common = super.record()
    const { Version, ProxyContractAddress, StoreContractAddress } = this
    if (!common || !ProxyContractAddress || !StoreContractAddress) return null
    return { ...common, Version, ProxyContractAddress, StoreContractAddress }
  }
}
