import { BigNumber } from '@core/bigNumber'
import { _t, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { LayerTransaction } from '@nk/blockchain/chain/bitcoin/coin/LayerTransaction'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import type { TransactionXMR } from '@nk/blockchain/chain/monero/coin/TransactionXMR'
import type { MoneroUTXO } from '@nk/blockchain/chain/monero/MoneroUTXO'
import type { TransactionDOT } from '@nk/blockchain/chain/polkadot/coin/TransactionDOT'
import type { TransactionXRP } from '@nk/blockchain/chain/ripple/coin/TransactionXRP'
import type { Cost } from '@nk/blockchain/chain/tron/client'
import { TronUtil } from '@nk/blockchain/chain/tron/util'
import type { CrystalBTC } from '@nk/blockchain/chain/utxo/Crystal'
import type { TransactionBTC } from '@nk/blockchain/chain/utxo/TransactionBTC'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { T2TDexOrderBase } from '@function_module/exchange'
import type { RouteName } from '../../routes'
import { formatAmount } from '../../ui/figures'
import { feeOf } from '../token/txRow'
import { exchangeDirection, T2TDExchangeTxDirection } from './exchangeOrder'

/** One line of the details. Several values stand below one another. */
export interface Row {
  readonly title: string
  readonly value: string | readonly string[]
  readonly isWrong?: boolean
  /** Fee and time, which everybody asks for. The other rows stand in a quieter card below them. */
  readonly isMain?: boolean
}

/** Who paid or was paid. */
export interface Party {
  readonly address: string
  /** A second form of the address, or its name. */
  readonly further?: string
  /** What can be copied, by the texts of the menu. */
  readonly copies?: Readonly<Record<string, string>>
  readonly amount?: string
  readonly isOwn?: boolean
  /** What the payer's coins held beyond the payment, and what comes back. */
  readonly isChange?: boolean
}
export interface Parties {
  readonly from: readonly Party[]
  readonly to: readonly Party[]
}

interface View {
  readonly ourAddress?: string | null
  readonly order: T2TDexOrderBase | null
}

/** What the details of one family of chains show. */
interface Layout {
  rows(transaction: BlockchainTransaction): readonly (Row | null)[]
  parties(transaction: BlockchainTransaction, view: View): Parties
  /** The title of the hash, where it isn't the transaction's own. */
  txID?(): string
  /** Rows of some histories don't tell everything: the page asks for the rest as it opens. */
  isIncomplete?(transaction: BlockchainTransaction): boolean
  /** The amounts stand beside the parties, and no sum above them. */
  hidesAmount?(transaction: BlockchainTransaction): boolean
  /** No exchange pays in or out on these chains, so there is no order to show. */
  readonly hidesExchange?: boolean
  readonly hidesLink?: boolean
}

// Lines that families share

function block({ BlockNumber, ConfirmBlock }: Pick<BlockchainTransaction, 'BlockNumber' | 'ConfirmBlock'>): Row {
  const confirmed =
    BlockNumber >= 0 && ConfirmBlock
      ? ` (${_t('txDetailPage_ETH.confirmed').replace('{}', formatAmount(ConfirmBlock))})`
      : ''
  return { title: _t('txDetailPage_ETH.block'), value: formatAmount(Math.max(0, BlockNumber)) + confirmed }
}
const time = ({ Time }: BlockchainTransaction): Row => {
  const value = Time ? Tools.formatTimeStampS(Time) : _t('txDetailPage_ETH.noTime')
  return { title: _t('txDetailPage_ETH.time'), value, isMain: true }
}
function fee(transaction: BlockchainTransaction): Row | null {
  const cost = feeOf(transaction)
  return (
    cost && { title: _t(cost.isMost ? 'sendTxPage.maxFee' : 'txDetailPage_BTC.fee'), value: cost.text, isMain: true }
  )
}
const failed = ({ ReceiptStatus }: BlockchainTransaction): Row | null =>
  ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.FAIL
    ? { title: _t('txDetailPage_ETH.receipt'), value: _t('txDetailPage_ETH.fail'), isWrong: true }
    : null

export const noteRow = ({ note }: BlockchainTransaction): Row | null =>
  note ? { title: _t('paymentETHPage.remark'), value: note, isMain: true } : null

const addresses = ({ ShowFromAddress, ShowToAddress }: BlockchainTransaction): Parties => ({
  from: [{ address: ShowFromAddress }],
  to: ShowToAddress === '0x0' ? [] : [{ address: ShowToAddress }], // it pays nobody
})

// EVM chains

const inGwei = (price: BigNumber.Value) => formatAmount(BigNumber(price).shiftedBy(-9).toFixed(), 'Gwei')

export function evmRows(
  transaction: NorvikDAduriTransaction<object> & { readonly TxInfoType?: number },
  priceText = inGwei,
): (Row | null)[] {
  const { BlockNumber, GasPrice, GasLimit, GasUsed, Nonce, TxInfoType } = transaction
  return [
    fee(transaction),
    time(transaction),
    BlockNumber > 0 ? block(transaction) : null,
    { title: _t('txDetailPage_ETH.gasPrice'), value: priceText(GasPrice) },
    { title: _t('txDetailPage_ETH.gasLimit'), value: formatAmount(GasLimit) },
    { title: _t('txDetailPage_ETH.gasUsed'), value: formatAmount(GasUsed) },
    { title: 'Nonce', value: String(Nonce) },
    TxInfoType === undefined ? null : { title: _t('txDetailPage_ETH.txType'), value: String(TxInfoType) },
    failed(transaction),
  ]
}

const Fomo3D = '0xA62142888ABa8370742bE823c1782D17A0389Da1'
const contractOr = (address: string): Party =>
  Tools.isSameAddress(address, Fomo3D)
    ? { address, further: 'Fomo3D' }
    : { address: address && Tools.addHexHeader(address) }

// TRON

const inTRX = (sun: BigNumber.Value) => formatAmount(TronUtil.toTRX(sun, 'sun'), 'TRX')
const burned = (sun?: number) => (sun ? `${formatAmount(BigNumber(sun).div(10).toFixed(0))} (${inTRX(sun)})` : '0')

/** One server tells only the sums, the other each part. */
function costRows({ Cost: cost, TxType }: { readonly Cost: Cost | null; readonly TxType: string }): Row[] {
  if (!cost) return []
  const { TRC20TX, MultiKeyTRC20TX } = BlockchainDef.TX_TYPE
  const isToken = TxType === TRC20TX || TxType === MultiKeyTRC20TX
  const [netCost, energyCost] = [_t('txDetailPage_TRX.netCost'), _t('txDetailPage_TRX.energyCost')]
  if (cost.NoInfo)
    return [
      { title: netCost, value: inTRX(cost.NetFee ?? 0) },
      ...(isToken ? [{ title: energyCost, value: formatAmount(cost.EnergyUsageTotal ?? 0) }] : []),
    ]
  const { NetUsage = 0, EnergyUsage = 0, EnergyFee, OriginEnergyUsage = 0 } = cost
  const net = [
    `${_t('txDetailPage_TRX.netUsage')}: ${formatAmount(NetUsage)}`,
    `${_t('txDetailPage_TRX.netFee')}: ${burned(cost.NetFee)}`,
  ]
  const energy = [
    `${_t('txDetailPage_TRX.energyUsage')}: ${formatAmount(EnergyUsage)}`,
    `${_t('txDetailPage_TRX.energyFee')}: ${burned(EnergyFee)}`,
    `${_t('txDetailPage_TRX.originEnergyUsage')}: ${formatAmount(OriginEnergyUsage)}`,
  ]
  return [{ title: netCost, value: net }, ...(isToken ? [{ title: energyCost, value: energy }] : [])]
}

const tronRows = (transaction: BlockchainTransaction & { readonly Cost: Cost | null }) => [
  transaction.Cost && fee(transaction),
  time(transaction),
  transaction.BlockNumber > 0 ? block(transaction) : null,
  ...costRows(transaction),
  failed(transaction),
]

// Chains with unspent outputs

function utxoRows(transaction: TransactionBTC & Partial<LayerTransaction>): (Row | null)[] {
  const { isPoolTx, TxType, TokenSymbol, BalanceAtThatTime } = transaction
  const { OMNITX, BTC20TX } = BlockchainDef.TX_TYPE
  const balance = () => formatAmount(transaction.AmountString(BalanceAtThatTime).defaultUnit ?? 0, TokenSymbol)
  return [
    fee(transaction),
    ...(isPoolTx ? [] : [time(transaction), block(transaction)]),
    TxType === BTC20TX ? failed(transaction) : null,
    // Before the network has decided, the balance doesn't count it yet
    TxType === OMNITX && BalanceAtThatTime !== undefined && transaction.isAccepted
      ? { title: _t('txDetailPage_BTC.balanceAtThatTime'), value: balance() }
      : null,
  ]
}

/** Of what another phone has paid, the inputs alone may be known. */
const lacksOutputs = ({ OutputCrystals }: TransactionBTC) => OutputCrystals.length === 0

/** The exchange's own addresses tell users nothing: they go by a name. */
function utxoParties(transaction: TransactionBTC, view: View): Parties {
  const { TxType, isCoinBase, InputCrystals, OutputCrystals } = transaction
  const { OMNITX, BTC20TX } = BlockchainDef.TX_TYPE
  if (TxType === BTC20TX || (TxType !== OMNITX && lacksOutputs(transaction))) return addresses(transaction)

  const direction = exchangeDirection(transaction, view.order)
  const isPayment = direction === T2TDExchangeTxDirection.PaymentTx
  const isPayout = direction === T2TDExchangeTxDirection.ProvideTx
  if (TxType === OMNITX) {
    const { FromAddress, ToAddress } = transaction
    const toExchange = isPayment || Tools.isSameAddress(view.order?.LockAddress, ToAddress)
    const exchange = { address: _t('T2TExchange.lockAddress') }
    return {
      from: [isPayout ? exchange : { address: FromAddress }],
      to: [toExchange ? exchange : { address: ToAddress }],
    }
  }
  const isOwn = ({ OwnerAddress }: CrystalBTC) => OwnerAddress === view.ourAddress
  const party = (crystal: CrystalBTC, ofExchange: boolean) =>
    crystalParty(transaction, crystal, { isOwn: isOwn(crystal), ofExchange })
  // What goes to the payer alone is the payment itself
  const hasChange = InputCrystals.some(isOwn) && !OutputCrystals.every(isOwn)
  return {
    from: isCoinBase ? [{ address: 'Coin base' }] : InputCrystals.map((input) => party(input, isPayout)),
    to: OutputCrystals.map((output) => ({
      ...party(output, isPayment && !isOwn(output)), // our change stays visible
      isChange: hasChange && isOwn(output),
    })),
  }
}

function crystalParty(
  { chain, TokenSymbol }: TransactionBTC,
  { OwnerAddress, Value }: CrystalBTC,
  { isOwn, ofExchange }: { isOwn: boolean; ofExchange: boolean },
): Party {
  const owner = OwnerAddress ?? ''
  const forms = chain.util?.addressForms?.(owner)
  const address = ofExchange ? _t('T2TExchange.lockAddress') : (forms?.legacy ?? owner)
  return {
    address,
    ...(forms && !ofExchange && { further: forms.cash }),
    copies: forms
      ? { [_t('txDetailPage_BTC.copyLegacy')]: address, [_t('txDetailPage_BTC.copyCash')]: forms.cash }
      : { [_t('common.copy')]: address },
    amount: formatAmount(Value.defaultUnit ?? 0, TokenSymbol),
    isOwn: isOwn && !ofExchange,
  }
}

// XRP

const tagRow = (title: string, tag: number): Row | null => (tag ? { title, value: String(tag), isMain: true } : null)

const xrpRows = (transaction: TransactionXRP) => [
  fee(transaction),
  time(transaction),
  tagRow('Source Tag', transaction.SourceTag),
  tagRow('Destination Tag', transaction.DestinationTag),
  { title: _t('txDetailPage_XRP.ledger'), value: formatAmount(transaction.LedgerVersion) },
  { title: 'Sequence', value: String(transaction.Sequence) },
  failed(transaction),
]

// Monero

/** Of a row of the history, only the account's own inputs and outputs are known. */
function moneroParties({ isCoinBase, InputCrystals, OutputCrystals, TokenSymbol }: TransactionXMR): Parties {
  const party = ({ OwnerAddress, Value }: MoneroUTXO) => ({
    address: OwnerAddress ?? '',
    amount: formatAmount(Value.defaultUnit, TokenSymbol),
  })
  const isMined = isCoinBase && InputCrystals.length > 0
  return { from: isMined ? [{ address: 'Coin base' }] : InputCrystals.map(party), to: OutputCrystals.map(party) }
}

// Polkadot, the Binance beacon chain, Solana

const isOfType = ({ TxType }: BlockchainTransaction, type: string) =>
  TxType === (BlockchainDef.TX_TYPE as Readonly<Record<string, string | undefined>>)[type]

function fixedFeeRows(
  transaction: BlockchainTransaction & { readonly Nonce: number; readonly Memo?: string },
): (Row | null)[] {
  const { BlockNumber, ConfirmBlock, Nonce, Memo } = transaction
  const isBNB = isOfType(transaction, 'BNBTX')
  // Past the threshold nobody counts on
  const counted = ConfirmBlock <= BlockchainDef.TX_CONFIRMATION_BLOCK ? ConfirmBlock : 0
  return [
    fee(transaction),
    time(transaction),
    Memo ? { title: 'MEMO', value: Memo, isMain: true } : null,
    BlockNumber > 0 ? block({ BlockNumber, ConfirmBlock: counted }) : null,
    isOfType(transaction, 'SOLTX') ? null : { title: isBNB ? 'Sequence' : 'Nonce', value: String(Nonce) },
    failed(transaction),
  ]
}

function fixedFeeParties(transaction: BlockchainTransaction, { ourAddress }: View): Parties {
  if (!isOfType(transaction, 'DOTTX')) return addresses(transaction)
  const transfer = transaction as TransactionDOT
  const to = transfer._processToAddress().map(({ toAddress, amount }) => ({
    address: toAddress,
    amount: formatAmount(transfer.chain.formatValue(amount).defaultUnit, transaction.TokenSymbol),
    isOwn: toAddress === ourAddress,
  }))
  return { ...addresses(transaction), to }
}

/** The differences between the detail pages, by route. */
export const layouts: Readonly<Record<string, Layout | undefined>> = {
  transactionDetailETH: { rows: evmRows, parties: addresses },
  TransactionDetailPageTRX: { rows: tronRows, parties: addresses },
  transactionDetailBTC: { rows: utxoRows, parties: utxoParties, isIncomplete: lacksOutputs },
  transactionDetailXRP: { rows: xrpRows, parties: addresses, hidesExchange: true, hidesLink: true },
  transactionDetailPageXMR: {
    rows: (transaction) => [fee(transaction), time(transaction), block(transaction)],
    parties: moneroParties,
    hidesAmount: () => true,
    hidesExchange: true,
    hidesLink: true,
  },
  TransactionDetailPageDOT: {
    rows: fixedFeeRows,
    parties: fixedFeeParties,
    hidesAmount: (transaction) => isOfType(transaction, 'DOTTX'),
    hidesExchange: true,
  },
  TransactionDetailPageAPT: {
    rows: (transaction: NorvikDAduriTransaction<object>) =>
      evmRows(transaction, (price) => formatAmount(String(price), 'Octa')),
    parties: addresses,
  },
  InternalTransactionDetailPage: {
    rows: (transaction) => [time(transaction), block(transaction), failed(transaction)],
    parties: ({ ShowFromAddress, ShowToAddress }) => ({
      from: [contractOr(ShowFromAddress)],
      to: [contractOr(ShowToAddress)],
    }),
    txID: () => _t('txDetailPage_Internal.txID'),
  },
} satisfies Partial<Record<RouteName, Layout>>
