import { BigNumber } from '@core/bigNumber'
import { type Fields, fieldsOf, isFields, textOf } from '@core/fields'
import { Tools } from '@core/tools'
import { chains } from '@nk/blockchain/chain/chains'
import type { Signature } from '@nk/blockchain/chain/evm/codec'
import type { WalletType } from '@nk/blockchain/chain/registry'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'

// The texts that wallet and exchange site send each other: plain JSON

/** Where the site takes an answer. */
export interface SiteCallback {
  readonly Url: string
  readonly OrderID: string
}
export interface BindRequest {
  readonly Action: 'bindWallet'
  /** An unknown chain is an empty text, which no wallet holds. */
  readonly Chains: readonly string[]
  readonly Callback: SiteCallback
}
/** A code that only says where its order is. */
interface OrderLink {
  readonly Action: SiteOrder['Action']
  readonly Callback: SiteCallback
}

/** The site's own name for an entry of an order. Answers repeat it. */
export type Index = number | string

/** Amounts are in the smallest unit. */
export interface SitePayment {
  readonly Index: Index
  readonly Chain: string
  /** Of a token on an EVM chain: its contract. */
  readonly ToAddress: string
  readonly Amount: string
  readonly FromAddress?: string
  /** In gwei. */
  readonly GasPrice?: string
  readonly GasLimit?: string
  readonly ContractData?: string
  readonly FeeRate?: string
  readonly isToken?: true
  readonly TokenFrom?: string
  readonly TokenTo?: string
  readonly TokenValue?: string
  readonly ContractAddress?: string
  readonly PropertyID?: number
}
export interface SiteMessage {
  readonly Index: Index
  readonly Chain: string
  readonly FromAddress: string
  readonly Message: string
}

interface Order {
  /** The host of the code that led to the order. */
  readonly CodeHost?: string
  readonly Callback: SiteCallback
  readonly WalletID: string
  readonly Description?: string
}
export interface PaymentOrder extends Order {
  readonly Action: 'tx'
  readonly Txs: readonly SitePayment[]
}
export interface SignOrder extends Order {
  readonly Action: 'sigMessage'
  readonly Messages: readonly SiteMessage[]
}
export type SiteOrder = PaymentOrder | SignOrder

export interface SignedPayment {
  readonly index: Index
  readonly transaction: BlockchainTransaction & { readonly Nonce?: number }
}
export interface SignedMessage extends Signature {
  readonly index: Index
  readonly hash: string
}

/** Why a code that is out of date isn't read. */
export const EXPIRED = 'QRCode time out'

const chainCodes = [
  ['BTC', chains.Bitcoin.name],
  ['ETH', chains.Ethereum.name],
  ['RUDA', chains.DARUViduv.name],
  ['JX', chains.VEZavov.name],
] as const
const chainNameOfChainCode = (code: unknown): string => chainCodes.find(([known]) => known === code)?.[1] ?? ''
const chainCodeOfChainName = (chain: string) => chainCodes.find(([, name]) => name === chain)?.[0]

const walletTypeCodes: Partial<Record<WalletType, string>> = { HD: 'HD', Cold: 'CS', DUD: 'DUD' }

// Reading. What can't be read throws, with the text that the user is shown

function incomplete(): never {
  throw new Error('Incomplete QRCode info.')
}
const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : incomplete())
const isGiven = (value: unknown) => value !== undefined && value !== null && value !== ''

/** A large number that JSON has rounded is not the one that the site meant. */
function whole(value: unknown): string {
  const text = Number.isSafeInteger(value) ? String(value) : textOf(value)
  return /^(\d{1,78}|0x[0-9a-f]{1,64})$/i.test(text) ? BigInt(text).toString() : incomplete()
}
const index = (value: unknown): Index => (typeof value === 'number' || typeof value === 'string' ? value : incomplete())

function callback(url: unknown, orderID: unknown): SiteCallback {
  const [Url, OrderID] = [textOf(url), typeof orderID === 'number' ? String(orderID) : textOf(orderID)]
  return OrderID && /^https?:\/\//i.test(Url) && URL.canParse(Url) ? { Url, OrderID } : incomplete()
}

export function analysisQRData(code: Fields | null): BindRequest | OrderLink {
  if (!code) throw new Error('empty qr string.')
  if (code.timeOut && Number(code.timeOut) < Date.now()) throw new Error(EXPIRED)
  const { act: Action } = code
  const { chain, cbUrl, detailUrl, orderID } = fieldsOf(code.data)
  if (Action === 'bindWallet')
    return { Action, Chains: list(chain).map(chainNameOfChainCode), Callback: callback(cbUrl, orderID) }
  if (Action === 'tx' || Action === 'sigMessage') return { Action, Callback: callback(detailUrl, orderID) }
  throw new Error('Unknown action.')
}

function payment(entry: Fields): SitePayment {
  const { gasPrice, gasLimit, feeRate, token } = entry
  const ToAddress = textOf(entry.to)
  const ContractData = textOf(entry.inputData) || undefined
  if (ContractData && !/^(0x)?([0-9a-f]{2})*$/i.test(ContractData)) incomplete()
  if (feeRate && !/^\d{1,9}(\.\d{1,9})?$/.test(String(feeRate))) incomplete()
  const plain: SitePayment = {
    Index: index(entry.index),
    Chain: chainNameOfChainCode(entry.chain),
    ToAddress,
    Amount: isGiven(entry.val) ? whole(entry.val) : '0',
    FromAddress: textOf(entry.from) || undefined,
    ContractData,
    FeeRate: feeRate ? String(feeRate) : undefined,
    ...(!!gasPrice &&
      !!gasLimit && { GasPrice: BigNumber(whole(gasPrice)).shiftedBy(-9).toFixed(), GasLimit: whole(gasLimit) }),
  }
  if (!entry.isToken) return plain
  if (!isFields(token)) throw new Error('A token payment has no token.')
  return {
    ...plain,
    isToken: true,
    TokenFrom: textOf(token.tokenFrom),
    TokenTo: textOf(token.tokenTo),
    TokenValue: whole(token.tokenValue),
    ContractAddress: ToAddress,
    PropertyID: isGiven(token.propertyID) ? Number(whole(token.propertyID)) : undefined,
  }
}

const message = (entry: Fields): SiteMessage => ({
  Index: index(entry.index),
  Chain: chainNameOfChainCode(entry.chain),
  FromAddress: textOf(entry.from),
  Message: typeof entry.msg === 'string' ? entry.msg : incomplete(),
})

export function decodeServerCodeString(text: string | null): SiteOrder {
  if (!text) throw new Error('Decrypt encode string fail.')
  const { act: Action, data } = fieldsOf(Tools.JSONParse(text))
  if (Action !== 'tx' && Action !== 'sigMessage') throw new Error('Unknown action.')
  const { cbUrl, orderID, walletID, description, tx, messages } = fieldsOf(data)
  const order = {
    Callback: callback(cbUrl, orderID),
    WalletID: textOf(walletID),
    Description: textOf(description) || undefined,
  }
  if (Action === 'tx') return { Action, ...order, Txs: list(tx).map(fieldsOf).map(payment) }
  return { Action, ...order, Messages: list(messages).map(fieldsOf).map(message) }
}

// Answers. Null where there is nothing to say

const answer = (act: string, orderID: string, name: string, rows: readonly object[]) =>
  rows.length > 0 ? JSON.stringify({ v: 1, act, data: { orderID: orderID || undefined, [name]: rows } }) : null

export function encodeBindWalletServerData(
  orderID: string,
  wallets: readonly WalletAccount[],
  asked: readonly string[],
) {
  const rows = wallets.map((wallet) => {
    const addresses = asked.flatMap((chain) => {
      const code = chainCodeOfChainName(chain)
      return code ? [[code, [wallet.mainTokenOfChain(chain)].flat()[0]?.Address]] : []
    })
    const type = walletTypeCodes[wallet.WalletType] ?? 'Unknown'
    return { wallet: wallet.Name, type, id: wallet.UID, address: Object.fromEntries(addresses) }
  })
  return asked.length > 0 ? answer('bindWallet', orderID, 'walletList', rows) : null
}

const inOrder = <T extends { readonly index: Index }>(rows: readonly T[]) =>
  rows.toSorted((a, b) => Number(a.index) - Number(b.index))

export function encodeTransactionServerData(orderID: string, payments: readonly SignedPayment[]) {
  const rows = inOrder(payments).map(({ transaction: { Hash, RawTxData, Nonce }, ...row }) => {
    return { index: row.index, txHash: Hash, txRawData: RawTxData, nonce: Nonce }
  })
  return answer('tx', orderID, 'tx', rows)
}

export function encodeSignMessageServerData(orderID: string, signatures: readonly SignedMessage[]) {
  const rows = inOrder(signatures).map(({ hash, r, s, v, ...row }) => ({ index: row.index, sig: { hash, r, s, v } }))
  return answer('sigMessage', orderID, 'sigs', rows)
}
