import { BlockchainDef } from '@core/globals'
import type { CoinInfo, TokenInfo } from '@nk/blockchain/chain/Chain'
import { isSameToken, type TokenIdentity } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'

/** What one side of a pair is. The OKU coin exists once for each key type. */
export type AssetInfo = (CoinInfo | TokenInfo) & { readonly KeyType?: number }

export interface Asset {
  /** Read when asked, never while the module loads: a build registers only its own chains. */
  info(): AssetInfo | undefined
  /** The kind of the transactions that move it. */
  readonly kind: keyof typeof BlockchainDef.TX_TYPE
}

const coin = (name: keyof typeof BlockchainDef.COIN_INFO, kind: Asset['kind']): Asset => ({
  kind,
  info: () => BlockchainDef.COIN_INFO[name],
})
const token = (standard: string, name: string, kind: Asset['kind']): Asset => ({
  kind,
  info() {
    const tables: Readonly<Record<string, Readonly<Record<string, TokenInfo | undefined>> | undefined>> =
      BlockchainDef.TOKEN_INFO
    return tables[standard]?.[name]
  },
})

export const assets = {
  oku: coin('OKU', 'OKUTX'),
  ruda: coin('RUDA', 'KEPXTX'),
  ycoin: coin('YCoin', 'YCTX'),
  usdtOmni: token('OMNI', 'USDT', 'OMNITX'),
  usdtErc20: token('ERC20', 'USDT', 'ERC20TX'),
  usdtTrc20: token('TRC20', 'USDT', 'TRC20TX'),
  kep: token('ERC20', 'KEP', 'ERC20TX'),
  zaza: token('KEPXST', 'ZAZA', 'KRC20TX'),
  okuErc20: token('ERC20', 'OKUToken', 'ERC20TX'),
  okuErc20Test: token('ERC20_Test', 'OKUToken', 'ERC20TX_Test'),
  okuBrc20: token('BscSTV2', 'OKUToken_XXXXXXXXXXXXXXXXXX', 'BRC20TX'),
  okuTrc20: token('TrxSTV2', 'OKUToken_XXXXXXXXXXXXXXXXXX', 'TRC20TX'),
}

export const isDollar = (asset: Asset): boolean => [assets.usdtOmni, assets.usdtErc20, assets.usdtTrc20].includes(asset)

/** Null on a chain that the build leaves out, so that it equals no transaction's kind. */
export const txTypeOf = ({ kind }: Asset): string | null => BlockchainDef.TX_TYPE[kind] ?? null

interface Identity extends TokenIdentity {
  readonly BelongToChain: string
  readonly Name: string | null
  readonly KeyType?: number
}

/** Tokens by their contract, coins by their name and key type. Either side may be a record or a wallet's coin. */
export function isSameAsset(a: Identity, b: Identity): boolean {
  if (a.BelongToChain !== b.BelongToChain) return false
  return a.Contract || b.Contract ? isSameToken(a, b) : a.Name === b.Name && a.KeyType === b.KeyType
}

export const heldAsset = (wallet: WalletAccount | null | undefined, info: Identity): BlockChainCoin | null =>
  wallet?.HoldingChainCoin.find((held) => isSameAsset(held, info)) ?? null
