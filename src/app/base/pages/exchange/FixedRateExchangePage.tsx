import type { ReactNode } from 'react'
import { BigNumber } from '@core/bigNumber'
import { _t, RedEvave } from '@core/globals'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { T2TDexExchangeTag } from '@function_module/exchange/pairs'
import { signExchangePayment } from '@function_module/exchange/signExchangePayment'
import type { TextKey } from '../../texts'
import { Figures, formatAmount } from '../../ui/figures'
import type { AmountRule } from '../../ui/amount'
import type { FeePrices } from '../payment/feeScale'
import { PlainFeeSlider } from '../payment/FeeSlider'
import { PaymentETHPage } from '../payment/PaymentETHPage'
import type { PaymentPage, PaymentProps } from '../payment/PaymentPage'
import { PaymentTRXPage } from '../payment/PaymentTRXPage'
import { signAndSend } from '../payment/signing'
import { PaymentBTCPage } from '../payment/utxoChains'
import { perMille } from '../transaction/exchangeOrder'
import './exchange.css'

/** What a page has taken from its exchanger when it was made. */
interface Terms {
  readonly tag: string
  readonly rate: string
  readonly fee: string
  /** In USD, by symbol. */
  price(symbol: string): string
}
type Line = readonly [title: TextKey, value: string]

/** What one fixed-rate page differs in. */
interface Deal {
  /** Without it the opener names the pair. */
  readonly tag?: string
  readonly title: TextKey
  readonly caption: TextKey
  readonly amount: TextKey
  /** A plain slider from the first price up to the fastest, which opens at the second. Else the form's own fee. */
  readonly slider?: readonly [from: keyof FeePrices, opensAt: keyof FeePrices]
  readonly gasLimit?: string
  readonly typesPassword?: true
  /** The price block; its last line is the payout. */
  lines?(terms: Terms, output: string): Line[]
  /** The block shows for 0, too, and Next wants a payout above 0. */
  readonly needsOutput?: true
}

interface Props {
  readonly orderInfo?: { readonly orderType: string; readonly provideToAddress?: string | null }
}

const inUsd = (price: unknown) => (price === undefined ? '–' : formatAmount(BigNumber(String(price)).toFixed(), 'USD'))

/** Turns a chain's payment form into one that pays a pair's lock address and attaches the order. */
// oxlint-disable-next-line typescript/no-explicit-any -- TypeScript takes no other constructor for a mixin
function fixedRate<Form extends new (...args: any[]) => PaymentPage>(Base: Form, deal: Deal) {
  abstract class FixedRateExchangePage extends Base {
    declare readonly props: PaymentProps & Props

    private readonly tag = deal.tag ?? this.given.orderInfo?.orderType ?? ''
    readonly ExchangeMgr = RedEvave.AppT2TDExchangeMgr?.exchangeManagerForExchangeTag(this.tag) ?? null
    private readonly lockAddress = this.ExchangeMgr?.LockAddress[0] ?? ''
    private readonly prices = RedEvave.Blockchain.CoinPrice
    private readonly terms: Terms = {
      tag: this.tag,
      rate: this.ExchangeMgr?.ExchangeRate || '0',
      fee: this.ExchangeMgr?.ExchangeFee || '0',
      price: (symbol) => inUsd(this.prices[symbol]?.USD),
    }
    private range: readonly [number, number] | null = null

    private get given(): Props {
      return this.props
    }

    override componentDidMount(): void {
      super.componentDidMount()
      if (deal.gasLimit && this instanceof PaymentETHPage) this.onInputCustomGasLimitChanged(deal.gasLimit)
      this.setInputAddress(this.lockAddress)
    }
    protected override readonly kind = 'exchange'
    override ifAddressInputCanEdit(): boolean {
      return false
    }

    /** In whole coins. */
    private get output(): string {
      const { rate, fee } = this.terms
      return this.ExchangeMgr?.exchangeInputAndOutputValue(this.state.inputAmount, rate, fee) ?? '0'
    }
    protected override amountRule(): AmountRule {
      const { Balance, ValidBalance } = this.Token
      const balance = BigNumber.min(Balance.defaultUnit, ValidBalance.defaultUnit).toFixed()
      return { balance, all: true, least: this.toWholeCoins('1') }
    }

    // The fee

    override initFeeRateSliderConverter(prices: FeePrices | null): void {
      if (!deal.slider) return super.initFeeRateSliderConverter(prices)
      if (!prices || this.range) return
      const [from, opensAt] = deal.slider
      this.range = [Number(prices[from]), Number(prices.fastest)]
      this.change({ selectFeeRate: Number(prices[opensAt]) })
    }
    private renderFee(): ReactNode {
      const tips = this instanceof PaymentETHPage && _t('paymentETHPage.txFeeTips')
      if (!deal.slider) return this instanceof PaymentTRXPage ? null : this.renderFeeSlider(tips)
      const [lowest, highest] = this.range ?? [0, 0]
      // In steps of 1 from the lowest price, which needn't be a whole number
      return (
        <PlainFeeSlider
          title={_t(`${this.texts}.txFee`)}
          fee={this.shownFee()}
          note={tips}
          steps={Math.max(Math.ceil(highest - lowest), 1)}
          position={this.state.selectFeeRate - lowest}
          onChange={(steps) => this.change({ selectFeeRate: Math.min(lowest + steps, highest) })}
        />
      )
    }

    // Signing. Only the password's way makes an order: any other would pay the lock address for nothing

    private get isOpen(): boolean {
      return (
        this.PaymentWallet?.WalletType === 'HD' && this.terms.rate !== '0' && this.isValidateAddress(this.lockAddress)
      )
    }
    protected override isNextEnabled(): boolean {
      return this.isOpen && !(deal.needsOutput && this.output === '0') && super.isNextEnabled()
    }
    override whatIsMissing(): string | null {
      if (this.isOpen) return super.whatIsMissing()
      return _t(
        this.PaymentWallet?.WalletType === 'HD' ? 'T2TExchange.exchangeDisable' : 'T2TExchange.NotSupportWalletType',
      )
    }
    protected override dispatchByWallet(transaction: BlockchainTransaction): void {
      if (this.isOpen) super.dispatchByWallet(transaction)
    }
    override tryHDSignWithInputPassword(wallet: HDWallet, transaction: BlockchainTransaction): Promise<void> {
      return deal.typesPassword
        ? this.inputPasswordPrompt(wallet, transaction)
        : super.tryHDSignWithInputPassword(wallet, transaction)
    }
    override trySignTransaction(wallet: HDWallet, transaction: BlockchainTransaction, password: string): Promise<void> {
      const payment = { exchanger: this.ExchangeMgr!, wallet, transaction, output: this.output }
      return signAndSend(this, wallet, transaction, password, this.texts, () => signExchangePayment(payment, password))
    }

    // The screen

    override renderNavigationTitle(): ReactNode {
      return _t(deal.title)
    }
    protected override amountLabel(): string {
      return _t(deal.amount)
    }
    override renderPage(): ReactNode {
      return (
        <>
          <p className="card info">{_t(deal.caption)}</p>
          {this._renderInputAmountView()}
          {this._renderExchangeInfo()}
          {this.renderFee()}
        </>
      )
    }
    _renderExchangeInfo(): ReactNode {
      const { inputAmount } = this.state
      const { output } = this
      if (!deal.lines || !(deal.needsOutput ? inputAmount : Number(inputAmount) > 0)) return null
      return (
        <div className={deal.needsOutput && output === '0' ? 'card prices nothing' : 'card prices'}>
          {deal.lines(this.terms, output).map(([title, value]) => (
            <div key={title} className="pair">
              <span>{_t(title)}</span>
              <span>
                <Figures text={value} />
              </span>
            </div>
          ))}
        </div>
      )
    }
  }
  return FixedRateExchangePage
}

/** The ZAZA service keeps its fee in the rate. */
const zazaTerms = ({ rate }: Terms): Line[] => [
  ['USDT2ZAZAPage.feeRate', perMille(BigNumber(1).minus(rate))],
  ['USDT2ZAZAPage.usdt2zazaRate', rate],
]
const zazaTexts = { caption: 'USDT2ZAZAPage.lockAddress', amount: 'USDT2ZAZAPage.exchangeAmount' } as const

const toZaza: Deal = {
  ...zazaTexts,
  title: 'USDT2ZAZAPage.exchange',
  slider: ['safeLow', 'standard'],
  gasLimit: '400000',
  typesPassword: true,
  lines: (terms, output) => [
    ['USDT2ZAZAPage.usdtPrice', terms.price('USDT')],
    ['USDT2ZAZAPage.zazaPrice', terms.price('ZAZA')],
    ...zazaTerms(terms),
    ['USDT2ZAZAPage.exchangeZAZAValue', formatAmount(output, 'ZAZA')],
  ],
}

const usdtNames: Readonly<Record<string, string | undefined>> = {
  [T2TDexExchangeTag.ZAZAKrc20_to_USDTOmni]: 'USDT(OMNI)',
  [T2TDexExchangeTag.ZAZAKrc20_to_USDTErc20]: 'USDT(ERC20)',
}
const fromZaza: Deal = {
  ...zazaTexts,
  title: 'ZAZA2USDT.exchange',
  needsOutput: true,
  lines: (terms, output) => [
    ['USDT2ZAZAPage.zazaPrice', terms.price('ZAZA')],
    ['USDT2ZAZAPage.usdtPrice', terms.price('USDT')],
    ...zazaTerms(terms),
    ['ZAZA2USDT.exchangeUSDTValue', formatAmount(output, usdtNames[terms.tag] ?? 'USDT')],
  ],
}

const toYCoin: Deal = {
  title: 'USDT2YCoinPage.exchange',
  caption: 'USDT2YCoinPage.lockAddress',
  amount: 'USDT2YCoinPage.exchangeAmount',
  lines: ({ price, rate, fee }, output) => [
    ['USDT2YCoinPage.usdtPrice', price('USDT')],
    ['USDT2YCoinPage.ycoinPrice', price('Y')],
    ['USDT2YCoinPage.usdt2ycoinRate', rate],
    ['USDT2YCoinPage.feeRate', perMille(fee)],
    ['USDT2YCoinPage.exchangeYCoinValue', formatAmount(output, 'Y')],
  ],
}

const toRuda: Deal = {
  tag: T2TDexExchangeTag.KEPErc20_to_RUDA,
  title: 'mappingRUDAPage.mapping',
  caption: 'mappingRUDAPage.lockAddress',
  amount: 'mappingRUDAPage.mappingAmount',
  slider: ['standard', 'fast'],
  gasLimit: '400000',
  typesPassword: true,
}

const tags = T2TDexExchangeTag
export class PaymentUSDTOmni2ZAZAPage extends fixedRate(PaymentBTCPage, {
  ...toZaza,
  tag: tags.USDTOmni_to_ZAZAKrc20,
}) {}
export class PaymentUSDTERC202ZAZAPage extends fixedRate(PaymentETHPage, {
  ...toZaza,
  tag: tags.USDTErc20_to_ZAZAKrc20,
}) {}
export class PaymentZAZA2USDTPage extends fixedRate(PaymentETHPage, fromZaza) {}
export class PaymentUSDTOmni2YCoinPage extends fixedRate(PaymentBTCPage, { ...toYCoin, tag: tags.USDTOmni_to_YCoin }) {}
export class PaymentUSDTERC202YCoinPage extends fixedRate(PaymentETHPage, {
  ...toYCoin,
  tag: tags.USDTErc20_to_YCoin,
}) {}
export class PaymentUSDTTRC202YCoinPage extends fixedRate(PaymentTRXPage, {
  ...toYCoin,
  tag: tags.USDTTrc20_to_YCoin,
}) {}
export class PaymentMappingRUDAPage extends fixedRate(PaymentETHPage, toRuda) {}
