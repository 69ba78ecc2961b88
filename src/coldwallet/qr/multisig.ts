/*
 * Writes and reads the codes that partners of a multisig account exchange: the account itself,
 * requests to sign a payment or an administrator's action, and the signature given in return. Each
 * message is a JSON record with its name in f and its content in d. The encode methods check that
 * a message is complete and pass it to write, which returns no pages if it isn't or if the version
 * differs. On the way back parseData finds the entry of messages for f and lets its read function
 * rebuild the content with neutral values for bad members.
 */
import { type Fields, fieldsOf, isFields } from '@core/fields'
import { Tools } from '@core/tools'
import { type ChainKey, chains } from '@nk/blockchain/chain/chains'
import type { nstAdminAction } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import type { AdminSignRequest, ClaimedAction } from '@nk/blockchain/chain/evm/stableTokenV2/check'
import type { SignRequest } from '@nk/blockchain/multisig/check'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import type { NorvikDAduriMultisigTxOrder as Order, SignResult } from '@nk/blockchain/multisig/order'
import { describePayment, type PaymentSignRequest } from '@nk/blockchain/multisig/payment'
import type { Message, ParsedMessage } from './coder'
import { families, writeFrames } from './frame'
import { NorvikQRCodeAction as ACTION } from './protocol'

// What the partners of a contract multisig account show each other

/** An account as its share code tells it: without name, tags and version. */
export interface SharedAccount {
  /**
   * Null when the code names a chain that has no protocol name here.
   */
  readonly BelongToChain: string | null
  readonly Address: string
  readonly Partners: readonly string[]
  /**
   * Reads as 0 when the code holds no number, a value that encodeMultisigAccountShareCode refuses
   * to write.
   */
  readonly Threshold: number
  readonly isConfirmed: boolean
}

/** Members of an administrator's action, by their keys in the code. */
const actionKeys = {
  Admin: 'admin',
  ActionType: 'type',
  CreateTime: 'time',
  AimAddress: 'addr',
  SetFrozenState: 'frozen',
  Schedule: 'schedule',
  Delay: 'delay',
  Amount: 'amount',
  Symbol: 'symbol',
} as const satisfies Record<keyof ClaimedAction, string>

/**
 * The names chains go by inside the codes. They are looked up in both directions and the first
 * match wins, so no two chains may share one, and changing one makes codes written with the old
 * name read as chain null.
 */
const ProtocolNameOfChain: Partial<Record<ChainKey, string>> = {
  Bitcoin: 'btc',
  Ethereum: 'eth',
  Ethereum_Test: 'eth_test',
  EthereumPoW: 'ethw',
  EthereumFair: 'ethf',
  DARUViduv: 'kep',
  VEZavov: 'jx',
  BitcoinCash: 'bchn',
  BitcoinSV: 'bsv',
  Litecoin: 'ltc',
  Monero: 'xmr',
  Ripple: 'xrp',
  NameCoin: 'nmc',
  YChain: 'ychain',
  DOVUruv: 'oku',
  Dogecoin: 'doge',
  Binance: 'bnb',
  BinanceBSC: 'bsc',
  Polkadot: 'dot',
  Tron: 'trx',
  Zcash: 'zec',
  HecoChain: 'huo',
  Solana: 'sol',
  AptosChain: 'apt',
  BitcoinCashA: 'bcha',
}
/**
 * Pairs each protocol name with the chain's full name, since orders and accounts hold that name
 * and not the key.
 */
const protocolNames = Object.entries(ProtocolNameOfChain).map(([key, name]) => ({
  chain: chains[key as ChainKey].name,
  name,
}))
/**
 * Undefined for a chain outside the table; JSON then drops the member, and the reader gets null
 * for the chain.
 */
const protocolName = (chainName: string | null) => protocolNames.find(({ chain }) => chain === chainName)?.name
const chainFromProtocolName = (given: unknown) => protocolNames.find(({ name }) => name === given)?.chain ?? null

const CODEC_VERSION = families.multisig.version

// Reading. A member of another type than its own counts as absent

const LONGEST = 2048
/**
 * A text over the limit becomes empty as a whole and is not cut, so half an address or hash can't
 * pass for a full one.
 */
const text = (value: unknown) => (typeof value === 'string' && value.length <= LONGEST ? value : '')
/**
 * A bad entry stays in its place as an empty text, so the count is kept: ['a', 5] gives ['a', ''].
 */
const texts = (value: unknown) => (Array.isArray(value) ? value.map(text) : [])

/**
 * The part that payment requests and administrator requests have in common; requestOf writes it.
 */
const readRequest = ({ chain, hash, need }: Fields): SignRequest => ({
  BelongToChain: chainFromProtocolName(chain),
  TransactionHashToSign: text(hash),
  NeedSigner: texts(need),
})
/** The same record under other keys, without what is empty, zero, false or no plain value. */
const renamed = (record: Fields, keys: readonly (readonly [from: string, to: string])[]) =>
  Object.fromEntries(
    keys.flatMap(([from, to]) => (record[from] && typeof record[from] !== 'object' ? [[to, record[from]]] : [])),
  )

/**
 * The keys are the values of f in the codes, and write accepts no other name. Each entry holds the
 * action for the screens and the reader of d.
 */
const messages = {
  share: {
    action: ACTION.BindDAduriMultisigAccount,
    read: ({ addr, chain, partners, threshold, confirmed }: Fields): SharedAccount => ({
      Address: text(addr),
      BelongToChain: chainFromProtocolName(chain),
      Threshold: typeof threshold === 'number' ? threshold : 0,
      isConfirmed: confirmed === true,
      Partners: texts(partners),
    }),
  },
  request: {
    action: ACTION.RequestSigDAduriMultisigTx,
    // Amount, image and call data are left out when empty, so a reader can tell an absent member
    // by its key; the addresses and the symbol are present even when empty.
    read: (fields: Fields): PaymentSignRequest => ({
      ...readRequest(fields),
      Transaction: {
        FromAddress: text(fields.from),
        ToAddress: text(fields.to),
        TokenSymbol: text(fields.symbol),
        ...(text(fields.amount) && { AmountDefaultUnit: text(fields.amount) }),
        ...(text(fields.image) && { ImageUrl: text(fields.image) }),
        ...(text(fields.data) && { ContractData: text(fields.data) }),
      },
    }),
  },
  result: {
    action: ACTION.ResponseSigDAduriMultisigTx,
    read: ({ chain, hash, signer, sign }: Fields): SignResult => ({
      BelongToChain: chainFromProtocolName(chain),
      TransactionHashToSign: text(hash),
      Signer: text(signer),
      Sign: text(sign),
    }),
  },
  action: {
    action: ACTION.RequestSigDAduriMultisigSTV2AdminAction,
    read: (fields: Fields): AdminSignRequest => {
      // Turns actionKeys round for reading: the pair Admin, admin becomes admin, Admin, so renamed
      // maps the short keys back to the members.
      const keys = Object.entries(actionKeys).map(([member, key]) => [key, member] as const)
      return { ...readRequest(fields), AdminAction: renamed(fieldsOf(fields.info), keys) }
    },
  },
}

// Writing

const write = (version: number, f: keyof typeof messages, d: object | null | false): string[] =>
  d && version === CODEC_VERSION ? writeFrames(families.multisig, JSON.stringify({ f, d })) : []

/** Null when nobody is left to sign. */
function requestOf({ BelongToChain, NeedSigner: need, TransactionHashToSign: hash }: Order) {
  // An order without a hash gives null as well, since there would be nothing to sign.
  return hash && need.length > 0 ? { chain: protocolName(BelongToChain), need, hash } : null
}

export const multisigWalletQRCoder = {
  encodeMultisigAccountShareCode(version: number, account: MultisigAccount): string[] {
    const { Address: addr, BelongToChain, Partners, Threshold: threshold, isConfirmed: confirmed } = account
    const partners = Partners.map(({ Address }) => Address)
    const shared = { addr, chain: protocolName(BelongToChain), partners, threshold, confirmed }
    // An account without an address or with a threshold of 0 yields false, for which write returns
    // an empty list.
    return write(version, 'share', !!addr && threshold > 0 && shared)
  },

  encodeMultisigTxSignRequestCode(version: number, order: Order): string[] {
    const [request, payment] = [requestOf(order), order.Transaction && describePayment(order.Transaction)]
    // An order that has no transaction, or one that describePayment gives nothing for, gets no
    // code.
    if (!request || !payment) return []
    const {
      FromAddress: from,
      ToAddress: to,
      TokenSymbol: symbol,
      AmountDefaultUnit: amount,
      ImageUrl: image,
      ContractData: data,
    } = payment
    return write(version, 'request', { ...request, from, to, symbol, amount, image, data })
  },

  encodeMultisigTxSignResultCode(version: number, result: SignResult): string[] {
    const { BelongToChain, TransactionHashToSign: hash, Signer: signer, Sign: sign } = result
    // All four are needed to match a signature to its order, so a partial result gets no code.
    const isWhole = [BelongToChain, hash, signer, sign].every(Boolean)
    return write(version, 'result', isWhole && { chain: protocolName(BelongToChain), hash, signer, sign })
  },

  encodeMultisigAdminActionSignRequestCode(
    version: number,
    action: Pick<nstAdminAction, 'ActionTxSigOrder' | 'actionInfoForMultisigQRCode'>,
  ): string[] {
    const request = action.ActionTxSigOrder && requestOf(action.ActionTxSigOrder)
    // The same table as in reading, used from member to short key. Members that are empty, zero or
    // false are not sent, and the reader finds them absent.
    const info = renamed({ ...action.actionInfoForMultisigQRCode() }, Object.entries(actionKeys))
    return write(version, 'action', request && { ...request, info })
  },

  /** An unknown function gives a message without an action, on which screens do nothing. */
  parseData({ version, walletType, rawStr }: Message): ParsedMessage | null {
    // A wrong version or wallet type makes this false, which isFields turns into the null result
    // below.
    const envelope = version === CODEC_VERSION && walletType === 'MultisigAccount' && Tools.JSONParse(rawStr)
    if (!isFields(envelope)) return null
    const { f, d } = envelope
    // Searching the entries instead of indexing by f keeps inherited names such as toString from
    // matching.
    const message = Object.entries(messages).find(([name]) => name === f)?.[1]
    // When d is no record, the action is still given, but with null data.
    const data = message && isFields(d) ? message.read(d) : null
    return { walletType: 'MultisigAccount', version, action: message?.action ?? null, data }
  },
}
