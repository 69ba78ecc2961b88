import { BlockchainDef } from '@core/globals'
import type { WalletType } from '@nk/blockchain/chain/registry'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'

/** What the coin page lets a kind of wallet do. */
export interface WalletKind {
  readonly texts: 'manageHDWalletCoinPage' | 'manageCSWalletCoinPage' | 'manageOBWalletCoinPage'
  canToggle(coin: BlockChainCoin, isHeld: boolean): boolean
  /** Where a new main coin gets its address. Tokens take that of their main coin, unless it is derived. */
  readonly address: 'derived' | 'typed' | 'never'
  /** Before a token leaves. A main coin never leaves unasked. */
  readonly asks: 'always' | 'onceInAppRun' | 'never'
  /** The DeFi service knows it as long as it holds the coin of YChain. */
  readonly isRegistered?: true
}

/** Main coins come from the device or the card, which can't inscribe BRC-20 transfers. */
const keysElsewhere: WalletKind = {
  texts: 'manageCSWalletCoinPage',
  canToggle: ({ isGasToken, Contract, GasToken }, isHeld) =>
    isHeld || (!isGasToken && Contract !== BlockchainDef.COIN_CONTRACT_VERSION.BTC20 && !!GasToken),
  address: 'never',
  asks: 'onceInAppRun',
  isRegistered: true,
}

export const walletKinds: Readonly<Record<WalletType, WalletKind>> = {
  HD: { texts: 'manageHDWalletCoinPage', canToggle: () => true, address: 'derived', asks: 'always' },
  Cold: keysElsewhere,
  DUD: keysElsewhere,
  OB: {
    texts: 'manageOBWalletCoinPage',
    canToggle: ({ isMoneroChainToken }, isHeld) => isHeld || !isMoneroChainToken, // its address alone shows nothing
    address: 'typed',
    asks: 'always',
  },
  MultisigAccount: {
    texts: 'manageHDWalletCoinPage',
    canToggle: ({ isGasToken }) => !isGasToken,
    address: 'never',
    asks: 'never',
  },
}
