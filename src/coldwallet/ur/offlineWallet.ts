import { RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { chainIDOfChain, isEvmChain } from '@nk/blockchain/chain/blockchainTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'

/** What another wallet asks this one to sign. */
export interface URRequest {
  readonly fromAddress: string
  readonly chainId: number
  readonly ContractAddress?: string
}

/** Signs for wallets that keep no keys themselves. */
export const OfflineWalletModule = {
  /** The local wallet that holds the requested account, and its coin. */
  tokenWithURCode(request: URRequest): { wallet: WalletAccount | null; token: BlockChainCoin | null } {
    const isAsked = (coin: BlockChainCoin) =>
      isEvmChain(coin.BelongToChain) &&
      chainIDOfChain(coin.BelongToChain) === Number(request.chainId) &&
      Tools.isSameAddress(coin.Address, request.fromAddress) &&
      (request.ContractAddress ? Tools.isSameAddress(coin.ContractAddress, request.ContractAddress) : coin.isGasToken)
    for (const wallet of RedEvave.WalletMgr.WalletAccounts) {
      if (wallet.WalletType === 'OB') continue // has no keys
      const token = wallet.HoldingChainCoin.find(isAsked)
      if (token) return { wallet, token }
    }
    return { wallet: null, token: null }
  },
}
