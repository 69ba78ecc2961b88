import { Check, ChevronDown, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { BigNumber } from '@core/bigNumber'
import { APP_EVENT } from '@core/events'
import { _t, AppSetting } from '@core/globals'
import { LIMIT, MINUTE } from '@core/spans'
import { isRecent } from '@core/tools'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { NavBarPage } from '../../ui/BasePage'
import { Amount, CoinIcon, CoinName, formatAmount } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation/navigation'
import { QRCode } from '../../ui/qr'
import { Sheet } from '../../ui/sheets'
import { whyFailed } from '../../ui/whyFailed'
import { amountText, whyUnclear } from '../../ui/amount'
import { AmountCard } from '../payment/AmountCard'
import { AddressCaveat, WhatToSend } from './AddressCaveat'
import { DeviceCaveat } from './DeviceCaveat'
import {
  type AmountUnit,
  convertAmount,
  currencies,
  decimalsOf,
  nameOf,
  payeeOf,
  priceOf,
  receiptText,
} from './receipt'

interface State {
  token: BlockChainCoin | null
  /** As typed, in `currency`. */
  inputAmount: string
  currency: AmountUnit
}

/** An older one is asked for anew. */
const PRICE_AGE = MINUTE

const logNoPrice = (error: unknown) => console.log('no news of the price: ', error)

const iconOf = (coin: BlockChainCoin) => (
  <CoinIcon image={coin.ShowIcon} symbol={coin.Symbol} chain={coin.Contract && imageOfChain(coin.BelongToChain)} />
)

interface Props {
  wallet: WalletAccount
  /** Else the one that was last chosen here: a shared account's code would go on asking for the user's own money. */
  token?: BlockChainCoin
}

/** A code that asks for an amount of one of the wallet's coins. */
export class QRPaymentReceiptPage extends NavBarPage<Props, State> {
  override state: State = { token: null, inputAmount: '', currency: 'coin' }

  /** In whole coins, at the price that is known when the page is drawn. */
  private get amount(): string {
    const { token, inputAmount, currency } = this.state
    return token ? convertAmount(inputAmount, token, currency) : '0'
  }
  get QRCodeText(): string {
    const { token } = this.state
    return token ? receiptText(this.amount, token) : ''
  }

  override componentDidMount(): void {
    super.componentDidMount()
    const token = this.props.token ?? this.props.wallet?.LastQRPaymentToken
    if (token) this.setState({ token }, () => void this.checkDecimals(token))
    else if (this.props.wallet) this.runDelay(() => UIMgr.pop(), 500)
    this.keepPrice()
    // The chain may confirm the account while its page stands open
    this.addEvent(APP_EVENT.MultisigAccountInfoChange, () => this.refreshPage())
  }
  protected override onFront(): void {
    void this.renewPrice()
  }
  /** A shop may leave its code standing for days. */
  private keepPrice(): void {
    this.runDelay(() => {
      void this.renewPrice()
      this.keepPrice()
    }, PRICE_AGE)
  }

  override renderNavigationTitle(): ReactNode {
    return _t('qrPaymentReceiptPage.receiptQRCode')
  }

  override renderPage(): ReactNode {
    const { token, inputAmount, currency } = this.state
    if (!token) return null
    const { QRCodeText } = this
    const asksForAmount = Number(this.amount) > 0
    const unit = currency === 'coin' ? token.Symbol : currency
    return (
      <>
        <div className="card">
          <button type="button" className="row" onClick={() => this.chooseToken()}>
            {iconOf(token)}
            <span className="grow">
              <b>{token.ShowSymbol}</b>
              <small>
                <CoinName text={nameOf(token)} />
              </small>
            </span>
            <ChevronDown aria-label={_t('qrPaymentReceiptPage.receiptToken')} />
          </button>
        </div>
        <AmountCard
          aria-label={_t('qrPaymentReceiptPage.amount')}
          placeholder="0"
          value={inputAmount}
          onChange={(text) => this.onInputAmountChanged(text)}
          isWrong={this.problem !== null}
          coin={
            <button type="button" className="chip" onClick={() => this.chooseCurrency()}>
              {unit}
              <ChevronDown />
            </button>
          }
          balance={this.renderExchangeRate(token)}
        />
        <AddressCaveat caveat={token.addressCaveat} />
        <DeviceCaveat coin={token} />
        {QRCodeText && (
          <div className="card center">
            <QRCode value={QRCodeText} logo={token.ShowIcon} />
            {currency === 'coin' && asksForAmount && (
              <Amount text={BigNumber(inputAmount).toFixed()} unit={token.Symbol} /> // 1,500 may be meant as a thousand and a half, or as one and a half
            )}
            <small>{_t(`qrPaymentReceiptPage.${asksForAmount ? 'onlyThisApp' : 'scanToPayment'}`)}</small>
            <small>{payeeOf(token, this.props.wallet)}</small>
          </div>
        )}
        {QRCodeText && <WhatToSend coin={token} />}
      </>
    )
  }

  /** Why the code asks for no amount, though one is typed. */
  private get problem(): string | null {
    const { token, currency, inputAmount } = this.state
    const lacksPrice = token && currency !== 'coin' && !priceOf(token, currency)
    return whyUnclear(inputAmount) ?? (lacksPrice ? _t('qrPaymentReceiptPage.haveNoTokenPriceMsg') : null)
  }
  private renderExchangeRate(token: BlockChainCoin): ReactNode {
    const { currency } = this.state
    const { problem } = this
    if (problem)
      return (
        <span role="alert">
          <TriangleAlert />
          <span>{problem}</span>
        </span>
      )
    if (currency === 'coin') return null
    return (
      <small>
        {_t('qrPaymentReceiptPage.exchangeToken')} <Amount text={BigNumber(this.amount).toFixed()} /> {token.Symbol}
        {' · '}
        {_t('qrPaymentReceiptPage.exchangeRate')} <Amount text={String(priceOf(token, currency))} /> {currency}
      </small>
    )
  }

  onInputAmountChanged(typed: string): void {
    const { token, currency, inputAmount } = this.state
    if (!token) return
    const amount = amountText(inputAmount, typed, decimalsOf(currency, token))
    if (amount === inputAmount) return this.refreshPage()
    this.setState({ inputAmount: amount })
    void this.renewPrice()
  }
  /** The page may have stood open since yesterday: then its price is gone before the answer comes. */
  private async renewPrice(): Promise<void> {
    const { token, currency } = this.state
    if (!token || currency === 'coin' || isRecent(token.MarketPrice?.time ?? 0, PRICE_AGE)) return
    this.refreshPage()
    await token.updateMarketPrice().catch(logNoPrice)
    this.refreshPage()
  }

  /** A change of coin or unit begins anew, with an empty field: a digit typed before a zero would count tenfold. */
  private begin(token: BlockChainCoin, currency: AmountUnit = 'coin'): void {
    this.dismissPrompt()
    this.setState({ token, currency, inputAmount: '' })
  }
  /** With wrong ones the code would ask for a thousandth. */
  private async checkDecimals(token: BlockChainCoin): Promise<void> {
    const { Decimal } = token
    const problem = await token.checkDecimals().then(() => null, whyFailed)
    if (!this.didMount || token !== this.state.token) return
    if (problem) this.showAlert(problem)
    else if (token.Decimal !== Decimal) this.begin(token)
  }

  private chooseToken(): void {
    const { wallet } = this.props
    const choose = (coin: BlockChainCoin) => {
      wallet.LastQRPaymentToken = coin
      this.begin(coin)
      void this.checkDecimals(coin)
    }
    const isChosen = (coin: BlockChainCoin) =>
      (['BelongToChain', 'Name', 'Address'] as const).every((field) => coin[field] === this.state.token?.[field])
    this.showPrompt(
      <Sheet title={_t('qrPaymentReceiptPage.receiptToken')}>
        {wallet.HoldingChainCoin.map((coin) => (
          <ChoiceRow
            key={`${coin.BelongToChain} ${coin.Name} ${coin.DBKey}`}
            icon={iconOf(coin)}
            title={coin.ShowSymbol}
            text={nameOf(coin)}
            isChosen={isChosen(coin)}
            onPress={() => choose(coin)}
          />
        ))}
      </Sheet>,
    )
  }

  private chooseCurrency(): void {
    const { token, currency } = this.state
    if (!token) return
    const { MarketPrice } = token // of any age: a tap asks for a new one
    if (!Number(MarketPrice?.USD)) return this.alertNoPrice()
    const priced = currencies.filter((code) => Number(MarketPrice?.[code]))
    const rateIn = (code: (typeof currencies)[number]) => {
      const price = priceOf(token, code)
      return price ? `1 ${token.Symbol} = ${formatAmount(BigNumber(price).sd(6).toFixed(), code)}` : undefined
    }
    this.showPrompt(
      <Sheet title={_t('qrPaymentReceiptPage.inputCurrency')}>
        <ChoiceRow
          icon={iconOf(token)}
          title={token.Symbol}
          isChosen={currency === 'coin'}
          onPress={() => this.begin(token)}
        />
        {priced.map((code) => (
          <ChoiceRow
            key={code}
            icon={<CoinIcon symbol={code} />}
            title={AppSetting.NameOfLegalCurrency(code)}
            text={rateIn(code)}
            isChosen={currency === code}
            onPress={() => void this.takeCurrency(token, code)}
          />
        ))}
      </Sheet>,
    )
  }
  private async takeCurrency(token: BlockChainCoin, currency: (typeof currencies)[number]): Promise<void> {
    this.dismissPrompt()
    // The price servers may be ill: then the last price of today will do, until they answer
    await this.waitFor(token.updateMarketPrice(), {
      busy: _t('common.refreshing'),
      limit: LIMIT.quick,
      late: () => this.refreshPage(),
    }).catch(logNoPrice)
    if (!this.didMount) return
    if (priceOf(token, currency)) this.begin(token, currency)
    else this.alertNoPrice()
  }
  private alertNoPrice(): void {
    this.showAlert(_t('qrPaymentReceiptPage.haveNoTokenPrice'), _t('qrPaymentReceiptPage.haveNoTokenPriceMsg'))
  }
}

interface ChoiceProps {
  icon: ReactNode
  title: string
  text?: string
  isChosen: boolean
  onPress(): void
}

function ChoiceRow({ icon, title, text, isChosen, onPress }: ChoiceProps) {
  return (
    <button type="button" className="row" aria-pressed={isChosen} onClick={onPress}>
      {icon}
      <span className="grow">
        <b>{title}</b>
        {text && <small>{text}</small>}
      </span>
      {isChosen && <Check />}
    </button>
  )
}
