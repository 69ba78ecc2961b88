import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'

/** What a page hands to the wallet tab on its way back. */
export interface PopReturn {
  /** The names of the held coins, after the user has managed them. */
  holdingCoinList: readonly (string | null)[] | null
  /** A change of the wallet's settings: its PIN is checked again. */
  walletInfoSetting: WalletAccount | null
  coinBalanceUpdate: BlockChainCoin | null
  /** Makes each result differ from the one before. */
  forceUpdateNumber: number
}

export const AssetPageCreateReturn = (part: Partial<PopReturn> = {}): PopReturn => ({
  holdingCoinList: part.holdingCoinList || null,
  walletInfoSetting: part.walletInfoSetting ?? null,
  coinBalanceUpdate: part.coinBalanceUpdate ?? null,
  forceUpdateNumber: Date.now(),
})
