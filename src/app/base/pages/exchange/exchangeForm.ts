import { BigNumber } from '@core/bigNumber'
import { _t, iOS, RedEvave } from '@core/globals'
import { isRecent, reasonOf, Tools } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { T2TDExchanger } from '@function_module/exchange'
import { RATE_LIFE } from '@function_module/exchange/T2TDexOrderBase'
import type { AssetInfo } from '@function_module/exchange/assets'
import { minBalanceForFee } from '@function_module/exchange/pairTable'
import { formatAmount } from '../../ui/figures'
import { amountText, isDecimalText, whyUnclear } from '../../ui/amount'
import { perMille } from '../transaction/exchangeOrder'
import { balanceOf, PaymentTxCell } from './PaymentTxCell'

const MOST_DECIMALS = { payment: 18, provide: 2 }

export type Side = 'payment' | 'provide'
export interface Hint {
  readonly text: string
  readonly isWrong?: boolean
}

export function exchangeWallets(): { validWallet: WalletAccount[]; invalidWallet: WalletAccount[] } {
  const { WalletAccounts } = RedEvave.WalletMgr
  return {
    validWallet: WalletAccounts.filter(({ WalletType }) => WalletType === 'HD'),
    invalidWallet: WalletAccounts.filter(({ WalletType }) => WalletType !== 'HD'),
  }
}

/** The state of the exchange tab: wallet, pair, the two amounts, and whether all that makes an order. */
export class ExchangeForm {
  CurrentWallet: WalletAccount | null = null
  CurrentT2TExchange: T2TDExchanger | null = null
  /** Only this amount is kept. The other one follows from the rate, so the two always belong together. */
  private typed: { side: Side; text: string } = { side: 'payment', text: '' }
  /** Each reload of the settings makes new exchangers: one whose own rate has not come, or failed its check, has no time. */
  private readonly rateTimes = new WeakMap<T2TDExchanger, number>()
  private cell: PaymentTxCell | null = null

  // The pair

  get PaymentToken(): BlockChainCoin | null {
    return this.CurrentT2TExchange?.paymentTokenInWallet(this.CurrentWallet) ?? null
  }
  get ProvideToken(): BlockChainCoin | null {
    return this.CurrentT2TExchange?.provideTokenInWallet(this.CurrentWallet) ?? null
  }
  get PaymentTxComponent(): PaymentTxCell | null {
    const { PaymentToken: token, CurrentT2TExchange: exchanger } = this
    if (!token || !exchanger) return null
    if (this.cell?.token !== token) this.cell = PaymentTxCell.of(token, exchanger)
    return this.cell
  }

  /** Another pair begins without amounts. */
  setCurrentExchange(exchanger: T2TDExchanger | null): void {
    if (exchanger === this.CurrentT2TExchange) return
    this.CurrentT2TExchange = exchanger
    this.cell = null
    this.clear()
  }
  setExchangePairTokenInfo(from: AssetInfo, to: AssetInfo): void {
    const exchanger = RedEvave.AppT2TDExchangeMgr?.exchangeManagerForExchangePair(from, to)
    if (exchanger) this.setCurrentExchange(exchanger)
  }
  /** The exchanger of the same two tokens the other way round. */
  get reverse(): T2TDExchanger | null {
    const { CurrentT2TExchange: now } = this
    return (
      (now && RedEvave.AppT2TDExchangeMgr?.exchangeManagerForExchangePair(now.ToTokenInfo, now.FromTokenInfo)) ?? null
    )
  }

  // Refreshes

  async _updateSupportExchangeList(): Promise<void> {
    const manager = await RedEvave.loadExchangeMgr()
    await manager.updateSupportExchangeList()
    const { CurrentT2TExchange: before } = this
    const same = before && manager.exchangeManagerForExchangePair(before.FromTokenInfo, before.ToTokenInfo)
    if (same) this.CurrentT2TExchange = same
    else this.setCurrentExchange(manager.DefaultExchange)
  }
  async _refreshExchangeSetting(): Promise<void> {
    const { CurrentT2TExchange: exchanger } = this
    if (!exchanger) return
    this.rateTimes.delete(exchanger)
    await exchanger.updateExchangeRate()
    await exchanger.updateLockAddressList()
    this.rateTimes.set(exchanger, Date.now())
  }
  async _refreshTxParams(): Promise<void> {
    await this.PaymentTxComponent?.refreshTxParams()
  }
  /** Whether the service's list, the rate or the fee's price has not come. */
  get lacksTerms(): boolean {
    const manager = RedEvave.AppT2TDExchangeMgr
    if (!manager?.isSwitchKnown) return true
    return manager.AppExchangeEnable && (!this.rated || this.PaymentTxComponent?.updateTime === null)
  }
  /** Only these: a rate that is on the screen stays there. */
  async askForMissingTerms(): Promise<void> {
    if (!RedEvave.AppT2TDExchangeMgr?.isSwitchKnown) await this._updateSupportExchangeList()
    const asked = [
      !this.rated && this._refreshExchangeSetting(),
      !this.PaymentTxComponent?.updateTime && this._refreshTxParams(),
    ]
    await Promise.all(asked)
  }
  /** Of both sides, and never from memory. A failure leaves the old figure. */
  async refreshBalances(): Promise<void> {
    const { PaymentToken, ProvideToken, PaymentTxComponent } = this
    for (const token of [PaymentToken, ProvideToken]) token?.expectNewBalance()
    const refreshes = [PaymentTxComponent?.refreshBalances(), ProvideToken?.getBalance()].map((refresh) =>
      refresh?.catch((error: unknown) => console.log(`update balance fail: ${reasonOf(error)}`)),
    )
    await Promise.all(refreshes)
  }

  get ExchangeUpdateTime(): number | null {
    return (this.CurrentT2TExchange && this.rateTimes.get(this.CurrentT2TExchange)) ?? null
  }
  get isExchangeParamsExpire(): boolean {
    return this.ExchangeUpdateTime !== null && !isRecent(this.ExchangeUpdateTime, RATE_LIFE)
  }
  /** The exchanger, once it has a rate that can be trusted. */
  private get rated(): T2TDExchanger | null {
    return this.ExchangeUpdateTime === null ? null : this.CurrentT2TExchange
  }

  // The amounts, in whole coins

  get inputPaymentValue(): string {
    const { side, text } = this.typed
    if (side === 'payment' || !text) return text
    return whyUnclear(text) ? '' : (this.rated?.inputValueForOutput(text) ?? '')
  }
  get inputProvideValue(): string {
    const { side, text } = this.typed
    return side === 'provide' || !text ? text : (this.rated?.exchangeInputAndOutputValue(this.payment) ?? '')
  }
  /** What is paid: decimals that the token doesn't have count for nothing. */
  get payment(): string {
    const decimals = this.CurrentT2TExchange?.FromTokenInfo.Decimal ?? MOST_DECIMALS.payment
    const text = this.inputPaymentValue
    return Tools.toFixWithoutZero((!whyUnclear(text) && text) || '0', decimals, 0)
  }

  clear(): void {
    this.typed = { side: 'payment', text: '' }
  }
  /** A text that is no amount changes nothing. */
  type(side: Side, typed: string): void {
    const { FromTokenInfo, ToTokenInfo } = this.CurrentT2TExchange ?? {}
    const [old, info] =
      side === 'payment' ? [this.inputPaymentValue, FromTokenInfo] : [this.inputProvideValue, ToTokenInfo]
    const decimals = Math.min(MOST_DECIMALS[side], (iOS ? info?.Decimal : undefined) ?? Infinity)
    // A computed amount may have more decimals than can be typed: its correction would be refused
    const isLong = (old.split('.')[1]?.length ?? 0) > decimals
    const isCorrected = isLong && !typed.startsWith(old) && typed.includes('.') && isDecimalText(typed)
    const text = amountText(old, isCorrected ? typed.slice(0, typed.indexOf('.') + 1 + decimals) : typed, decimals)
    if (text !== old) this.typed = { side, text }
  }
  private unclearHint(side: Side): Hint | null {
    const text = this.typed.side === side && whyUnclear(this.typed.text)
    return text ? { text, isWrong: true } : null
  }

  // What the screen says

  get paymentHint(): Hint {
    const { PaymentTxComponent: cell, payment, inputPaymentValue } = this
    const unclear = this.unclearHint('payment')
    if (unclear) return unclear
    if (!cell) return { text: this.CurrentT2TExchange && !this.PaymentToken ? notHeld() : '' }
    const amount = inputPaymentValue && payment
    const { least = '0' } = cell.amountRule
    if (BigNumber(payment).gt(0) && BigNumber(payment).lt(least))
      return { text: _t('paymentETHPage.atLeast').replace('{}', formatAmount(least, cell.token.Symbol)), isWrong: true }
    const isWrong = cell.updateTime !== null && cell.isPaymentAmountBiggerThanBalance(amount)
    return { text: cell.tokenBalanceTips(amount), isWrong }
  }
  get provideHint(): Hint {
    const { CurrentT2TExchange: exchanger, ProvideToken: token, inputProvideValue: output } = this
    const unclear = this.unclearHint('provide')
    if (unclear) return unclear
    if (!exchanger) return { text: '' }
    if (!token) return { text: notHeld() }
    const beyond = (reason: string, title: string, limit: string | null) => ({
      text: `${reason} (${title} ${formatAmount(limit ?? '', token.Symbol)})`,
      isWrong: true,
    })
    // Zeros say nothing yet: the user may be typing on
    if (BigNumber(this.payment).gt(0) && exchanger.ExchangeEnable) {
      if (exchanger.isOutputAmountTooLow(output))
        return beyond(_t('T2TExchange.amountTooLow'), _t('T2TExchange.miniExchangeAmount'), exchanger.MinimumToAmount)
      if (exchanger.isOutputAmountOverTop(output))
        return beyond(_t('T2TExchange.amountOverTop'), _t('T2TExchange.maxExchangeAmount'), exchanger.MaximumToAmount)
    }
    return { text: `${_t('T2TExchange.balance')}: ${balanceOf(token)}` }
  }
  get rateLines(): string[] {
    const { rated: exchanger } = this
    if (!exchanger) return this.CurrentT2TExchange ? [_t('T2TExchange.noExchangeParams')] : []
    if (!exchanger.ExchangeEnable) return [_t('T2TExchange.exchangeDisable')]
    if (this.isExchangeParamsExpire) return [_t('T2TExchange.pleaseUpdateOrderParams')]
    const { FromTokenInfo, ToTokenInfo, ExchangeRate, ExchangeFee, needManualReclaim, ExchangeTag } = exchanger
    const fee = Number(ExchangeFee) > 0 ? [`${_t('T2TExchange.feeRate')} ${perMille(ExchangeFee)}`] : []
    const cell = this.PaymentTxComponent
    const unpriced = cell && !cell.updateTime ? [`${_t('sendTxPage.fee')}: ${_t('sendTxPage.feeUnknown')}`] : []
    const claim = needManualReclaim ? [claimAdvice(ExchangeTag, this.ProvideToken?.GasToken)] : []
    return [`1 ${FromTokenInfo.Symbol} ≈ ${ExchangeRate} ${ToTokenInfo.Symbol}`, ...fee, ...unpriced, ...claim]
  }

  _isExchangeButtonEnable(): boolean {
    const { rated: exchanger, PaymentTxComponent: cell } = this
    if (!exchanger?.ExchangeEnable || !cell?.updateTime || !this.ProvideToken) return false
    return exchanger.isOutputAmountValid(this.inputProvideValue) && cell.canCreateTx(this.payment, exchanger)
  }
  /** The service's account must not pay into itself. Earlier ones are kept for good, and a server that lies may name anybody's. */
  _isPaymentTokenIsLockAccount(): boolean {
    return Tools.isSameAddress(this.CurrentT2TExchange?.LockAddress[0], this.PaymentToken?.Address)
  }
}

export const notHeld = (): string => `(${_t('T2TExchange.noTokenInstance')})`

/** Units of gas that a claim takes, and as much again for a dearer day. */
const CLAIM_GAS = 2 * 150_000
/** What a claim may cost, as far as the phone knows today's prices. */
export function claimGas(tag: string | null, gas: BlockChainCoin | null | undefined): string {
  const price = Number(gas?.RecommendedGasPrices?.fast ?? 0)
  if (!gas || !(price > 0)) return minBalanceForFee(tag)
  return formatAmount(BigNumber(price).times(CLAIM_GAS).shiftedBy(-9).precision(2).toFixed(), gas.Symbol)
}
const claimAdvice = (...claim: Parameters<typeof claimGas>) =>
  _t('T2TExchange.claimAttentionMsg').replace('{}', () => claimGas(...claim))
/** Advice only: whether the balance pays the claim is asked when it is made. */
export function claimNotes(tag: string | null, gas: BlockChainCoin | null | undefined): string[] {
  if (!gas) return [claimAdvice(tag, gas)]
  return [
    claimAdvice(tag, gas),
    `${_t('T2TExchange.claimGasAddress')}: ${Tools.ellipsizeStrMiddle(gas.Address ?? '', 8, 6)}`,
    `${_t('T2TExchange.claimGasBalance')}: ${balanceOf(gas)}`,
  ]
}
