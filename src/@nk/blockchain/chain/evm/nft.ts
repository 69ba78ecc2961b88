import type { BigNumber } from '@core/bigNumber'
import { AppConfig } from '@core/globals'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import { BlockchainTransaction } from '../../coin/BlockchainTransaction'
import { type Source, take } from '../../model'
import type { Abi } from '../Chain'
import { kindNameOfCoin } from '../supportedCoins'
import type { EvmServerClient } from './client'
import type { LineOwner } from './EvmChain'
import { metadataWork, textOfMaker } from './metadata'
import {
  type NftTransfer,
  NorvikDAduriRC1155TokenABI,
  NorvikDAduriRC721TokenABI,
  type TransactionNorvikDAduriNftApproval,
  TransactionNorvikDAduriRC1155,
  TransactionNorvikDAduriRC721,
} from './nftTx'
import type { nftHistoryInfo } from './rows'
import { NorvikDAduriToken } from './token'

type NftRecord = NewRecord<'CoinERC1155Mgr'>
export type NftHistoryRow = ReturnType<typeof nftHistoryInfo>

/** What an NFT shows of its metadata record under the same names. */
const views = [
  'MetaData',
  'Description',
  'Attributes',
  'ExternalUrl',
  'YoutubeUrl',
  'BackgroundColor',
  'ImageUrl',
  'ImageData',
  'HttpImageUrl',
  'AccessibleImageUrl',
  'AccessibleBackgroundColor',
  'AnimationUrl',
  'HttpAnimationUrl',
  'AccessibleAnimationUrl',
] as const
export interface NorvikDAduriNFTokenBase extends Readonly<Pick<metadataWork, (typeof views)[number]>> {}

const ID_ENDING = /0x\{id\}$/

/** Compares origins too: another host's name may begin with the marketplace's. */
function isAtMarketplace(url: string): boolean {
  const base = AppConfig.Settings.nft.marketplaceApi
  return !!base && url.startsWith(base) && URL.canParse(url) && new URL(url).origin === new URL(base).origin
}

/** One token of one contract, held by one address of a wallet. */
export abstract class NorvikDAduriNFTokenBase extends NorvikDAduriToken<NftRecord, NftTransfer> {
  /** Null until `checkContractName` has read it. */
  declare ContractName: string | null
  declare TokenUrl: string | null
  /** When it reached the holder, in the data server's unit. */
  declare CollectTime: number | undefined
  declare isManuallyAdd: boolean
  /** Its contract last named another holder. Never stored. */
  declare hasLeft: boolean
  /** What has been read of its changes of hands, newest first. */
  declare NftHistorys: NftHistoryRow[]
  declare protected metadata: metadataWork

  abstract get ContractABI(): Abi
  /** The base of the chain's class of its transfers. */
  abstract get Transfer(): abstract new () => NftTransfer
  abstract checkTokenUrl(): Promise<string>
  /** Asks the contract whether the holder's address still has it. */
  abstract checkIsOwned(): Promise<boolean>
  /** The same, and notes it for the list. */
  async refreshIsOwned(): Promise<boolean> {
    const isOwned = await this.checkIsOwned()
    this.hasLeft = !isOwned
    return isOwned
  }

  protected override setDefaults(): void {
    super.setDefaults()
    Object.assign(this, { ContractName: null, TokenUrl: null, isManuallyAdd: false, hasLeft: false, NftHistorys: [] })
    this.metadata = new metadataWork()
  }
  /** `TokenID` stays as it came, decimal or hexadecimal. */
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as NorvikDAduriNFTokenBase, source, 'TokenID', 'TokenUrl')
    if (source.ContractAddress) this.ContractAddress = this.toMachineAddress(String(source.ContractAddress))
    if (typeof source.CollectTime === 'number') this.CollectTime = source.CollectTime
    if (source.isManuallyAdd) this.isManuallyAdd = true
    this.takeMetadata(source.MetaData ? Object(source.MetaData) : source)
  }
  private takeMetadata(values: Source): void {
    this.metadata.updateTokenMetadata(values)
    this.Name = this.metadata.Name
  }

  override get isNorvikDAduriNFToken() {
    return true
  }
  get isNorvikDAduriRC721Token(): boolean {
    return this.Transfer === TransactionNorvikDAduriRC721
  }
  get isNorvikDAduriRC1155Token(): boolean {
    return this.Transfer === TransactionNorvikDAduriRC1155
  }
  protected override get lineOwner(): LineOwner {
    return this.chain.runsIn.nft ?? super.lineOwner
  }
  override get Nonce(): number {
    return this.GasToken?.Nonce ?? 0
  }
  override get TxType(): string | null {
    const kinds = Object.entries(this.chain.transactions ?? {})
    return kinds.find(([, [, Class]]) => Class?.prototype instanceof this.Transfer)?.[0] ?? null
  }
  /** "ERC-721" for "ERC721". */
  get ShowContract(): string {
    return (this.Contract ?? '').replace(/\d/, '-$&')
  }
  isSameToken({ Contract, ContractAddress, TokenID }: NorvikDAduriNFTokenBase): boolean {
    const isSameContract = Contract === this.Contract && Tools.isSameAddress(ContractAddress, this.ContractAddress)
    return isSameContract && Tools.isSameNumber(TokenID ?? '', this.TokenID ?? '')
  }

  // The contract

  protected async askContract(methodName: string, values: unknown[], address = this.ContractAddress): Promise<unknown> {
    if (!address) throw new Error('ContractAddress === null || TokenID === null')
    const [answer] = await this.callAbiMethod({
      toContractAddress: address,
      abiList: this.ContractABI,
      methodName,
      values,
    })
    return answer
  }
  protected async askTokenUrl(methodName: string): Promise<string> {
    const url = await this.askContract(methodName, [this.TokenID])
    if (!url) throw new Error('empty uri')
    return String(url)
  }
  /** Only a contract of the class's standard answers. */
  hasTokenUrl(): Promise<boolean> {
    return this.checkTokenUrl().then(Boolean, () => false)
  }
  protected withId(url: string): string {
    return url.replace(ID_ENDING, () => `0x${Tools.numberToHexStr(this.TokenID!)}`)
  }
  /** The address of the metadata, with the id where the standard has a place for it. */
  protected filledIn(url: string): string {
    return url
  }
  async checkContractName(): Promise<string> {
    const name = await this.askContract('name', [])
    if (!name) throw new Error('empty name')
    return (this.ContractName = textOfMaker(name)!)
  }
  async checkApproved(operator: string): Promise<boolean> {
    return !!(await this.askContract('isApprovedForAll', [this.Address, operator]))
  }

  // Metadata

  /**
   * Reads the metadata and stores the NFT. One whose metadata can't be had keeps what it knows, or is named after its
   * contract: its holder must still be able to send it.
   */
  async getMetadata(url = this.TokenUrl): Promise<this> {
    try {
      const needsKey = url && ID_ENDING.test(url) && isAtMarketplace(url)
      if (needsKey)
        await this.metadata.getMetadata(this.withId(url), { 'X-API-KEY': AppConfig.Settings.nft.marketplaceKey })
      else await this.metadata.getMetadata(url && this.filledIn(url))
      this.Name = this.metadata.Name
    } catch {
      if (this.Name) return this
      const Name = this.nameAfter(url ? await this.checkContractName().catch(() => null) : null)
      this.takeMetadata({ Name, Description: Name })
    }
    this.saveToDataBase()
    return this
  }
  private nameAfter(contractName: string | null): string {
    return `${contractName ?? this.ContractAddress} #${this.TokenID}`
  }
  downloadShowImage(...request: Parameters<metadataWork['downloadShowImage']>): void {
    this.metadata.downloadShowImage(...request)
  }

  // History

  private get server(): EvmServerClient {
    if (!this.client || !('getNftTokenHistorysList' in this.client)) throw new Error('Network === null')
    return this.client as EvmServerClient
  }
  private get query() {
    const { ContractAddress: contract, TokenID: tokenId } = this
    if (!contract || !tokenId) throw new Error('ContractAddress === null || TokenID === null')
    return { contract, tokenId }
  }
  async getNftTokenHistorysList(size?: number): Promise<NftHistoryRow[]> {
    const { query, server } = this
    const rows = await this.ask<NftHistoryRow[]>((callback) =>
      server.getNftTokenHistorysList({ ...query, size }, callback),
    )
    return (this.NftHistorys = rows.toSorted(BlockchainTransaction.sortCompare))
  }
  /** Resolves with all rows read so far. */
  async getMoreNftTokenHistorysList(): Promise<NftHistoryRow[]> {
    const { query, server, NftHistorys: held } = this
    const next = { ...query, lastNft: held.at(-1) }
    const rows = await this.ask<NftHistoryRow[]>((callback) => server.getMoreNftTokenHistorysList(next, callback))
    return (this.NftHistorys = [...held, ...rows].toSorted(BlockchainTransaction.sortCompare))
  }
  /** The transaction of a row of the history. It isn't stored. */
  async getNFTTransactionDetail(hash: string): Promise<NftTransfer> {
    if (!hash) throw new Error('txHash === null')
    const { client } = this
    if (!client) throw new Error('Network === null')
    const info = await this.ask<object | null>((callback) => client.getTransaction(hash, callback))
    const transfer = info && this.newTransaction({ ...info })
    if (!transfer) throw new Error('txInfo is error')
    return transfer
  }

  // Transactions

  override newTransaction(source: Source = {}): NftTransfer | null {
    return super.newTransaction({ ...source, ContractAddress: this.ContractAddress, TokenID: this.TokenID })
  }
  /** The transfer of either standard. The price is in gwei. */
  createTransfer(
    to: string,
    amount: BigNumber.Value,
    gasPrice: BigNumber.Value,
    gasLimit: BigNumber.Value,
    nonce?: number | null,
  ): NftTransfer | null {
    const fields = this.newTransactionFields(to, amount, gasPrice, gasLimit, nonce ?? null)
    return fields && this.newTransaction(fields)
  }
  /** Take nonce and fee by `updatePreSendInfos` before signing. */
  createApprovalTransaction(AuthorizeAddress: string): TransactionNorvikDAduriNftApproval | null {
    if (!this.isValidatdAduriAddress(AuthorizeAddress)) return null
    const { ContractAddress, Address: FromAddress } = this
    const parties = { FromAddress, ToAddress: ContractAddress, ContractAddress, AuthorizeAddress }
    return this.newOfChain('NftApproval', { ...parties, Time: Date.now(), isLocalSendTx: true })
  }

  // The record

  override get DBKey(): string | null {
    const { ContractAddress, TokenID, Address, WalletID } = this
    return ContractAddress && Address && WalletID ? `${ContractAddress}#${TokenID}-${Address}@${WalletID}` : null
  }
  protected override get kindName(): string | null {
    return kindNameOfCoin(this)
  }
  override removeFromDataBase(): boolean {
    void this.metadata.cleanCacheFile()
    return super.removeFromDataBase()
  }
  protected override record(): NftRecord | null {
    const common = this.commonRecord()
    const { DBKey: CompositeKey, ContractAddress, TokenID, TokenUrl, CollectTime, isManuallyAdd } = this
    if (!common || !CompositeKey || !ContractAddress || !TokenID) return null
    const Attributes = this.Attributes ? JSON.stringify(this.Attributes) : null
    const described = { ...this.MetaData, Name: this.Name || this.nameAfter(null), Attributes }
    return { ...common, ...described, CompositeKey, ContractAddress, TokenID, TokenUrl, CollectTime, isManuallyAdd }
  }
  /** The record knows the metadata better than a list does. The count and the time of a new list stay. */
  override loadFromDataBase(key: string): boolean {
    const { CollectTime, _BalanceCache } = this
    const isFound = super.loadFromDataBase(key)
    if (CollectTime !== undefined) this.CollectTime = CollectTime
    if (_BalanceCache !== '0') this._BalanceCache = _BalanceCache
    return isFound
  }
  /** Takes what a new list says of it. */
  takeListed({ CollectTime, _BalanceCache, hasLeft }: NorvikDAduriNFTokenBase): this {
    return Object.assign(this, { CollectTime, _BalanceCache, hasLeft })
  }
  override migrationInfo(): object {
    const { WalletID, Address, ContractAddress, TokenID } = this
    return { WalletID, Address, ContractAddress, TokenID }
  }
}
for (const view of views)
  Object.defineProperty(NorvikDAduriNFTokenBase.prototype, view, {
    get(this: { metadata: metadataWork }) {
      return this.metadata[view]
    },
  })

/** Each token has one owner. */
export class NorvikDAduriRC721Token extends NorvikDAduriNFTokenBase {
  /** As the contract last answered. Never stored. */
  declare OwnerAddress: string | null

  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    this.OwnerAddress = source.OwnerAddress ? String(source.OwnerAddress) : this.Address
  }
  get ContractABI(): Abi {
    return NorvikDAduriRC721TokenABI
  }
  get Transfer() {
    return TransactionNorvikDAduriRC721
  }

  async checkTokenUrl(): Promise<string> {
    return (this.TokenUrl = await this.askTokenUrl('tokenURI'))
  }
  /** The call names no amount. */
  protected override unitsMovedBy(): string {
    return '1'
  }
  checkIsRC721(): Promise<boolean> {
    return this.hasTokenUrl()
  }
  async checkTokenIdOwner(tokenId: string | null, contractAddress: string | null): Promise<string> {
    const owner = Tools.addHexHeader(String(await this.askContract('ownerOf', [tokenId], contractAddress)))
    if (!this.isValidatdAduriAddress(owner)) throw new Error('Get null owner address')
    return (this.OwnerAddress = owner)
  }
  checkOwner(): Promise<string> {
    return this.checkTokenIdOwner(this.TokenID, this.ContractAddress)
  }
  async checkIsOwned(): Promise<boolean> {
    return Tools.isSameAddress(await this.checkOwner(), this.Address)
  }
  /** How many tokens of the contract the holder has. */
  async ownedNumber(): Promise<string> {
    return String(await this.askContract('balanceOf', [this.Address]))
  }

  /** A nonce of 0 stands for the gas coin's. */
  override createNewTransaction(
    to: string,
    gasPrice: BigNumber.Value,
    gasLimit: BigNumber.Value = 0,
    nonce?: BigNumber.Value,
  ) {
    return this.createTransfer(to, 0, gasPrice, gasLimit, Number(nonce) || null)
  }
}

/** Of each token there are several: `Balance` says how many the holder has. */
export class NorvikDAduriRC1155Token extends NorvikDAduriNFTokenBase {
  get ContractABI(): Abi {
    return NorvikDAduriRC1155TokenABI
  }
  get Transfer() {
    return TransactionNorvikDAduriRC1155
  }

  async checkTokenUrl(): Promise<string> {
    return (this.TokenUrl = this.withId(await this.askTokenUrl('uri')))
  }
  checkIsRC1155(): Promise<boolean> {
    return this.hasTokenUrl()
  }
  /** With 64 digits, as ERC-1155 has it. */
  protected override filledIn(url: string): string {
    return this.withId(url).replaceAll('{id}', Tools.numberToHexStr(this.TokenID!).padStart(64, '0'))
  }
  async ownedNumber(): Promise<string> {
    return (this._BalanceCache = String(await this.askContract('balanceOf', [this.Address, this.TokenID])))
  }
  override getBalance(): Promise<string> {
    return this.ownedNumber()
  }
  async checkIsOwned(): Promise<boolean> {
    return (await this.ownedNumber()) !== '0'
  }

  /** A nonce of 0 stands for the gas coin's. */
  override createNewTransaction(
    to: string,
    amount: BigNumber.Value,
    gasPrice: BigNumber.Value = 0,
    gasLimit: BigNumber.Value = 0,
    nonce?: string | number | null,
  ) {
    return this.createTransfer(to, amount, gasPrice, gasLimit, Number(nonce) || null)
  }
  override migrationInfo(): object {
    return { ...super.migrationInfo(), Balance: this._BalanceCache }
  }
}
