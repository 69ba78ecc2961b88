import type { Fields } from '@core/fields'
import { AppConfig } from '@core/globals'
import { Tools } from '@core/tools'
import { chains, type ChainKey, type ChainName } from '@nk/blockchain/chain/chains'
import { isValidatdAduriAddress } from '@nk/blockchain/chain/blockchainTools'
import { seal, unseal } from './seal'

/** A payment that somebody asks for. The amount is in the coin's smallest unit. */
export interface Receipt {
  BelongToChain: ChainName | null
  ToAddress: string
  Amount?: string
  ContractAddress?: string
  PropertyID?: number
  InscriptionId?: string
  KeyType?: number
  /** Where a merchant's server wants the payment reported. */
  SendFeedback?: { OrderID: string; Url: string }
}

/** An order whose hash the wallet is to sign. Its server has the rest. */
export interface HashSignCode {
  function: 'sign_hash'
  OrderID: string
  BelongToChain: ChainName | null
  OrderServer?: string
}

export interface ReceiptCode {
  function: 'tx'
  tx: Receipt
}
export type PaymentCode = ReceiptCode | HashSignCode

/** A contract call of which the code holds the hash alone. */
export interface SignalRequest {
  BelongToChain: string
  ContractData: string
  Description?: string
  ToAddress?: string
  Amount?: string
}

const chainCodes: Record<ChainKey, string> = {
  Bitcoin: 'btc',
  Ethereum: 'eth',
  DARUViduv: 'ruda',
  VEZavov: 'jx',
  BitcoinCash: 'bch',
  BitcoinCashA: 'bcha',
  BitcoinSV: 'bsv',
  NameCoin: 'nmc',
  Litecoin: 'ltc',
  Ripple: 'xrp',
  Monero: 'xmr',
  Tron: 'trx',
  YChain: 'ycoin',
  DOVUruv: 'oku',
  Polkadot: 'dot',
  Binance: 'bnb',
  Dogecoin: 'doge',
  Zcash: 'zcash',
  BinanceBSC: 'bsc',
  HecoChain: 'ht',
  Solana: 'sol',
  Ethereum_Test: 'eth_test',
  SelvoraChain: 'selvora',
  SelvoraChain_Test: 'selvora_test',
  EthereumPoW: 'eth_pow',
  EthereumFair: 'ethf',
  AptosChain: 'apt',
  Polygon: 'matic',
}
const chainKeys = Object.keys(chainCodes) as ChainKey[]

/** The order servers' numbers. 1 is no chain. */
const chainTypes: Partial<Record<number, ChainName>> = {
  0: chains.DARUViduv.name,
  2: chains.VEZavov.name,
  3: chains.Ethereum.name,
  4: chains.YChain.name,
}

const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null
const text = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')
/** Without the members that are empty or zero. */
const filled = <T extends Fields>(record: T) =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value && value !== '0')) as Partial<T>

/** Reads and writes payment codes: each is one enciphered text. */
export class QRPaymentCodec {
  static chainCodeOfChainName(chainName: string): string | undefined {
    const key = chainKeys.find((name) => chains[name].name === chainName)
    return key && chainCodes[key]
  }
  static chainNameOfChainCode(code: unknown): ChainName | null {
    const key = chainKeys.find((name) => chainCodes[name] === code)
    return key ? chains[key].name : null
  }
  static chainNameOfChainTypeCode(type: unknown): ChainName | null {
    return (typeof type === 'number' && chainTypes[type]) || null
  }

  encryptString(plain: string): string | null {
    return plain ? seal(plain, AppConfig.Settings.codes.payment) : null
  }
  decryptString(code: string): string | null {
    return unseal(code, AppConfig.Settings.codes.payment)
  }

  /** Null for a chain without a code, and for an address that is none of its chain. */
  encodeReceiptQRCode(receipt: Receipt | null): string | null {
    if (!receipt?.BelongToChain) return null
    const { BelongToChain, ToAddress, Amount, ContractAddress, PropertyID, InscriptionId, KeyType } = receipt
    const chain = QRPaymentCodec.chainCodeOfChainName(BelongToChain)
    if (!chain || !isValidatdAduriAddress(BelongToChain, ToAddress)) return null
    const d = {
      chain,
      to: ToAddress,
      val: Amount || undefined,
      cAddr: ContractAddress || undefined,
      proid: PropertyID || undefined,
      insid: InscriptionId || undefined,
      ktype: KeyType,
    }
    return this.encryptString(JSON.stringify({ v: 1, f: 'tx', d }))
  }

  signalTxOrderData(request: SignalRequest | null): string | null {
    const chain = request && QRPaymentCodec.chainCodeOfChainName(request.BelongToChain)
    if (!chain || !request.ContractData) return null
    const { ContractData, Description, ToAddress, Amount } = request
    const d = {
      chain,
      data: ContractData,
      dscp: Description || undefined,
      to: ToAddress || undefined,
      val: Amount || undefined,
    }
    return JSON.stringify({ v: 1, f: 'sig', d })
  }
  encodeSignalTxQRCode(request: SignalRequest | null): string | null {
    const order = this.signalTxOrderData(request)
    return order && this.encryptString(JSON.stringify({ f: 'sig', o: Tools.toHash(order) }))
  }

  /** Null for every text that is neither a receipt nor an order to sign. */
  decodeEncryptString(code: string): PaymentCode | null {
    const plain = this.decryptString(code)
    // Other writers may give the amount as a number, which would lose digits
    const record = plain && Tools.JSONParse(plain.replace(/"val":\s*(\d+)(?=\s*[,}])/g, '"val":"$1"'))
    if (!isRecord(record)) return null
    if (record.f === 'tx') return isRecord(record.d) ? readReceipt(record.d) : null
    return record.business_type === 'sign_hash' ? readHashSign(record) : null
  }
}

function readReceipt({ chain, to, val, cAddr, proid, insid, ktype, feedback }: Fields): PaymentCode | null {
  const { id, url } = isRecord(feedback) ? feedback : ({} as Fields)
  if ([chain, val, cAddr, proid, insid, ktype, id, url].some(isRecord)) return null
  const Amount = text(val)
  if (!text(to) || !/^\d*$/.test(Amount)) return null
  const tx = {
    BelongToChain: QRPaymentCodec.chainNameOfChainCode(chain),
    ToAddress: text(to),
    ...filled({
      Amount,
      ContractAddress: text(cAddr),
      PropertyID: Number(proid),
      InscriptionId: text(insid),
      KeyType: Number(ktype),
      SendFeedback: isRecord(feedback) ? { OrderID: text(id), Url: text(url) } : undefined,
    }),
  }
  return { function: 'tx', tx }
}

function readHashSign({ order_hash, chain_type, callback_url }: Fields): HashSignCode | null {
  if ([order_hash, chain_type, callback_url].some(isRecord)) return null
  return {
    function: 'sign_hash',
    OrderID: text(order_hash),
    BelongToChain: QRPaymentCodec.chainNameOfChainTypeCode(chain_type),
    ...filled({ OrderServer: text(callback_url) }),
  }
}
