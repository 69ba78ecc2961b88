import { type Fields, isFields, textOf } from '@core/fields'
import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { GasPrices } from '@nk/blockchain/network/ChainDataSource'
import type { ParsedMessage } from './coder'

// What the codecs of offline devices share

/** A message before it is cut into pages. */
export interface Envelope {
  function: string
  data: unknown
}

/** Null unless the text is a JSON record. */
export function readEnvelope(text: string): (Fields & Pick<ParsedMessage, 'function' | 'data'>) | null {
  const record = Tools.JSONParse(text)
  return isFields(record) ? { ...record, function: textOf(record.function), action: undefined } : null
}

/** Members that only the models of some chains have. Messages carry them as they are. */
type Further<Name extends string> = { readonly [N in Name]?: unknown }

export type Output = Further<
  | ('TransactionHash' | 'OutIndex' | 'Script' | 'Satoshis' | 'BlockNumber' | 'ConfirmBlock' | 'isCoinBase')
  | ('Piconero' | 'PublicKey' | 'GlobalIndex' | 'TransactionPublicKey' | 'RCT' | 'SpendKeyImage')
>
export type Coin = BlockChainCoin & { readonly UnspentCrystal?: readonly Output[] } & Further<
    | ('PrimarySourceAddress' | 'CashAddress' | 'ChainID' | 'Nonce' | 'Sequence' | 'PublicKeyPos' | 'Tag')
    | `${'' | 'Show'}${'Proxy' | 'Store'}ContractAddress`
  >
export type Payment = BlockchainTransaction & {
  readonly UTXO?: readonly Output[]
  readonly MixinUtxo?: readonly Output[]
} & Further<
    | ('Nonce' | 'GasPrice' | 'GasLimit' | 'ContractData' | 'ContractAddress' | 'ShowContractAddress' | 'TokenDecimal')
    | ('TxFee' | 'FeeRate' | 'OmniTokenAmount' | 'PublicKeyPos' | 'Sequence' | 'DestinationTag')
  >
export type Prices = Partial<GasPrices>

/** What one version of the codec can say to a device. Null: it has no such message. */
export interface Writer {
  balance(coin: Coin): Envelope | null
  /** @param context what the transaction's `contextForSigner` gave */
  signRequest(payment: Payment, context: object): Envelope | null
  /** Whether it can ask for the signature of such payments. */
  signs(kind: string | null): boolean
  gasPrices(chain: string, prices: Prices): Envelope | null
  token(token: Coin): Envelope | null
  hashRequest(chain: string, hash: string, contract?: string | null): Envelope | null
  verifyResponse?(response: unknown): Envelope
}

type Tables = Pick<typeof BlockchainDef, 'COIN_NAME' | 'COIN_SYMBOL' | 'COIN_CONTRACT_VERSION' | 'TX_TYPE'>
export type Key<T extends keyof Tables> = keyof Tables[T]

/** Whether a text is one of a table's entries. Those of a chain that the build lacks equal nothing. */
export const isOneOf = <T extends keyof Tables>(text: string | null, table: T, keys: readonly Key<T>[]): boolean =>
  !!text && keys.some((key) => (BlockchainDef as Tables)[table][key] === text)

export const input = ({ TransactionHash: txid, OutIndex: vout, Script: script, Satoshis: satoshis }: Output) => {
  return { txid, vout, script, satoshis }
}
export const decoy = ({ PublicKey, GlobalIndex, RCT }: Output) => {
  return { publicKey: PublicKey, globalIndex: GlobalIndex, rct: RCT }
}
export const tokenNames = ({ Name, Symbol, Decimal }: Coin) => ({ name: Name, symbol: Symbol, decimal: Decimal })
export const omniToken = (coin: Coin) => {
  return { name: coin.Name, propertyid: coin.PropertyID, symbol: coin.Symbol, decimal: coin.Decimal }
}
export const gasOf = ({ Nonce, Amount, GasPrice, GasLimit }: Payment) => {
  return { nonce: Nonce, amount: Amount, gasPrice: GasPrice, gasLimit: GasLimit }
}

/** Null while one of the four is missing. */
export function fourPrices({ safeLow, standard, fast, fastest }: Prices) {
  return safeLow && standard && fast && fastest ? { safeLow, standard, fast, fastest } : null
}

export const stableTokenText = (proxyaddress: unknown, storeaddress: unknown): string =>
  JSON.stringify({ stableTokenInfo: { proxyaddress, storeaddress } })
