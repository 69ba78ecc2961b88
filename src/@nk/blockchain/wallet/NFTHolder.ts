import { Tools } from '@core/tools'
import type { NorvikDAduriNFTokenBase } from '../chain/evm/nft'
import { registered } from '../chain/registry'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { StoredModel } from '../model'
import { ofChain } from './holding'

export type NFT = NorvikDAduriNFTokenBase

export const isNft = (coin: BlockChainCoin | null | undefined): coin is NFT => !!coin?.isNorvikDAduriNFToken

const isSameWithOwner = (a: NFT, b: NFT) => a.isSameToken(b) && Tools.isSameAddress(a.Address, b.Address)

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
    const held = this.HoldingNFToken.find((other) => other.isSameToken(nft))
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
