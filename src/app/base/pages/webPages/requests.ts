import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { RelatedTokens } from '@nk/blockchain/wallet/walletTools'

// What web pages ask of the wallet, as it goes to a panel and comes back

export const USER_CANCEL = 'User cancel'

export type PanelResult<T> = [error: false, message: string, data: T] | [error: true, message: string, reason?: string]
/** Called once for each panel, also when the user closes it or another takes its place. */
export type PanelCallback<T> = (...result: PanelResult<T>) => void

/** Chain code → the coins and tokens that a site needs there. */
export type RelatedCoins = Readonly<Record<string, RelatedTokens>>

/** A payment. The panel writes what was signed into the very record that it was given. */
export interface PaymentInfo<Coin extends BlockChainCoin = BlockChainCoin> {
  readonly Token: Coin
  readonly ToAddress: string
  /** In the smallest unit. */
  readonly Amount: string
  /** Satoshi for each byte. */
  readonly FeeRate?: string | number
  readonly ContractData?: string
  /** Decimal or hexadecimal, like the price; the panel writes both back in hexadecimal. */
  GasLimit?: string
  /** In wei. */
  GasPrice?: string
  Nonce?: number
  Hash?: string
  RawTxData?: string | null
  FromAddress?: string
}
export type SignedPayment = PaymentInfo & { readonly Transaction: BlockchainTransaction }

export interface HashSignData {
  readonly Token: BlockChainCoin
  readonly HashList: readonly string[]
  readonly Descript: string
  readonly RelatedToken?: RelatedCoins
}
/** The signature is r, s and v in a row. */
export type SignedHash = Readonly<Record<'hash' | 'signature', string>>

/** A page's whole number, decimal or hexadecimal, as decimal text. Null for all else, such as a number that has lost digits. */
export function quantityOf(value: unknown): string | null {
  const text = Number.isSafeInteger(value) ? String(value) : value
  if (typeof text !== 'string' || !/^(\d{1,78}|0x[\da-f]{1,64})$/i.test(text)) return null
  return BigInt(text) < 2n ** 256n ? BigInt(text).toString() : null
}
