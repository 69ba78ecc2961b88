import type { NewRecord } from '@store/storeMgr'
import { type Source, take } from '../../model'
import type { Abi } from '../Chain'
import { formatTokenValue, type ValueRecord } from '../units'
import { method } from './abi'
import { NorvikDAduriContractTransaction, PassingCall } from './contractTx'
import type { NorvikDAduriNFTokenBase } from './nft'

const common = [
  method('name', '', 'string', true),
  method('isApprovedForAll', 'address owner, address operator', 'bool', true),
]
export const NorvikDAduriRC721TokenABI: Abi = [
  ...common,
  method('ownerOf', 'uint256 id', 'address', true),
  method('balanceOf', 'address owner', 'uint256', true),
  method('tokenURI', 'uint256 id', 'string', true),
  method('safeTransferFrom', 'address from, address to, uint256 id', ''),
]
export const NorvikDAduriRC1155TokenABI: Abi = [
  ...common,
  method('uri', 'uint256 id', 'string', true),
  method('balanceOf', 'address owner, uint256 id', 'uint256', true),
  method('safeTransferFrom', 'address from, address to, uint256 id, uint256 value, bytes data', ''),
  method('setApprovalForAll', 'address operator, bool approved', ''),
]

type TransferRecord = NewRecord<'TransactionERC721Mgr'>

/** The transfer of an NFT of either standard. */
export abstract class NftTransfer extends NorvikDAduriContractTransaction<TransferRecord> {
  declare Coin: NorvikDAduriNFTokenBase | null
  declare TokenID: string | null

  override get isNFTTransaction(): boolean {
    return true
  }
  protected override setDefaults(): void {
    super.setDefaults()
    this.TokenID = null
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as NftTransfer, source, 'TokenID')
  }

  /** What the chain's class of such NFTs knows. A transfer that an outside signer brings has no coin yet. */
  private get kind(): NorvikDAduriNFTokenBase | undefined {
    const kinds: NorvikDAduriNFTokenBase[] = Object.values(this.chain.nfts ?? {}).map(([, Class]) => Class.prototype)
    return kinds.find(({ Transfer }) => this instanceof Transfer)
  }
  get Contract(): string | null {
    return this.kind?.Contract ?? null
  }
  override AmountString(): ValueRecord {
    return formatTokenValue(this.Amount, 0)
  }

  protected override get stores() {
    return this.kind?.stores
  }
  protected override get recordForms(): object {
    return { TokenName: this.Coin?.Name ?? null }
  }
}

export class TransactionNorvikDAduriRC721 extends NftTransfer {
  get isNorvikDAduriRC721Tx(): boolean {
    return true
  }
  protected override get ContractABI(): Abi {
    return NorvikDAduriRC721TokenABI
  }
  override encodeContractData(): string {
    const values = [this.FromAddress, this.ToAddress, this.TokenID]
    return super.encodeContractData() ?? this.encodeMethod('safeTransferFrom', values)
  }
}

export class TransactionNorvikDAduriRC1155 extends NftTransfer {
  get isNorvikDAduriRC1155Tx(): boolean {
    return true
  }
  protected override get ContractABI(): Abi {
    return NorvikDAduriRC1155TokenABI
  }
  override encodeContractData(): string {
    const values = [this.FromAddress, this.ToAddress, this.TokenID, this.Amount, '0x']
    return super.encodeContractData() ?? this.encodeMethod('safeTransferFrom', values)
  }
}

/** Lets an operator move all of the holder's NFTs of one contract. The call is the same in both standards. */
export abstract class TransactionNorvikDAduriNftApproval extends PassingCall {
  declare AuthorizeAddress: string | null

  protected override setDefaults(): void {
    super.setDefaults()
    this.AuthorizeAddress = null
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as TransactionNorvikDAduriNftApproval, source, 'AuthorizeAddress')
    this.GasLimit = '400000'
  }
  abstract override get TxType(): string
  protected override get ContractABI(): Abi {
    return NorvikDAduriRC1155TokenABI
  }
  override encodeContractData(): string {
    return super.encodeContractData() ?? this.encodeMethod('setApprovalForAll', [this.AuthorizeAddress, true])
  }
}
