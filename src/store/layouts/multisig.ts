import { bool, float, int, opt, text, type Fields, type RecordType } from '../recordManager'

const names = { getAll: 'list' } as const
const type = <F extends Fields>(fields: F) =>
  ({ key: 'CompositeKey', fields, names }) satisfies RecordType<F, string, typeof names>

export const multisigAccount = type({
  CompositeKey: text,
  WalletID: text,
  Name: text('MultisigAccount'),
  Describe: opt(text),
  HoldingChainCoin: text('[]'),
  HoldingNFToken: text('[]'),
  LastQRPaymentToken: opt(text),
  HashSigOrder: text('[]'),
  PinCode: opt(text),
  FilterZeroCurrency: opt(bool(false)),
  MinValueToFilterCurrency: opt(float(0)),
  Address: text,
  BelongToChain: text,
  UniqueTag: opt(text),
  Partners: text('[]'),
  Threshold: opt(int(0)),
  isConfirmed: opt(bool(false)),
  TransactionOrders: text('[]'),
  /** The contract's, as in "1.0.0". */
  Version: text('0.0.0'),
  FallbackVersion: opt(text),
  /** The call that creates it, until the chain has it. */
  Creation: opt(text),
})

/** `CoinKey` and `TxKey` lead to the transaction that the partners sign. */
export const multisigOrder = type({
  CompositeKey: text,
  UID: text,
  WalletID: text,
  CreateTime: opt(int),
  Tag: opt(text),
  Partners: text,
  Threshold: int,
  TransactionHashToSign: opt(text),
  hadSigned: opt(text),
  ExecTransaction: opt(text),
  CoinKey: text,
  TxKey: text,
  /** Of the shop that has asked for the payment. */
  SendFeedback: opt(text),
})
