import { BigNumber } from '@core/bigNumber'
import { _t, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { LayerTransaction } from '@nk/blockchain/chain/bitcoin/coin/LayerTransaction'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import type { Cost } from '@nk/blockchain/chain/tron/client'
import { TronUtil } from '@nk/blockchain/chain/tron/util'
import type { CrystalBTC } from '@nk/blockchain/chain/utxo/Crystal'
import type { TransactionBTC } from '@nk/blockchain/chain/utxo/TransactionBTC'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { ExchangeOrder } from '@function_module/exchange/order'
import type { RouteName } from '../../routes'
import { exchangeDirection, T2TDExchangeTxDirection } from './exchangeOrder'

/** One line of the details. Several values stand below one another. */
export interface Row {
  readonly title: string
  readonly value: string | readonly string[]
  readonly isWrong?: boolean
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
}
export interface Parties {
  readonly from: readonly Party[]
  readonly to: readonly Party[]
}

interface View {
  readonly ourAddress?: string | null
  readonly order: ExchangeOrder | null
}

/** What the details of one family of chains show. */
interface Layout {
  rows(transaction: BlockchainTransaction): readonly (Row | null)[]
  parties(transaction: BlockchainTransaction, view: View): Parties
  /** The title of the hash, where it isn't the transaction's own. */
  txID?(): string
  /** Rows of some histories don't tell everything: the page asks for the rest as it opens. */
  isIncomplete?(transaction: BlockchainTransaction): boolean
}

// Lines that families share

function block({ BlockNumber, ConfirmBlock }: BlockchainTransaction): Row {
  const confirmed = BlockNumber >= 0 && ConfirmBlock ? ` (${ConfirmBlock} Confirmed)` : ''
  return { title: _t('txDetailPage_ETH.block'), value: Math.max(0, BlockNumber) + confirmed }
}
const time = ({ Time }: BlockchainTransaction): Row => {
  return { title: _t('txDetailPage_ETH.time'), value: Tools.formatTimeStampS(Time) }
}
const failed = ({ ReceiptStatus }: BlockchainTransaction): Row | null =>
  ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.FAIL ? { title: 'Receipt', value: 'Fail', isWrong: true } : null

const addresses = ({ ShowFromAddress, ShowToAddress }: BlockchainTransaction): Parties => ({
  from: [{ address: ShowFromAddress }],
  to: [{ address: ShowToAddress }],
})

// EVM chains

function evmRows(transaction: NorvikDAduriTransaction & { readonly TxInfoType?: number }): (Row | null)[] {
  const { GasPrice, GasLimit, GasUsed, Nonce, TxInfoType } = transaction
  return [
    block(transaction),
    time(transaction),
    { title: _t('txDetailPage_ETH.gasPrice'), value: `${BigNumber(GasPrice).shiftedBy(-9).toFixed()} Gwei` },
    { title: _t('txDetailPage_ETH.gasLimit'), value: String(GasLimit) },
    { title: _t('txDetailPage_ETH.gasUsed'), value: String(GasUsed) },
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

const inTRX = (sun: BigNumber.Value) => `${TronUtil.toTRX(sun, 'sun')} TRX`
const burned = (sun?: number) => (sun ? `${BigNumber(sun).div(10).toFixed(0)} (${inTRX(sun)})` : '0')

/** One server tells only the sums, the other each part. */
function costRows({ Cost: cost, TxType }: { readonly Cost: Cost | null; readonly TxType: string }): Row[] {
  if (!cost) return []
  const isToken = TxType === BlockchainDef.TX_TYPE.TRC20TX
  const [netCost, energyCost] = [_t('txDetailPage_TRX.netCost'), _t('txDetailPage_TRX.energyCost')]
  if (cost.NoInfo)
    return [
      { title: netCost, value: String(cost.NetFee) },
      ...(isToken ? [{ title: energyCost, value: String(cost.EnergyUsageTotal) }] : []),
      ...(cost.Fee ? [{ title: _t('txDetailPage_TRX.fee'), value: inTRX(cost.Fee) }] : []),
    ]
  const { NetUsage = 0, EnergyUsage = 0, EnergyFee, OriginEnergyUsage = 0 } = cost
  const net = [
    `${_t('txDetailPage_TRX.netUsage')}: ${NetUsage}`,
    `${_t('txDetailPage_TRX.netFee')}: ${burned(cost.NetFee)}`,
    ...(cost.Fee ? [`${_t('MultiKeyTRX.fee')} ${inTRX(cost.Fee)}`] : []),
  ]
  const energy = [
    `${_t('txDetailPage_TRX.energyUsage')}: ${EnergyUsage}`,
    `${_t('txDetailPage_TRX.energyFee')}: ${burned(EnergyFee)}`,
    `${_t('txDetailPage_TRX.originEnergyUsage')}: ${OriginEnergyUsage}`,
  ]
  return [{ title: netCost, value: net }, ...(isToken ? [{ title: energyCost, value: energy }] : [])]
}

const tronRows = (transaction: BlockchainTransaction & { readonly Cost: Cost | null }) => [
  transaction.BlockNumber ? block(transaction) : null,
  time(transaction),
  ...costRows(transaction),
  failed(transaction),
]

// Chains with unspent outputs

function utxoRows(transaction: TransactionBTC & Partial<LayerTransaction>): (Row | null)[] {
  const { isPoolTx, Time, TxFeeString, feeSymbol, TxType, TokenSymbol, BalanceAtThatTime } = transaction
  const { OMNITX, BTC20TX } = BlockchainDef.TX_TYPE
  const waits = { title: _t('txDetailPage_BTC.state'), value: _t('coinPage.unconfirmed') }
  const noTime = { title: _t('txDetailPage_ETH.time'), value: 'unconfirmed' }
  const balance = () => `${transaction.AmountString(BalanceAtThatTime).defaultUnit} ${TokenSymbol}`
  return [
    ...(isPoolTx ? [] : [block(transaction), Time ? time(transaction) : noTime]),
    { title: _t('txDetailPage_BTC.fee'), value: `${TxFeeString.defaultUnit} ${feeSymbol}` },
    isPoolTx ? waits : null,
    TxType === BTC20TX ? failed(transaction) : null,
    // Before the network has decided, the balance doesn't count it yet
    TxType === OMNITX && BalanceAtThatTime !== undefined && transaction.isAccepted
      ? { title: _t('txDetailPage_BTC.balanceAtThatTime'), value: balance() }
      : null,
  ]
}

const hasNoCrystals = ({ InputCrystals, OutputCrystals }: TransactionBTC) =>
  InputCrystals.length === 0 && OutputCrystals.length === 0

/** The exchange's own addresses tell users nothing: they go by a name. */
function utxoParties(transaction: TransactionBTC, view: View): Parties {
  const { TxType, isCoinBase, InputCrystals, OutputCrystals } = transaction
  const { OMNITX, BTC20TX } = BlockchainDef.TX_TYPE
  if (TxType === BTC20TX || (TxType !== OMNITX && hasNoCrystals(transaction))) return addresses(transaction)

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
  return {
    from: isCoinBase ? [{ address: 'Coin base' }] : InputCrystals.map((input) => party(input, isPayout)),
    to: OutputCrystals.map((output) => party(output, isPayment && !isOwn(output))), // our change stays visible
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
    copies: forms ? { 'Copy legacy address': address, 'Copy cash address': forms.cash } : { Copy: address },
    amount: `${Value.defaultUnit} ${TokenSymbol}`,
    isOwn: isOwn && !ofExchange,
  }
}

/** The differences between the detail pages, by route. */
export const layouts: Readonly<Record<string, Layout | undefined>> = {
  transactionDetailETH: { rows: evmRows, parties: addresses },
  TransactionDetailPageTRX: { rows: tronRows, parties: addresses },
  transactionDetailBTC: { rows: utxoRows, parties: utxoParties, isIncomplete: hasNoCrystals },
  InternalTransactionDetailPage: {
    rows: (transaction) => [failed(transaction), block(transaction), time(transaction)],
    parties: ({ ShowFromAddress, ShowToAddress }) => ({
      from: [contractOr(ShowFromAddress)],
      to: [contractOr(ShowToAddress)],
    }),
    txID: () => _t('txDetailPage_Internal.txID'),
  },
} satisfies Partial<Record<RouteName, Layout>>
