import { bool, int, keyList, opt, text, type Fields, type RecordType, type RecordTypes } from '../recordManager'

/** A coin of a wallet. `Transaction` has its transactions' keys. */
export const holding = {
  CompositeKey: text,
  Address: text,
  WalletID: text,
  AddressIndex: int(0),
  Balance: text('0'),
  Remark: opt(text),
  Transaction: keyList,
}
export const utxoHolding = { ...holding, UnspentOut: text('[]') }
export const evmHolding = { ...holding, Nonce: int(0) }
/** The address as it was given, where that is not the chain's own form. */
export const sourceAddress = { PrimarySourceAddress: opt(text) }
export const internalTransfers = { InternalTransactions: text('[]') }

export const tokenInfo = { Name: text, ContractAddress: text, Symbol: text('Token'), Decimal: int(18) }
export const tokenHolding = { ...holding, ...tokenInfo }

const names = { getToken: 'find', pushToken: 'push', updateToken: 'update', deleteToken: 'delete' } as const
const one = (id: string) => [['WalletID', id], ['WalletID'], [id], ['Remark']]

export const coin = <F extends Fields>(fields: F) =>
  ({ key: 'CompositeKey', fields, names, criteria: one('Address') }) satisfies RecordType<F, string, typeof names>
/** Several matches give the list. */
export const coins = <F extends Fields>(fields: F) => ({ ...coin(fields), several: true })
export const token = <F extends Fields>(fields: F, id: keyof F & string = 'ContractAddress') =>
  ({ key: 'CompositeKey', fields, names, criteria: one(id) }) satisfies RecordType<F, string, typeof names>

const { ContractAddress: _contract, ...bitcoinTokenInfo } = tokenInfo
const reserves = { ReservedBalance: text('0'), FrozenBalance: text('0') }
const bitcoinToken = { ...holding, ...bitcoinTokenInfo, ...reserves }

export const bitcoinHoldings = {
  CoinBTC: {
    ...coin(utxoHolding),
    names: { getCoinBTC: 'find', pushCoinBTC: 'push', updateCoinBTC: 'update', deleteCoinBTC: 'delete' },
  },
  /** `Partners` are keys of `MultiSigPartner`; `UnTransaction` are the transactions still being signed. */
  CoinMultiSigBTC: coin({
    ...bitcoinToken,
    Tag: opt(text),
    Partners: text('[]'),
    Symbol: text('BTC'),
    Decimal: int(8),
    SignTotal: opt(int),
    RedeemScript: text,
    UnTransaction: text('[]'),
    MultiRename: opt(text),
  }),
  CoinOmni: {
    ...token({ ...bitcoinToken, PropertyID: int }, 'PropertyID'),
    names: { getCoinOmni: 'find', pushCoinOmni: 'push', updateCoinOmni: 'update', deleteCoinOmni: 'delete' },
  },
  CoinBTC20: {
    ...token({ ...bitcoinToken, InscriptionId: text }, 'InscriptionId'),
    names: { getCoinBTC20: 'find', pushCoinBTC20: 'push', updateCoinBTC20: 'update', deleteCoinBTC20: 'delete' },
  },
} as const

/** Here `AddressIndex` is text: a number made from the partners' addresses. */
const multiKey = { AddressIndex: text('0'), UnTransaction: text('[]') }
export const multiKeyHoldings = {
  CoinMultiKeyTRX: coin({
    ...utxoHolding,
    ...multiKey,
    Threshold: int(1),
    ActiveId: int(2),
    Keys: text('[]'),
    isActivity: bool(false),
    MultiRename: opt(text),
  }),
  CoinMultiKeyTRC20: token({ ...tokenHolding, ...multiKey }),
}

/** Of the UTXO chains beside Bitcoin and the chains with accounts. */
export const chainHoldings = {
  CoinBCH: coin(utxoHolding),
  CoinBCHA: coin(utxoHolding),
  CoinLTC: coin(utxoHolding),
  CoinBSV: coin(utxoHolding),
  CoinNMC: coin(utxoHolding),
  CoinDOGE: coin(utxoHolding),
  CoinZEC: coin(utxoHolding),
  /** `isActivity` is null until the ledger has been asked. */
  CoinXRP: coins({ ...holding, isActivity: opt(bool), Sequence: int(0), OwnerCount: int(0) }),
  /** `EncVK` is the private view key, enciphered. */
  CoinXMR: coin({ ...utxoHolding, EncVK: opt(text), AccountServerState: opt(text) }),
  CoinDOT: coin({ ...holding, Nonce: int(0) }),
  CoinBNB: coin({ ...holding, Nonce: int(0), AccountNumber: text('0') }),
  CoinSOL: coin(holding),
}

/** Co-signers of M-of-N coins, one for each public key. */
export const partners = {
  MultiSigPartner: {
    key: 'MultiSigKey',
    fields: { MultiSigKey: text, Address: text(''), PublicKey: text(''), Tag: text('') },
    names: {
      checkoutMultiSigPartnerByKey: 'get',
      pushMultiSigPartner: 'push',
      updateMultiSigPartner: 'update',
      deleteMultiSigPartner: 'delete',
    },
  },
} as const satisfies RecordTypes
