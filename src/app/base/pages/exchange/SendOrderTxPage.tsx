import { ArrowDown } from 'lucide-react'
import type { ReactNode } from 'react'
import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t } from '@core/globals'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { T2TDexOrderBase } from '@function_module/exchange'
import type { AssetInfo } from '@function_module/exchange/assets'
import { tradesOku } from '@function_module/exchange/pairTable'
import { Address } from '../../ui/Address'
import { Amount } from '../../ui/figures'
import { CostCard } from '../payment/CostCard'
import { SendTransactionPage } from '../payment/SendTransactionPage'
import { AssetIcon, keyTypeName } from './parts'
import './exchange.css'

/** The last look at an order of the exchange tab, and its payment's way to the network. */
export class SendOrderTxPage extends SendTransactionPage<{ onRefused?(): void }> {
  private wasRefused = false
  private get order(): T2TDexOrderBase | null {
    return this.props.Transaction?.T2TExchangeOrder ?? null
  }
  private tellTab(): void {
    if (this.order) sendAppEvent(APP_EVENT.onHadSendT2TDExchangeOrder, this.order)
  }

  /** Also without a clear answer the form below must not offer the same payment again. */
  override pagePopBack(): void {
    if (this.mayBeOut) this.tellTab()
    super.pagePopBack()
  }

  /** By whatever way the user has left. Before that the tab could close under this page. */
  override componentWillUnmount(): void {
    super.componentWillUnmount()
    if (this.wasRefused && !this.mayBeOut) this.props.onRefused?.()
  }

  override _sendTxErrorAlert(...alert: Parameters<SendTransactionPage['_sendTxErrorAlert']>): void {
    this.wasRefused = true
    super._sendTxErrorAlert(...alert)
  }

  override _sendTxSuccessAlert(): void {
    if (!this.didMount) return this.tellTab()
    this.finish()
    const success = _t('T2TExchange.exchangeSuccess')
    const [title, message] = this.order?.needManualReclaim
      ? [success, _t('T2TExchange.exchangeSuccessWithClaim')]
      : ['', success]
    const onPress = () => {
      this.tellTab()
      this.runDelay(() => this.popPage(), 200)
    }
    this.showAlert(title, message, { text: _t('common.ok'), onPress })
  }

  override renderNavigationTitle(): ReactNode {
    return _t('T2TExchange.exchange')
  }
  override _renderCommonTxView(transaction: BlockchainTransaction): ReactNode {
    const { order } = this
    if (!order || !tradesOku(order.pair)) return super._renderCommonTxView(transaction)
    return (
      <>
        <DealCard
          title={_t('T2TExchange.payment')}
          amount={order.paymentValueString().defaultUnit}
          info={order.paymentTokenInfo}
          keyType={order.PaymentToken && keyTypeName(order.PaymentToken)}
          address={order.PaymentAddress}
        >
          {/* What is burnt goes to nobody */}
          {order.pair.family !== 'burn' && this._transToString(transaction)}
        </DealCard>
        <ArrowDown className="deal-arrow" />
        <DealCard
          title={_t('T2TExchange.receive')}
          amount={order.provideValueString().defaultUnit}
          info={order.provideTokenInfo}
          keyType={order.ProvideToken && keyTypeName(order.ProvideToken)}
          address={order.ProvideToAddress}
        />
        <CostCard
          transaction={transaction}
          coin={transaction.Coin}
          amount={order.paymentValueString().defaultUnit}
          withPayout={false}
        />
      </>
    )
  }
}

interface DealProps {
  title: string
  amount: string
  info: AssetInfo | undefined
  keyType: string | null | undefined
  address: string | null
  children?: ReactNode
}

function DealCard({ title, amount, info, keyType, address, children }: DealProps) {
  return (
    <div className="card deal">
      <small>{title}</small>
      <Amount text={amount} size="hero" />
      <span className="chip">
        <AssetIcon info={info} />
        {[info?.Symbol, keyType].filter(Boolean).join(' · ')}
      </span>
      <Address text={address ?? ''} />
      {children}
    </div>
  )
}
