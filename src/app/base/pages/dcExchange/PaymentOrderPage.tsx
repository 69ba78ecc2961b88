import { Button } from 'antd-mobile'
import { ReceiptText } from 'lucide-react'
import type { ReactNode } from 'react'
import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import { SECOND } from '@core/spans'
import type { PaymentOrder, SignedPayment } from '@function_module/dcExchange/codec'
import { createTransactions, paymentCoins, type PaymentRow, paymentRows } from '@function_module/dcExchange/paymentRows'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import { standingOf } from '@nk/blockchain/payment/nonces'
import { isCall } from '@nk/blockchain/payment/similar'
import { handOver } from '@nk/blockchain/payment/send'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { EmptyView } from '../../ui/controls'
import { RefreshFooter, RefreshState } from '../../ui/lists/RefreshListView'
import { Address, Call } from '../../ui/Address'
import { callInWords } from '../../ui/callInWords'
import { Amount, CoinIcon, formatAmount, formatFee } from '../../ui/figures'
import { whyFailed } from '../../ui/whyFailed'
import { alertFailedRefresh, awaitRenewal, refreshForPayment, renewForPayment } from '../payment/refreshCoin'
import { isLostAt } from '../payment/lostAt'
import { confirmPayment, confirmSending } from '../payment/questions'
import { type Signing, SiteOrderPage, Warning } from './SiteOrderPage'

const REFRESH_LIMIT = 25 * SECOND

function PaymentOrderCell({ row }: { row: PaymentRow | null }) {
  if (!row)
    return (
      <div className="card">
        <Warning text={_t('PaymentOrder.cannotPay')} />
      </div>
    )
  const { coin, fee, callData, obstacle } = row
  const feeSymbol = coin.GasToken?.Symbol ?? ''
  const callText = callInWords(coin, row.destination, callData)
  const balance = `${_t('PaymentOrder.balance')}: ${formatAmount(coin.Balance.defaultUnit, coin.Symbol)}`
  return (
    <div className="card site-entry">
      <header>
        <CoinIcon
          image={coin.ShowIcon}
          symbol={coin.Symbol}
          chain={coin.Contract && imageOfChain(coin.BelongToChain)}
        />
        <b>
          <Amount text={coin.formatValue(row.amount).defaultUnit} /> {coin.Symbol}
        </b>
      </header>
      <small>{_t('sendTxPage.sendTo')}</small>
      <Address text={row.destination} />
      {callData && (
        <>
          {callText && <Warning text={callText.join(' ')} />}
          <small>{_t('paymentETHPage.contractData')}</small>
          <Call data={callData} />
        </>
      )}
      <div className="pair">
        <span>{_t('sendTxPage.maxFee')}</span>
        <span>{fee ? <Amount text={fee} unit={feeSymbol} /> : _t('sendTxPage.feeUnknown')}</span>
      </div>
      {obstacle && (
        <Warning text={_t(`PaymentOrder.${obstacle}`) + (obstacle === 'notEnoughBalance' ? ` (${balance})` : '')} />
      )}
    </div>
  )
}

/** A line for each coin: among many small payments, a large one would not be seen. Nor would a call that takes tokens. */
function summaryOf(rows: readonly PaymentRow[]): string[] {
  const calls = rows.flatMap((row) => callInWords(row.coin, row.destination, row.callData) ?? [])
  const sums = [...new Set(rows.map(({ coin }) => coin))].map((coin) => {
    const own = rows.filter((row) => row.coin === coin)
    const amount = BigNumber.sum(...own.map((row) => row.amount)).toFixed()
    const fee = BigNumber.sum(...own.map((row) => row.fee ?? 0)).toFixed()
    const cost = `${_t('sendTxPage.maxFee')}: ${formatFee(fee, coin.GasToken?.Symbol)}`
    return `${formatAmount(coin.formatValue(amount).defaultUnit, coin.Symbol)} (${cost})`
  })
  return [...sums, ...calls]
}

interface Props {
  paymentWallet: WalletAccount
  paymentData: PaymentOrder
  paymentType?: 'isDCE'
}
interface State {
  /** Absent until the coins are refreshed. */
  rows?: readonly (PaymentRow | null)[]
}

/** Signs the payments of an exchange site's order. The site sends them to their chains. */
export class PaymentOrderPage extends SiteOrderPage<Props, SignedPayment, State> {
  override state: State = {}

  protected get wallet() {
    return this.props.paymentWallet
  }
  protected get order() {
    return this.props.paymentData
  }
  protected readonly unclear = 'sendTxPage.noAnswer'

  override componentDidMount(): void {
    super.componentDidMount()
    void this.listPayments()
  }
  private async listPayments(): Promise<void> {
    const coins = paymentCoins(this.wallet, this.order.Txs)
    if (coins.length === 0) return this.setState({ rows: [] })
    this.showActivityToast(_t('coinPage.updateInfo'))
    const timer = this.runDelay(() => {
      this.hideActivityToast()
      this.toastMessage(_t('coinPage.updateTimeOut'), 1500)
      this.refreshPage() // an answer still counts
    }, REFRESH_LIMIT)
    try {
      await Promise.all(coins.map((coin) => refreshForPayment(coin)))
      this.setState({ rows: await paymentRows(this.wallet, this.order.Txs) })
    } catch (error) {
      if (this.didMount) alertFailedRefresh(this, error, { text: _t('common.ok'), onPress: () => this.popPage() })
    } finally {
      this.cleanDelayTimer(timer)
      this.hideActivityToast()
    }
  }

  protected async prepare(): Promise<Signing<SignedPayment> | null> {
    await awaitRenewal(this, Promise.all(paymentCoins(this.wallet, this.order.Txs).map(renewForPayment)))
    const { rows = [] } = this.state
    // Busy: the questions below would else come to who has left
    const created = this.waitFor(createTransactions(rows), { busy: _t('paymentETHPage.creatingTx') })
    const payments = await created.catch(whyFailed)
    if (!Array.isArray(payments)) {
      this.refreshPage() // a fee may have changed
      this.showAlert(_t('paymentETHPage.createTxFail'), payments ?? _t('paymentETHPage.createTxFailMsg'), {
        text: _t('common.ok'),
      })
      return null
    }
    const transactions = payments.map(({ transaction }) => transaction)
    for (const [i, transaction] of transactions.entries()) {
      const { coin, destination, callData } = rows[i]!
      if (!callData && isLostAt(coin, destination)) {
        this.showAlert('', _t('paymentETHPage.tokenContract'))
        return null
      }
      if (!(await confirmPayment(this, transaction, isCall(transaction) ? 'call' : 'site'))) return null
    }
    const after = (signing: Promise<unknown>, i: number) => signing.then(() => payments[i]!)
    return {
      whatIsSigned: [_t('PaymentOrder.signsPayments'), ...summaryOf(rows.filter((row) => row !== null))].join('\n'),
      withPassword: (wallet, password) => transactions.map((each) => wallet.signTransaction(each, password)).map(after),
      withCard: (done) =>
        this.trySignDCTransactionWithCardWallet(this.wallet, transactions, ({ data }) => done(data.map(after))),
      onDevice: payments.map((payment) => (navTitle, done) => [
        'RequestColdWalletPaymentSignedPage',
        { navTitle, Trans: payment.transaction, onSignedTx: () => done(payment) },
      ]),
    }
  }
  /** Another phone may have paid while this one waited for a password or a device: the chain takes one for each nonce. */
  protected override async mayLeave(payments: readonly SignedPayment[]): Promise<boolean> {
    for (const { transaction } of payments) {
      if (!transaction.checkNonceForSending) continue
      const asked = this.waitFor(transaction.checkNonceForSending(), {
        busy: _t('common.refreshing'),
        limit: REFRESH_LIMIT,
      })
      const nonces = await asked.catch(() => null)
      if (!nonces || standingOf(nonces) === 'used') {
        this.showAlert(_t('sendTxPage.verifyFail'), _t(nonces ? 'sendTxPage.nonceDifferent' : 'common.noAnswer'))
        return false
      }
      if (!(await confirmSending(transaction, { nonces }))) return false
    }
    return true
  }
  protected feedback(url: string, orderID: string, payments: readonly SignedPayment[]) {
    const transactions = payments.map(({ transaction }) => transaction)
    return handOver(transactions, () => this.site.signTransactionActionFeedback(url, orderID, payments))
  }

  override renderNavigationTitle(): ReactNode {
    return _t('PaymentOrder.payment')
  }
  override renderPage(): ReactNode {
    const { rows } = this.state
    if (!rows) return this.didMount && !this.isBusy && <RefreshFooter state={RefreshState.Refreshing} />
    if (rows.length === 0) return <EmptyView icon={ReceiptText} title={_t('PaymentOrder.noPaymentList')} />
    const hasCall = rows.some((row) => row?.callData)
    return (
      <>
        {/* Beside the call, other payments or its own length would push it out of sight */}
        {this.renderOrderHead(_t('DCExchange.paymentWallet'), hasCall && 'QRPaymentPage.cannotCheck')}
        <h2 className="section">{_t('DCExchange.paymentOrder')}</h2>
        {rows.map((row, i) => (
          <PaymentOrderCell key={i} row={row} />
        ))}
        {this.renderDescription()}
      </>
    )
  }
  override renderFoot(): ReactNode {
    const { rows = [] } = this.state
    if (rows.length === 0) return null
    const canPay = !!this.unanswered || rows.every((row) => row?.isPaymentConditionMeets())
    return (
      <Button block color="primary" disabled={this.isDone || !canPay} onClick={() => void this.sign()}>
        {_t('DCExchange.payment')}
      </Button>
    )
  }
}
