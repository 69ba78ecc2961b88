import { createCoinWithInfo } from '../chain/supportedCoins'
import { registered } from '../chain/registry'
import type { Source } from '../model'
import type { NftPage } from '../network/ChainDataSource'
import { isNft, type NFT } from './NFTHolder'
import type { WalletAccount } from './WalletAccount'

/** Loads the NFTs of a wallet, page by page. */
export class walletNftUtil {
  constructor(readonly Wallet: WalletAccount) {}

  /** The newest. They take the place of the chain's NFTs, except for those that the user added. */
  async getNftTokenList(chain: string): Promise<NFT[]> {
    const { coin, client, address } = this.source(chain)
    if (!client?.getNftTokenList) throw new Error('network or update fun is null')
    const added = this.Wallet.NFTsOfChain(chain).filter(({ isManuallyAdd }) => isManuallyAdd)
    const [{ nftInfoList }] = await Promise.all([
      coin.ask<NftPage>((callback) => client.getNftTokenList!({ address }, callback)),
      Promise.allSettled(added.map((nft) => nft.refreshIsOwned())), // the server doesn't tell of these
    ])
    const known = this.Wallet.NFTsOfChain(chain)
    this.Wallet.cleanNftTokenListOfChain(chain)
    return this.insert(chain, address, nftInfoList, known)
  }

  async getMoreNftTokenList(chain: string, { lastNft }: { lastNft: NFT | null }): Promise<NFT[]> {
    const { coin, client, address } = this.source(chain)
    if (!client?.getMoreNftTokenList) throw new Error('network is null')
    const { ContractAddress, TokenID, CollectTime = 0 } = lastNft ?? {}
    const last = ContractAddress && TokenID ? { ContractAddress, TokenID, CollectTime } : undefined
    const page = await coin.ask<NftPage>((callback) =>
      client.getMoreNftTokenList!({ address, lastNft: last }, callback),
    )
    return this.insert(chain, address, page.nftInfoList)
  }

  private source(chain: string) {
    if (!registered.get(chain)?.nfts) throw new Error('Not support chain')
    const coin = [this.Wallet.mainTokenOfChain(chain)].flat()[0]
    if (!coin?.Address) throw new Error('address is null!!')
    return { coin, client: coin.RunInNetwork?.Network, address: coin.Address }
  }

  /** Known NFTs stay the same objects: an open page may be sending one, which the list must show. */
  private insert(BelongToChain: string, Address: string, infos: readonly object[], known: readonly NFT[] = []): NFT[] {
    const { WalletID } = this.Wallet
    const nfts = infos
      .map((info) => createCoinWithInfo({ ...(info as Source), WalletID, Address, BelongToChain }))
      .filter(isNft)
      .map((listed) => known.find((nft) => nft.isSameToken(listed))?.takeListed(listed) ?? listed)
    for (const nft of nfts) this.Wallet.insertNFTokenToWallet(nft)
    return nfts
  }

  /** The newest first. */
  static nftListSortCompare(a: NFT, b: NFT): number {
    return (b.CollectTime ?? 0) - (a.CollectTime ?? 0)
  }
}
