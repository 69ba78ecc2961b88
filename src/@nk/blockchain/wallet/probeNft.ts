import { rc1155ContractTypeOfChain, rc721ContractTypeOfChain } from '../chain/blockchainTools'
import { createCoinWithInfo } from '../chain/supportedCoins'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { isNft, type NFT } from './NFTHolder'

/** A whole number of up to 256 bits, decimal or hexadecimal. */
export const isTokenID = (text: string): boolean => /^(\d+|0x[\da-f]+)$/i.test(text) && BigInt(text) < 2n ** 256n

/**
 * The NFT with that id at the address of a wallet's main coin, of the standard that its contract answers to.
 * A contract that answers to both counts as RC721.
 */
export async function probeNft(coin: BlockChainCoin, ContractAddress: string, TokenID: string): Promise<NFT> {
  const { WalletID, Address, BelongToChain: chain } = coin
  for (const Contract of [rc721ContractTypeOfChain(chain), rc1155ContractTypeOfChain(chain)]) {
    const nft = createCoinWithInfo({ WalletID, Address, ContractAddress, TokenID, Contract, isManuallyAdd: true })
    if (isNft(nft) && (await nft.hasTokenUrl())) return nft
  }
  throw new Error('unknown NFToken type.')
}
