import { Tools } from '@core/tools'
import { registered } from '../chain/registry'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { StoredModel } from '../model'
import { ofChain } from './holding'

/** What a wallet's lists know of an NFT. */
export interface NFT extends BlockChainCoin {
  /** Stays when the server's list doesn't have it. */
  readonly isManuallyAdd?: boolean
  readonly CollectTime?: number
  readonly Description?: string | null
  /** Where its picture is. */
  readonly AccessibleImageUrl?: { readonly uri: string } | null
  readonly AccessibleBackgroundColor?: string
  /** There may be several of it: `Balance` says how many. */
  readonly isNorvikDAduriRC1155Token?: boolean
}

const isSameNFT = (a: BlockChainCoin, b: BlockChainCoin) =>
  a.Contract === b.Contract &&
  Tools.isSameAddress(a.ContractAddress, b.ContractAddress) &&
  Tools.isSameNumber(a.TokenID ?? '', b.TokenID ?? '')
const isSameWithOwner = (a: BlockChainCoin, b: BlockChainCoin) =>
  isSameNFT(a, b) && Tools.isSameAddress(a.Address, b.Address)

/** The part of a wallet that holds its NFTs. Each change of the list is stored at once. */
export abstract class NFTHolder<R extends object = object> extends StoredModel<R> {
  abstract HoldingNFToken: NFT[]
  abstract saveHoldingKeys(): void

  private keep(nfts: NFT[]): void {
    this.HoldingNFToken = nfts
    this.saveHoldingKeys()
  }

  NFTsOfChain(chain: string): NFT[] {
    return ofChain(this.HoldingNFToken, chain)
  }

  /** Gives the NFT that is held already, or the new one. */
  insertNFTokenToWallet(nft: NFT | null | undefined): NFT | { readonly error: true; readonly message: string } {
    if (!nft) return { error: true, message: 'Unknown token' }
    const held = this.HoldingNFToken.find((other) => isSameNFT(other, nft))
    if (held) return held
    if (nft.DBKey) nft.loadFromDataBase(nft.DBKey)
    nft.saveToDataBase()
    this.keep([...this.HoldingNFToken, nft])
    return nft
  }

  removeNFTokenFromWallet(nft: NFT): void {
    this.removeNFTokensFromWallet([nft])
  }
  removeNFTokensFromWallet(nfts: readonly NFT[]): void {
    const leaving = this.HoldingNFToken.filter((held) => nfts.some((nft) => isSameWithOwner(held, nft)))
    if (leaving.length === 0) return
    this.keep(this.HoldingNFToken.filter((held) => !leaving.includes(held)))
    for (const nft of leaving) nft.removeFromDataBase()
  }

  /** The records of those that leave stay, for when they come back. */
  updateNFTsOfChain(chain: string, nfts: readonly NFT[]): void {
    this.keep([...nfts, ...this.HoldingNFToken.filter(({ BelongToChain }) => BelongToChain !== chain)])
  }
  cleanNftTokenListOfContract(standard: string): void {
    this.keep(this.HoldingNFToken.filter(({ Contract, isManuallyAdd }) => Contract !== standard || isManuallyAdd))
  }
  cleanNftTokenListOfChain(chain: string): void {
    for (const standard of Object.keys(registered.get(chain)?.nfts ?? {})) this.cleanNftTokenListOfContract(standard)
  }
}
