import { RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { tokenOfBuild } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isSharedCoin, isStableTokenV2 } from '@nk/blockchain/coin/kinds'

/** What is sent to a token's contract is lost. Only stable tokens of version 2 let their owner give back what theirs holds. */
export function isLostAt(coin: BlockChainCoin, address: string): boolean {
  const { Contract } = coin
  const ContractAddress = coin.toMachineAddress(address)
  const isOwn = Tools.isSameAddress(ContractAddress, coin.ContractAddress)
  return isOwn ? !isStableTokenV2(coin) : !!tokenOfBuild({ Contract, ContractAddress })
}

/** The app moves only some coins of an account that several keys hold. */
export function isStuckAt(token: BlockChainCoin, address: string): boolean {
  const held = RedEvave.WalletMgr.WalletAccounts.flatMap(({ HoldingChainCoin }) => HoldingChainCoin)
  const shared = held.filter(
    (coin) =>
      isSharedCoin(coin) &&
      coin.BelongToChain === token.BelongToChain &&
      Tools.isSameAddress(coin.Address, token.toMachineAddress(address)),
  )
  return shared.length > 0 && !shared.some((coin) => token.hasSameIds(coin))
}
