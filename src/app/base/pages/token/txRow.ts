import { _t, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import { NotReadYet } from '@store/recordManager'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { isNft } from '@nk/blockchain/wallet/NFTHolder'
import type { T2TDexOrderBase } from '@function_module/exchange'
import { awaitsPayment } from '@function_module/exchange/order'
import type { Destination, Params, RouteName } from '../../routes'
import { formatAmount, shortAddress } from '../../ui/figures'

/** A long history comes after the first screen, and one that the disk doesn't give only from the network. */
export function asFarAsRead(rows: () => readonly BlockchainTransaction[]): readonly BlockchainTransaction[] {
  try {
    return rows()
  } catch (error) {
    if (error instanceof NotReadYet) return []
    throw error
  }
}

/** What a row of a history says. */
export interface TxRow {
  readonly tone: 'send' | 'receipt' | 'self'
  readonly amount: string
  /** Where it isn't the coin's own. */
  readonly symbol?: string
  readonly state: 'accepted' | 'failed' | 'pending' | 'unconfirmed'
  /** Whom it went to or came from. Absent while the network hasn't taken the transaction. */
  readonly party?: string
  readonly notes?: readonly string[]
}

const Fomo3D = '0xA62142888ABa8370742bE823c1782D17A0389Da1'

const tones = { SEND: 'send', RECEIPT: 'receipt', SELF: 'self' } as const

export function receiptStateOf({ ReceiptStatus }: BlockchainTransaction): 'accepted' | 'failed' | 'pending' {
  const { ACCEPT, FAIL } = BlockchainDef.TX_RECEIPT_STATUS
  if (ReceiptStatus === ACCEPT) return 'accepted'
  return ReceiptStatus === FAIL ? 'failed' : 'pending'
}

/**
 * Why no block has taken a payment, if none will: another one has its place, or its time is over where nothing can take that. What
 * replaced it may have paid the same receiver: "nothing was paid" would invite a second one.
 */
export function whyUnpaid(transaction: BlockchainTransaction): string | null {
  if (!transaction.isLocalSendTx || transaction.state !== 'dead') return null
  return _t(transaction.givesWayAfter === Infinity ? 'sendTxPage.expired' : 'sendTxPage.replaced')
}

/** No TRX can be paid to oneself, or to nobody: such a row has changed the account's keys or staked. */
export const changesAccount = ({ TxType, FromAddress, ToAddress }: BlockchainTransaction): boolean => {
  const { TRXTX, MultiKeyTRXTX }: Readonly<Record<string, string | undefined>> = BlockchainDef.TX_TYPE
  return [TRXTX, MultiKeyTRXTX].includes(TxType) && (ToAddress === '0x0' || Tools.isSameAddress(FromAddress, ToAddress))
}

/**
 * Anybody can have a token's contract list a transfer of nothing, also out of this wallet, to an address that looks like one
 * that was paid before. Who copies it from there pays a thief.
 */
export function isForeignNothing(transaction: BlockchainTransaction, ourAddress: string | null | undefined): boolean {
  const { Coin: coin, isLocalSendTx } = transaction
  if (isLocalSendTx || !coin || isNft(coin) || !(isEvm(coin) || coin.isTronChainToken)) return false
  const direction = transaction.TxDirection(ourAddress)
  // The calls by which partners carry out an account's payments pay it no coins
  const isTheirs = coin.Contract
    ? direction !== 'SELF'
    : direction === 'RECEIPT' && !coin.BelongToWallet?.isMultisigAccount
  return isTheirs && transaction.AmountString().minimumUnit === '0'
}

/**
 * A server that lies could write a sentence where addresses belong, some words in each, and lead users to a site that takes
 * their backup words.
 */
export const looksLikeAddress = (text: string): boolean =>
  /^(0x[0-9a-f]+|([a-z]+:)?[a-z0-9]{20,}|coin ?base)$/i.test(text)

function partyOf(transaction: BlockchainTransaction, tone: TxRow['tone']): string {
  if (changesAccount(transaction)) return _t('coinPage.changesAccount')
  if (tone === 'self') return _t('coinPage.txDirection_Self')
  const address = tone === 'send' ? transaction.ShowToAddress : transaction.ShowFromAddress
  if (!looksLikeAddress(address)) return ''
  const name = Tools.isSameAddress(address, Fomo3D) ? 'Fomo3D' : shortAddress(address)
  return `${_t(tone === 'send' ? 'coinPage.to' : 'coinPage.from')} ${name}`
}

/** The transfers of main coins, which also call contracts. */
function isContractCall({ TxType }: BlockchainTransaction, amount: string): boolean {
  const { ETHTX, KEPXTX, JXCTX, YCTX }: Readonly<Record<string, string | undefined>> = BlockchainDef.TX_TYPE
  return amount === '0' && [ETHTX, KEPXTX, JXCTX, YCTX].includes(TxType)
}

/** The network says what it took once the transaction is in a block: until then, the most that it may take. */
export function feeOf(transaction: BlockchainTransaction): { text: string; isMost: boolean } | null {
  // What no block has taken costs nothing. For a contract's account another wallet has paid
  if (whyUnpaid(transaction) || transaction.Coin?.BelongToWallet?.isMultisigAccount) return null
  const fee = transaction.TxFeeString.defaultUnit
  const isMost = fee === '0' && receiptStateOf(transaction) === 'pending' && !transaction.ConfirmBlock
  const amount = isMost ? transaction.MaxFeeString?.defaultUnit : fee
  if (!amount || (isMost && amount === '0')) return null
  return { text: formatAmount(amount, transaction.feeSymbol), isMost }
}

function feeNotes(transaction: BlockchainTransaction, amount: string): string[] {
  const fee = feeOf(transaction)
  if (!fee) return []
  const paid = isContractCall(transaction, amount) ? 'coinPage.contractTxFee' : 'coinPage.feeStr'
  return [`${_t(fee.isMost ? 'coinPage.maxFee' : paid)} ${fee.text}`]
}

const isCrossChain = ({ TxType, TxSubtype }: BlockchainTransaction) => {
  const { BNBTX }: Readonly<Record<string, string | undefined>> = BlockchainDef.TX_TYPE
  return TxType === BNBTX && TxSubtype === 2
}

export function txRow(coin: BlockChainCoin, transaction: BlockchainTransaction, order?: T2TDexOrderBase | null): TxRow {
  const tone = tones[transaction.TxDirection(coin.Address)]
  const amount = transaction.AmountString().defaultUnit
  const party = partyOf(transaction, tone)
  // The history of BNB also lists the other assets of its chain
  const asset = coin.isBNBChainToken && { symbol: transaction.TokenSymbol }
  const row = { tone, amount, ...asset, party, state: receiptStateOf(transaction) }
  if (transaction.isInternalTransaction) return { ...row, notes: [_t('txDetailPage_Internal.internalTx')] }
  const why = whyUnpaid(transaction)
  if (why) return { ...row, notes: [why] }
  if (transaction.isUnlisted && isToBePaid(order))
    return { tone, amount, state: 'unconfirmed', notes: [_t('sendTxPage.notListed')] }
  // An exchange that has ended its order neither stops the payment nor gives it back: who read "Failed" would pay again
  const own = transaction.isUnlisted ? 'unconfirmed' : row.state
  if (order) return { ...row, ...exchangeRow(tone, order), state: order.stage === 'ended' ? own : stateOfOrder(order) }
  if (transaction.isPoolTx) return { tone, amount, state: 'unconfirmed' }
  if (isForeignNothing(transaction, coin.Address)) return { ...row, notes: [_t('coinPage.foreignNothing')] }
  const notes = tone === 'receipt' ? [] : feeNotes(transaction, amount)
  return { ...row, notes: isCrossChain(transaction) ? [...notes, _t('manageTxListPage.bnbCrossChain')] : notes }
}

const stateOfOrder = ({ stage }: T2TDexOrderBase) => (stage === 'done' ? 'accepted' : 'pending')

/** Whether a payment may go out again: for an exchange order that has ended it would get nothing. */
export const isToBePaid = (order: T2TDexOrderBase | null | undefined): boolean => !order || awaitsPayment(order.stage)

function exchangeRow(tone: TxRow['tone'], order: T2TDexOrderBase): Pick<TxRow, 'party' | 'notes'> {
  const paid = tone === 'send'
  const status = order.statusToString()
  return {
    party: `${_t(paid ? 'coinPage.to' : 'coinPage.from')} ${_t('T2TExchange.lockAddress')}`,
    notes: [_t(paid ? 'T2TExchange.exchangeOut' : 'T2TExchange.exchangeIn'), status].filter(Boolean),
  }
}

type Fits = (coin: BlockChainCoin, transaction: BlockchainTransaction) => boolean

/** The first row that fits wins. Unfinished transactions lead to their signing. */
type DetailRoute = Extract<RouteName, `${'t' | 'T' | 'InternalT'}ransactionDetail${string}`>
type SigningRoute = 'RequestMultiSigBTCSignPage' | 'RequestMultiKeyTRXSignPage'
type TxDestination = [DetailRoute, Params<DetailRoute>] | Destination<SigningRoute>

const routes: readonly (readonly [Fits, DetailRoute | SigningRoute])[] = [
  [(coin, { isInternalTransaction }) => isEvm(coin) && isInternalTransaction === true, 'InternalTransactionDetailPage'],
  [(coin) => coin.isAPTChainToken, 'TransactionDetailPageAPT'],
  [(coin) => isEvm(coin), 'transactionDetailETH'],
  [(coin, { isUnFinish }) => isUtxo(coin) && isUnFinish === true, 'RequestMultiSigBTCSignPage'],
  [(coin) => isUtxo(coin), 'transactionDetailBTC'],
  [(coin) => coin.isRippldAduriToken, 'transactionDetailXRP'],
  [(coin) => coin.isMoneroChainToken, 'transactionDetailPageXMR'],
  [(coin, { isUnFinish }) => coin.isTronChainToken && isUnFinish === true, 'RequestMultiKeyTRXSignPage'],
  [(coin) => coin.isTronChainToken, 'TransactionDetailPageTRX'],
  [(coin) => coin.isDOTChainToken || coin.isBNBChainToken || coin.isSOLChainToken, 'TransactionDetailPageDOT'],
]
const isEvm = (coin: BlockChainCoin) => coin.isETHChainToken || coin.isNorvikDAduriToken
const isUtxo = (coin: BlockChainCoin) => 'keyPrefix' in coin.chain

/** The page that a tap on a transaction opens, with its parameters. */
export function txRoute(coin: BlockChainCoin, transaction: BlockchainTransaction): TxDestination | null {
  const route = routes.find(([fits]) => fits(coin, transaction))?.[1]
  if (!route) return null
  if (route === 'RequestMultiSigBTCSignPage' || route === 'RequestMultiKeyTRXSignPage')
    return [route, { Trans: transaction }] as Destination<SigningRoute> // the table vouches for its class
  const navTitle = `${_t('coinPage.txDetail')}-${coin.Symbol}`
  return [route, { transaction, navTitle, ourAddress: coin.Address ?? undefined }]
}
