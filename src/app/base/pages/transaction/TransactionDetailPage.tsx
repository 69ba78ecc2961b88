import { Button } from 'antd-mobile'
import type { ReactNode } from 'react'
import { _t, RedEvave } from '@core/globals'
import { HOUR, LIMIT, SECOND } from '@core/spans'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { NavBarPage } from '../../ui/BasePage'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { Address } from '../../ui/Address'
import { Amount } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation/navigation'
import { TokenCaveat } from '../token/AddressCaveat'
import { StateIcon, stateText } from '../token/TokenTxListCell'
import { changesAccount, isForeignNothing, isToBePaid, receiptStateOf, whyUnpaid } from '../token/txRow'
import { findExchangeOrder } from './exchangeOrder'
import { explorerButton, PartyView, RowView } from './parts'
import { layouts, noteRow, type Party, type Row } from './rows'
import { T2TDExchangeOrderDetailView } from './T2TDExchangeOrderDetailView'

interface Props {
  transaction: BlockchainTransaction
  /** Of the coin in whose history it stands. */
  ourAddress?: string
}

const ASK_AGAIN = 15 * SECOND
/** A user who still waits then may think of paying in another way. */
const LATE = HOUR
const directions = {
  SEND: 'txDetailPage_ETH.sent',
  RECEIPT: 'txDetailPage_ETH.received',
  SELF: 'txDetailPage_ETH.toYourself',
} as const

const drawParties = (title: string, parties: readonly Party[]) =>
  parties.length > 0 && (
    <>
      <small>{title}</small>
      {parties.map((party, i) => (
        <PartyView key={i} {...party} />
      ))}
    </>
  )
const drawRow = (row: Row) => <RowView key={row.title} {...row} />

const isUnconfirmed = ({ isPoolTx, isUnlisted }: BlockchainTransaction) => isPoolTx || isUnlisted

/** Why the money hasn't arrived, or may not. */
function caveatOn({ transaction, ourAddress }: Props): string | null {
  const { T2TDExchangeOrder: order, isUnlisted } = transaction
  const isLate = transaction.isWaiting && Date.now() - transaction.Time > LATE
  return (
    whyUnpaid(transaction) ??
    (isForeignNothing(transaction, ourAddress) ? _t('coinPage.foreignNothing') : null) ??
    (isUnlisted ? (isToBePaid(order) ? _t('sendTxPage.notListed') : order!.statusToString()) : null) ??
    (isLate ? _t('sendTxPage.mayArrive') : null)
  )
}

/** A plain payment that has come from somebody else. */
function isPaidByOthers({ transaction, ourAddress }: Props): boolean {
  const isCoinBase = 'isCoinBase' in transaction && transaction.isCoinBase
  const isPlain = !isCoinBase && !transaction.T2TDExchangeOrder && !transaction.isNFTTransaction
  const hasFailed = !isUnconfirmed(transaction) && receiptStateOf(transaction) === 'failed'
  const isGood = !hasFailed && !caveatOn({ transaction, ourAddress })
  return isPlain && isGood && transaction.TxDirection(ourAddress) === 'RECEIPT'
}

/** How much has moved, which way, and what became of it. */
function drawOutcome({ transaction, ourAddress, hidesAmount }: Props & { hidesAmount?: boolean }): ReactNode {
  const state = isUnconfirmed(transaction) ? 'pending' : receiptStateOf(transaction)
  const direction = state !== 'failed' && _t(directions[transaction.TxDirection(ourAddress)])
  const caveat = caveatOn({ transaction, ourAddress })
  return (
    <div className="card center">
      <span className="tile big">
        <StateIcon state={state} />
      </span>
      {!hidesAmount && <Amount text={transaction.AmountString().defaultUnit} size="hero" />}
      <small>
        {transaction.isNFTTransaction ? (transaction.Coin?.Name ?? 'NFT') : transaction.TokenSymbol}{' '}
        {changesAccount(transaction) ? _t('coinPage.changesAccount') : direction}
      </small>
      <b className={`state ${state}`}>{isUnconfirmed(transaction) ? _t('coinPage.unconfirmed') : stateText(state)}</b>
      {caveat && <small>{caveat}</small>}
    </div>
  )
}

/** The details of a transaction. What they are depends on the route. */
export class TransactionDetailPage extends NavBarPage<Props, { canSendAgain: boolean }> {
  override state = { canSendAgain: false }

  override componentDidMount(): void {
    super.componentDidMount()
    const { transaction } = this.props
    void this.updateExchangeOrder()
    if (transaction.isWaiting || this.layout?.isIncomplete?.(transaction)) void this._updateTxInfo()
    this.keepAsking()
  }
  protected override onFront(): void {
    if (this.isOpen) void this._updateTxInfo()
    else this.refreshPage() // the list behind may have asked first
  }
  private get isOpen(): boolean {
    const { transaction } = this.props
    return transaction.isPoolTx || receiptStateOf(transaction) === 'pending'
  }
  /** It gets its block, or its exchange goes on, while the user looks at it. */
  private keepAsking(): void {
    this.runDelay(() => {
      this.runInCurrentScene(() => this.onFront())
      this.keepAsking()
    }, ASK_AGAIN)
  }
  private get layout() {
    return layouts[this._pageSceneKey]
  }

  override renderNavigationTitle(): ReactNode {
    return _t('txDetailPage_ETH.txDetail')
  }
  /** The history below shows what became of the transaction. */
  override pagePopBack(): void {
    UIMgr.pop({ tradingStatue: this.props.transaction.ReceiptStatus, forceUpdateNumber: Date.now() })
  }

  private updateExchangeOrder(): Promise<void> {
    return findExchangeOrder(this.props.transaction, () => this.refreshPage(), true)
  }

  /** An answer that comes after the limit still shows. */
  async _updateTxInfo(): Promise<void> {
    const { transaction } = this.props
    if (!RedEvave.CurrentWallet) return
    const looked = transaction
      .updateTransactionInfo()
      .catch((error: unknown) => console.log('update tx info fail: ', error))
    // From "No clear answer" on, until a server lists it
    const refresh = Promise.all([looked, this.updateExchangeOrder()]).then(
      () => transaction.isWaiting && !!transaction.RawTxData && transaction.lastSaid !== 'listed',
    )
    const late = (canSendAgain: boolean) => this.setState({ canSendAgain })
    late(await this.waitFor(refresh, { limit: LIMIT.usual, late }).catch(() => false))
    this.refreshPage()
  }

  override renderPage(): ReactNode {
    const { transaction, ourAddress } = this.props
    const { layout } = this
    if (!layout) return null
    const order = transaction.T2TDExchangeOrder
    const { from, to } = layout.parties(transaction, { ourAddress, order })
    const rows = [...layout.rows(transaction), noteRow(transaction)].filter((row) => row !== null)
    const mainRows = rows.filter(({ isMain }) => isMain)
    return (
      <PullRefresh onRefresh={() => this._updateTxInfo()} refreshingText={_t('txDetailPage_ETH.updating')}>
        <TokenCaveat coin={transaction.Coin} />
        {drawOutcome({ ...this.props, hidesAmount: layout.hidesAmount?.(transaction) })}
        {!layout.hidesExchange && <T2TDExchangeOrderDetailView T2TDExchangeOrder={order} />}
        {from.length + to.length > 0 && (
          <div className="card">
            {drawParties(_t('txDetailPage_ETH.from'), from)}
            {from.length > 0 && isPaidByOthers(this.props) && (
              <small className="refunds">{_t('txDetailPage_ETH.refunds')}</small>
            )}
            {drawParties(_t('txDetailPage_ETH.to'), to)}
          </div>
        )}
        {mainRows.length > 0 && <div className="card">{mainRows.map(drawRow)}</div>}
        <div className="card quiet">
          {rows.filter(({ isMain }) => !isMain).map(drawRow)}
          <small>{layout.txID?.() ?? _t('txDetailPage_ETH.txID')}</small>
          <Address text={transaction.Hash} />
        </div>
      </PullRefresh>
    )
  }

  override renderFoot(): ReactNode {
    const { transaction } = this.props
    if (this.state.canSendAgain && isToBePaid(transaction.T2TDExchangeOrder))
      return (
        <Button block color="primary" onClick={() => this.pushPage('sendTransaction', { Transaction: transaction })}>
          {_t('sendTxPage.sendRemain')}
        </Button>
      )
    return this.layout?.hidesLink ? null : explorerButton(transaction)
  }
}
