import { bool, int, opt, text, type Fields, type RecordType } from '../recordManager'

/** Of everything that moves coins. */
const moved = {
  Hash: text,
  WalletID: text,
  Time: int,
  FromAddress: text(''),
  ToAddress: text(''),
  Amount: text('0'),
  ReceiptStatus: opt(int(0)),
  BlockNumber: opt(int(0)),
  BlockHash: opt(text('')),
  ConfirmBlock: opt(int(0)),
  isLocalSendTx: bool(false),
  isUpdateFromListApi: bool(false),
  isPoolTx: bool(false),
}
/** Of every chain. */
export const tx = { ...moved, RawTxData: opt(text), Remarks: opt(text) }

/** One of several transfers inside a transaction. */
const inner = { CompositeKey: text, InnerIndex: int(0) }
/** What a contract moves while a transaction runs. */
export const internalTx = { ...moved, ...inner }
const transferredToken = {
  ContractAddress: text,
  TokenName: opt(text),
  TokenSymbol: text,
  TokenDecimal: opt(int(18)),
}

/** Crystals, the inputs and outputs, are JSON texts. */
export const utxo = {
  isCoinBase: opt(bool(false)),
  ValueIn: opt(text),
  ValueOut: opt(text),
  TxFee: opt(text),
  InputCrystals: opt(text),
  OutputCrystals: opt(text),
  ChangeAddress: opt(text),
}
/** Older records name stored crystals. */
const crystalKeys = { InputCrystalKeyList: opt(text), OutputCrystalKeyList: opt(text) }

const { Amount: _amount, ...tokenTx } = tx
const bitcoinTx = { ...utxo, ...crystalKeys, FeeRate: opt(text) }
const bitcoinToken = {
  ...tokenTx,
  ...bitcoinTx,
  TokenName: opt(text),
  TokenSymbol: text,
  TokenDecimal: int(18),
  ContractData: opt(text),
  IndexInBlock: int(0),
}

const contractCall = { ContractData: opt(text('')), IndexInBlock: opt(int(0)) }
export const evmTx = {
  ...tx,
  ...contractCall,
  GasPrice: opt(text('0')),
  GasLimit: opt(text('0')),
  GasUsed: opt(text('0')),
  CumulativeGasUsed: opt(text('0')),
  Nonce: opt(int(0)),
}
export const evmTokenTx = { ...evmTx, ...inner, ...transferredToken }

const { BlockHash: _hash, ...txWithoutBlockHash } = tx
/** `Cost` is the JSON text of the fee record. */
const tronTx = { ...txWithoutBlockHash, ...contractCall, Cost: opt(text) }
export const tronActionTx = { ...tronTx, ...inner, ...transferredToken }
/**
 * Partners sign `hashUnSignPairs` of the `rawTransaction`; `hashSignedPairs` gathers the signatures. The shop that hears of
 * the payment must outlast a restart in between.
 */
const signing = {
  hashUnSignPairs: opt(text),
  hashSignedPairs: opt(text),
  isUnFinish: bool(false),
  SendFeedback: opt(text),
}
const tronSigning = { ...signing, rawTransaction: opt(text) }

const names = {
  checkoutTransactionByHash: 'get',
  checkoutTransactionByKey: 'get',
  checkoutTransaction: 'get',
  getLocalTransaction: 'getLocal',
  pushTransaction: 'push',
  pushCoinTransaction: 'push',
  updateTransaction: 'update',
  deleteTransaction: 'delete',
} as const

const bitcoinNames = {
  checkoutTransactionBTCByHash: 'get',
  getLocalTransaction: 'getLocal',
  pushCoinTransactionBTC: 'push',
  updateTransactionBTC: 'update',
  deleteTransactionBTC: 'delete',
} as const

export const transaction = <F extends Fields>(fields: F) =>
  ({ key: 'Hash', fields, names }) satisfies RecordType<F, string, typeof names>
/** Two transfers of one transaction are two records. */
export const transfer = <F extends Fields>(fields: F) =>
  ({ key: 'CompositeKey', fields, names }) satisfies RecordType<F, string, typeof names>

export const bitcoinTransactions = {
  TransactionBTC: { key: 'Hash', fields: { ...tx, ...bitcoinTx }, names: bitcoinNames },
  TransactionMultiSigBTC: transaction({ ...tx, ...bitcoinTx, ...signing }),
  TransactionOmni: transaction({ ...bitcoinToken, PropertyID: int, OmniTokenAmount: text('0') }),
  /** `RawTxDataList` is the JSON text of the three signed transactions of a transfer sent from here. */
  TransactionBTC20: transaction({
    ...bitcoinToken,
    InscriptionId: text,
    BTC20TokenAmount: text('0'),
    RawTxDataList: opt(text),
  }),
} as const

const { BlockNumber: _number, BlockHash: _block, ConfirmBlock: _confirmations, ...ledgerTx } = tx
const { isPoolTx: _pool, ...moneroTx } = tx
const heldTx = { ...tx, ...bitcoinTx, HoldAmount: text('0') }

/** Of the UTXO chains beside Bitcoin and the chains with accounts. */
export const chainTransactions = {
  TransactionBCH: transaction({ ...tx, ...utxo, ...crystalKeys }),
  TransactionBCHA: transaction({ ...tx, ...utxo, ...crystalKeys }),
  TransactionLTC: transaction({ ...tx, ...utxo, ...crystalKeys }),
  TransactionBSV: transaction({ ...tx, ...utxo, ...crystalKeys }),
  TransactionNMC: transaction(heldTx),
  TransactionDOGE: transaction({ ...tx, ...utxo }),
  TransactionZEC: transaction({ ...tx, ...utxo }),
  TransactionXRP: transaction({
    ...ledgerTx,
    SourceTag: opt(int(0)),
    DestinationTag: opt(int(0)),
    TxFee: opt(text('0')),
    Sequence: opt(int(0)),
    LedgerVersion: opt(int(0)),
    IndexInLedger: opt(int(0)),
  }),
  /** The two lists hold whole outputs, not keys. */
  TransactionXMR: transaction({
    ...moneroTx,
    FromAddress: opt(text),
    ToAddress: opt(text),
    isCoinBase: opt(bool(false)),
    PublicKey: opt(text),
    TxFee: opt(text),
    FeeRate: opt(text),
    FeeMask: int(10000),
    InputCrystalKeyList: opt(text('[]')),
    OutputCrystalKeyList: opt(text('[]')),
    PaymentID: opt(text),
    ChangeAddress: opt(text),
  }),
  TransactionDOT: transaction({ ...heldTx, Nonce: opt(int(0)) }),
  TransactionBNB: transaction({
    ...tx,
    HoldAmount: text('0'),
    TxFee: opt(text),
    Nonce: text('0'),
    TxAsset: text('BNB'),
    TxSubtype: int(1),
    TxType: text(''),
    Memo: opt(text),
    ChangeAddress: opt(text),
  }),
  TransactionSOL: transaction({ ...tx, TxFee: opt(text), Nonce: opt(int(0)) }),
}

export const tronTransactions = {
  TransactionTRX: transaction({ ...tronTx, Nonce: int(0) }),
  TransactionTRC20: transfer({ ...tronActionTx, Nonce: int(0) }),
  TransactionMultiKeyTRX: transaction({ ...tronTx, ...tronSigning }),
  TransactionMultiKeyTRC20: transfer({ ...tronActionTx, ...tronSigning }),
}
