import { BlockchainDef } from '@core/globals'
import { chains, type ChainKey, type ChainName } from '@nk/blockchain/chain/chains'

/** What a message asks for: its reader sets one, and screens branch on it alone. */
export const NorvikQRCodeAction = {
  BindCSWallet: 'BindColdStoreWalletQRCode',
  BindOBWallet: 'BindObserverWalletCode',
  SendRawTx: 'SendRawTransactionData',
  MessageSignHash: 'ResponseSignMessageHash',
  CheckCSWalletOta: 'OtaCheckWalletInfo',
  VerifyCSWalletGenuine: 'GenuineVerifyWalletInfo',
  ReqXmrMixinUtxo: 'RequestXmrMixinUtxo',
  ResXmrUtxoKeyImage: 'ResponseSignXmrUtxoKeyImage',
  BindDAduriMultisigAccount: 'BindDAduriMultisigAccountCode',
  RequestSigDAduriMultisigTx: 'RequestSigDAduriMultisigTx',
  ResponseSigDAduriMultisigTx: 'ResponseSigDAduriMultisigTx',
  RequestSigDAduriMultisigSTV2AdminAction: 'RequestSigDAduriMultisigSTV2AdminAction',
} as const

/** The names of the messages between phone and device. Version 1 has further ones, for each chain. */
export const COLD_FUNCTION = {
  // From the device
  WALLET: 'wallet',
  SEND_RAW_TX: 'sendRawTx',
  RESPONSE_SIGN_TX: 'responseSignTx',
  RESPONSE_SIGN_HASH: 'responseSignMessageHash',
  OTA_CHECK: 'otaCheck',
  VERIFY_REQUEST: 'genuineVerifyRequest',
  REQUEST_DECOYS: 'requestXmrMixinUtxo',
  RESPONSE_KEY_IMAGES: 'responseUtxoKeyImage',
  // To the device
  BALANCE: 'balance',
  GAS_FEE: 'gasFee',
  ADD_CONTRACT: 'addContract',
  TIMESTAMP: 'timestamp',
  REQUEST_SIGN_TX: 'requestSignTx',
  REQUEST_SIGN_HASH: 'requestSignMessageHash',
  VERIFY_RESPONSE: 'genuineVerifyResponse',
  RESPONSE_DECOYS: 'responseXmrMixinUtxo',
  REQUEST_KEY_IMAGES: 'requestUtxoKeyImage',
} as const

/** What the partners of an account send each other. */
export const MULTISIG_FUNCTION = {
  SHARE: 'MultiSignShareContent',
  UNSIGNED: 'MultiSignUnsignedContent',
  SIGNED: 'MultiSignSignedContent',
} as const

/** The number under which messages name a chain's main coin. 3, 11 and 16 are not used. */
const typeIndexes = {
  Bitcoin: 0,
  Ethereum: 1,
  DARUViduv: 2,
  VEZavov: 4,
  BitcoinCash: 5,
  BitcoinSV: 6,
  Litecoin: 7,
  Monero: 8,
  Ripple: 9,
  NameCoin: 10,
  YChain: 12,
  DOVUruv: 13,
  Dogecoin: 14,
  Binance: 15,
  Polkadot: 17,
  Tron: 18,
  Zcash: 19,
  BinanceBSC: 20,
  HecoChain: 21,
  Solana: 22,
  BitcoinCashA: 888,
} satisfies Partial<Record<ChainKey, number>>

/** Numbers from here on name no coin that version 2 binds. 23 to 25 are kept for ETHW, ETF and APT. */
export const TYPE_INDEX_LIMIT = 26

const keys = Object.keys(typeIndexes) as (keyof typeof typeIndexes)[]
/** Absent for a chain that the build does not support. */
const coinName = (key: keyof typeof typeIndexes) => BlockchainDef.COIN_NAME[chains[key].view]
const keyOfIndex = (index: unknown) => keys.find((key) => typeIndexes[key] === index && coinName(key))

export function coinNameOfTypeIndex(index: unknown): string | null {
  const key = keyOfIndex(index)
  return (key && coinName(key)) ?? null
}

export function chainNameOfTypeIndex(index: unknown): ChainName | null {
  const key = keyOfIndex(index)
  return key ? chains[key].name : null
}

export function typeIndexOfChain(chainName: string): number | null {
  const key = keys.find((name) => chains[name].name === chainName && coinName(name))
  return key ? typeIndexes[key] : null
}

/** The chain id of the network that a coin runs in, or 0. */
export const coinChainID = (coin: { RunInNetwork?: { ChainID?: number } | null }): number =>
  coin.RunInNetwork?.ChainID || 0

/** A coin or token that a scanned wallet code offers. */
export class BindCoin {
  Name = 'token'
  WalletID: string | null = null
  BelongToChain: string | null = null
  Address: string | null = null
  /** The standard of a token; null for a chain's main coin. */
  Contract: string | null = null
  ContractAddress: string | null = null
  Symbol: string | null = null
  Decimal = 0
  PropertyID: number | null = null
  /** The user keeps this entry. */
  Selected = false
  /** The label of a multisig address. */
  Tag: string | null = null
  // Only of a stable token, of Monero, of a multisig address
  declare ProxyContractAddress?: string
  declare StoreContractAddress?: string
  declare IconUrl?: string
  declare PrivateViewKey?: string
  declare RedeemScript?: string
  declare PublicKeys?: readonly { readonly pub: string; readonly tag: string }[]
}
