/*
 * Describes the orders of the exchange services, along with signed contract calls, QR payments and
 * pushed messages. Field sets grow step by step: `payment` has what the orders built on it share,
 * `exchange` adds amounts and rates, and the older fixed-rate orders branch off from `payment` on
 * their own. `exchangeOrders` gives each pair one of three finished types, while `businessRecords`
 * has a separate type for each name. Only descriptions are made here; the managers come from the
 * store that takes them.
 */
import { bool, int, opt, text, type Fields, type RecordType, type RecordTypes } from '../recordManager'

/**
 * Each alias on the left stands for the manager's method on the right. `as const` keeps both sides
 * literal, so that the aliases can be typed as members.
 */
const names = {
  checkoutOrderByHash: 'get',
  getAllOrders: 'list',
  pushOrder: 'push',
  updateOrder: 'update',
  deleteOrder: 'delete',
} as const
/**
 * An order is kept under its `Hash`, so any field set passed in needs one.
 */
const order = <F extends Fields>(fields: F) =>
  ({ key: 'Hash', fields, names }) satisfies RecordType<F, string, typeof names>

/**
 * An order has two sides: what the customer pays and what is provided in return. The transaction
 * that provides is optional, so an order can be kept before that transaction exists.
 */
const payment = {
  Hash: text,
  Time: int,
  UpdateTime: int,
  Status: int,
  PaymentAddress: text,
  PaymentTxHash: text,
  ProvideToAddress: text,
  ProvideTxHash: opt(text),
  ProvideTxConfirmBlock: opt(int),
}

/**
 * Amounts, prices and rates are text, which keeps every digit where a floating-point number could
 * round.
 */
const exchange = {
  ...payment,
  PaymentTokenAmount: text,
  ProvideTokenAmount: text,
  PaymentTokenPrice: text,
  ProvideTokenPrice: text,
  Payment2ProvideRate: text,
  Payment2ProvideFeeRate: text,
  PaymentTxConfirmBlock: opt(int),
  LockAddress: text,
}
/**
 * One object stands behind every pair that uses it, so a field added here, or to the two types
 * below, reaches all those pairs at once.
 */
const plain = order(exchange)
/** With the tag of the wallet that has paid. */
const tagged = order({ ...exchange, WalletUniqueTag: opt(text) })
/** Paid out when the wallet claims it, with the server's signature. */
const claim = order({
  ...exchange,
  WalletUniqueTag: opt(text),
  isClaimed: bool(false),
  ClaimAmount: text('0'),
  ReclaimID: opt(text),
  ReclaimDeadline: opt(int),
  ClaimSignRSV: opt(text),
  ClaimOrderIndex: opt(int),
  ClaimTxInnerIndex: opt(int),
})

/** By exchange pair. */
export const exchangeOrders = {
  UsdtOmniToOKU: tagged,
  UsdtErc20ToOKU: tagged,
  UsdtTrc20ToOKU: tagged,
  KepErc20ToRuda: plain,
  UsdtOmniToYCoin: plain,
  UsdtErc20ToYCoin: plain,
  UsdtTrc20ToYCoin: plain,
  ZAZAKrc20ToUsdtOmni: plain,
  ZAZAKrc20ToUsdtErc20: plain,
  UsdtOmniToZAZAKrc20: plain,
  UsdtErc20ToZAZAKrc20: plain,
  Erc20OkuToOKU: tagged,
  Brc20OkuToOKU: tagged,
  Trc20OkuToOKU: tagged,
  Erc20TestOkuToOKU: tagged,
  OkuToErc20OKU: claim,
  OkuToBrc20OKU: claim,
  OkuToTrc20OKU: claim,
  OkuToErc20TestOKU: claim,
}

/** Orders at a fixed rate, from before the exchange pairs. */
const fixedRate = { ...payment, PaymentTxConfirmBlock: int, SignAddress: opt(text), SignedMessage: opt(text) }
/**
 * `OrderType` is left to the two orders that use this, because one keeps it as a number and the
 * other as text.
 */
const zaza = { ...fixedRate, USDTValue: text, ZAZAValue: text, USDTPrice: text, ZAZAPrice: text }

/**
 * Types made with `order` share its key and aliases. The last three spell out their own, since
 * they differ: QR payments go by `OrderID`, messages by `CompositeKey`, and signed calls have an
 * extra lookup for local transactions. `as const` keeps those hand-written names literal for the
 * typed managers.
 */
export const businessRecords = {
  RUDAMappingOrder: order({
    Hash: text,
    Time: int,
    UpdateTime: int,
    Value: text('0'),
    ERC20Address: opt(text),
    RUDAAddress: opt(text),
    Status: int,
    ERC20TxHash: text,
    ERC20TxBlock: int,
    ERC20ConfirmBlock: int,
    RUDATxHash: opt(text),
    RUDATxBlock: int,
    RUDATxConfirmBlock: int,
    SignedMessage: opt(text),
  }),
  USDT2ZAZAOrder: order({ ...zaza, OrderType: int, USDT2ZAZARate: text }),
  ZAZA2USDTOrder: order({ ...zaza, OrderType: text, ZAZA2USDTRate: text }),
  USDT2YCoinOrder: order({
    ...fixedRate,
    OrderType: text,
    USDTValue: text,
    YCoinValue: text,
    USDTPrice: text,
    YCoinPrice: text,
    USDT2YCoinRate: text,
    USDT2YCoinFeeRate: text,
  }),
  TransactionPersonalSig: {
    key: 'Hash',
    fields: {
      Hash: text,
      WalletID: text,
      Time: int,
      BelongToChain: text,
      ContractData: text,
      RawTxData: opt(text),
      ToAddress: opt(text),
      GasPrice: opt(text('0')),
      GasLimit: opt(text('0')),
      GasUsed: opt(text('0')),
      CumulativeGasUsed: opt(text('0')),
      Nonce: opt(int(0)),
      ReceiptStatus: opt(int(0)),
      BlockNumber: opt(int(0)),
      BlockHash: opt(text('')),
      ConfirmBlock: opt(int(0)),
      isLocalSendTx: bool(false),
      isUpdateFromListApi: bool(false),
    },
    names: {
      checkoutTransactionByHash: 'get',
      getLocalTransaction: 'getLocal',
      pushTransaction: 'push',
      updateTransaction: 'update',
      deleteTransaction: 'delete',
    },
  },
  QRPaymentHashSigORder: {
    key: 'OrderID',
    fields: {
      OrderID: text,
      RawHash: text,
      Descript: opt(text),
      BelongToChain: text,
      Time: int,
      TimeOutTime: opt(int),
      OrderServer: opt(text),
      WalletID: text,
      SignRSV: opt(text),
      OrderStatus: opt(int(0)),
      TxHash: opt(text),
      TxStatus: opt(int(0)),
      ContractStatus: opt(int(0)),
      ExtraData: opt(text),
      GasPrice: opt(text),
      GasLimit: opt(text),
    },
    names: {
      checkoutOrderByID: 'get',
      getAllOrders: 'list',
      pushOrder: 'push',
      updateOrder: 'update',
      deleteOrder: 'delete',
    },
  },
  PushDeFiMessage: {
    key: 'CompositeKey',
    fields: {
      CompositeKey: text,
      MessageID: text,
      PublishTime: int,
      BriefIntro: opt(text),
      DetailInfo: opt(text),
      HadRead: bool(false),
    },
    names: { getAllMessage: 'list', pushMessage: 'push', updateMessage: 'update', deleteMessage: 'delete' },
  },
} as const satisfies RecordTypes
