import type { Settings } from '@app/okuwallet/settings'
import type { OrderRecord } from './records'

type Field = keyof OrderRecord | 'SignAddress'
/** Wire name → order field, in the order of the wire. */
export type Members = Readonly<Record<string, Field>>

/** What the exchange service's families of pairs differ in. */
export interface Service {
  /** Reads race all bases and submissions try them in turn; else both go to the first one. */
  readonly multiline?: true
  /** Without a URL of its own the family is served at the exchange service's older address. */
  readonly hasDefaultUrl?: true
  readonly keySeed: keyof Settings['exchange']['keySeeds']
  /** `map_type` of the rates. A family without them trades at the rate of its setting. */
  readonly rates?: 'oku' | 'all'
  /** `map_type` of the accounts that pay out. */
  readonly payoutAccounts?: 'oku' | 'ych'
  /** The same for the accounts that take payments. */
  readonly lockAccounts?: 'ych'
  readonly submit: string
  /** The method that finds an order by its id, and the name of its field. */
  readonly find: readonly [method: string, field: string]
  /** The method that finds an order by a transaction and its inner index; else its hash is asked as an id. */
  readonly findByTx?: string
  /** The reply itself is the record, and carries no mark of success. */
  readonly isBare?: true
  /** What is signed and sent; it is read back from replies too. "?" leaves an empty member out, "!" writes it as "". */
  readonly message: Members
  /** What only replies have. The first member with a value gives a field. */
  readonly reply: Members
}

const fixedRate = {
  multiline: true,
  submit: 'create_encrypt_usdt_mapping',
  find: ['query_usdt_txhash_status', 'tx_hash'],
} as const

const forUsdt = (coin: string): Members => ({
  orderType: 'OrderType',
  usdtValue: 'PaymentTokenAmount',
  [`${coin}Value`]: 'ProvideTokenAmount',
  usdtPrice: 'PaymentTokenPrice',
  [`${coin}Price`]: 'ProvideTokenPrice',
  [`usdt2${coin}Rate`]: 'Payment2ProvideRate',
  feeRate: 'Payment2ProvideFeeRate',
  txHash: 'PaymentTxHash',
  paymentAddress: 'PaymentAddress',
  receiveAddress: 'ProvideToAddress',
  lockAddress: 'LockAddress',
})

const forZaza = (payer: Members): Members => ({
  orderType: 'OrderType',
  ...payer,
  usdtValue: 'PaymentTokenAmount',
  zazaValue: 'ProvideTokenAmount',
  usdtRate: 'PaymentTokenPrice',
  zazaRate: 'ProvideTokenPrice',
  usdt2zazaRate: 'Payment2ProvideRate',
  txHash: 'PaymentTxHash',
  rudaAddress: 'ProvideToAddress',
  lockAddress: 'LockAddress',
})
/** A Bitcoin address signs no messages, so the signer is named beside it. */
export const zazaFromOmni = forZaza({ btcAddress: 'PaymentAddress', erc20Address: 'SignAddress' })

const paidInRuda: Members = { rudaTxHash: 'ProvideTxHash', ruda_confirm_block_numbers: 'ProvideTxConfirmBlock' }

const mapping = {
  multiline: true,
  keySeed: 'usdtOku',
  rates: 'oku',
  find: ['get_order_detail_by_orderId', 'orderId'],
  findByTx: 'get_tx_status',
} as const
const mappingMessage: Members = {
  orderType: 'OrderType',
  fromValue: 'PaymentTokenAmount',
  fromPrice: 'PaymentTokenPrice',
  toValue: 'ProvideTokenAmount',
  toPrice: 'ProvideTokenPrice',
  from2toRate: 'Payment2ProvideRate',
  feeRate: 'Payment2ProvideFeeRate',
  paymentAddress: 'PaymentAddress',
  receiveAddress: 'ProvideToAddress',
}
const mappingReply: Members = {
  from_confirm_block_numbers: 'PaymentTxConfirmBlock',
  toTxHash: 'ProvideTxHash',
  to_confirm_block_numbers: 'ProvideTxConfirmBlock',
}

const families = {
  usdtOku: {
    ...fixedRate,
    keySeed: 'usdtOku',
    rates: 'oku',
    payoutAccounts: 'oku',
    message: { ...forUsdt('oku'), 'wid?': 'WalletUniqueTag', 'signAddress?': 'SignAddress' },
    reply: { okuTxHash: 'ProvideTxHash', oku_confirm_block_numbers: 'ProvideTxConfirmBlock' },
  },
  ycoin: {
    ...fixedRate,
    keySeed: 'ycoin',
    rates: 'all',
    payoutAccounts: 'ych',
    lockAccounts: 'ych',
    message: forUsdt('ycoin'),
    reply: { yTxHash: 'ProvideTxHash', y_confirm_block_numbers: 'ProvideTxConfirmBlock' },
  },
  zaza: {
    ...fixedRate,
    hasDefaultUrl: true,
    keySeed: 'zaza',
    message: forZaza({ erc20Address: 'PaymentAddress' }),
    reply: {
      btcAddress: 'PaymentAddress',
      from_rate: 'PaymentTokenPrice',
      to_rate: 'ProvideTokenPrice',
      from_to_rate: 'Payment2ProvideRate',
      ...paidInRuda,
    },
  },
  zazaBack: {
    ...fixedRate,
    hasDefaultUrl: true,
    keySeed: 'zaza',
    message: {
      orderType: 'OrderType',
      rudaAddress: 'PaymentAddress',
      lockAddress: 'LockAddress',
      zazaValue: 'PaymentTokenAmount',
      usdtValue: 'ProvideTokenAmount',
      zazaRate: 'PaymentTokenPrice',
      usdtRate: 'ProvideTokenPrice',
      zaza2usdtRate: 'Payment2ProvideRate',
      rudaTxHash: 'PaymentTxHash',
      usdtAddress: 'ProvideToAddress',
    },
    reply: { usdtTxHash: 'ProvideTxHash', usdt_confirm_block_numbers: 'ProvideTxConfirmBlock' },
  },
  kep: {
    hasDefaultUrl: true,
    keySeed: 'kep',
    submit: 'create_encrypt_ruda_mapping',
    find: ['query_txhash_status', 'tx_hash'],
    isBare: true,
    message: {
      erc20Address: 'PaymentAddress',
      erc20Value: 'PaymentTokenAmount',
      erc20TxHash: 'PaymentTxHash',
      rudaAddress: 'ProvideToAddress',
      lockAddress: 'LockAddress',
    },
    reply: { ethTxHash: 'PaymentTxHash', eth_confirm_block_numbers: 'PaymentTxConfirmBlock', ...paidInRuda },
  },
  burn: {
    ...mapping,
    payoutAccounts: 'oku',
    submit: 'create_token_to_oku_mapping',
    message: { ...mappingMessage, txHash: 'PaymentTxHash', 'wid?': 'WalletUniqueTag' },
    reply: mappingReply,
  },
  claim: {
    ...mapping,
    submit: 'create_oku_to_token_mapping',
    message: {
      ...mappingMessage,
      lockAddress: 'LockAddress',
      txHash: 'PaymentTxHash',
      'signAddress!': 'SignAddress',
      'wid?': 'WalletUniqueTag',
    },
    reply: { ...mappingReply, index: 'ClaimOrderIndex', erc20TxIndex: 'ClaimTxInnerIndex', nonce: 'ReclaimID' },
  },
} satisfies Record<string, Service>

export type Family = keyof typeof families
export const services: Readonly<Record<Family, Service>> = families
