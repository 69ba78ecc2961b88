import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import { reasonOf } from '@core/tools'
import { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { TRC20Token } from '@nk/blockchain/chain/tron/coin/coins'
import { blockchainCoinTools } from '@nk/blockchain/coin/blockchainCoinTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { T2TDExchanger } from '@function_module/exchange'
import { BurnExchanger } from '@function_module/exchange/mappingExchangers'
import { formatAmount } from '../../ui/figures'
import { followPayments, refreshForPayment, renewForPayment, renewToPay } from '../payment/refreshCoin'
import { type AmountRule, feeAlone, isAboveBalance, isValidAmount, leastOutput } from '../../ui/amount'
import type { UtxoPayer } from '../payment/utxoChains'

export interface FeeCheck {
  readonly statu: boolean
  /** The coin that pays the fee. */
  readonly coinName: string
  /** What to tell where it isn't enough, if the fee is known. */
  readonly problem?: string | null
}

/** For a sentence. */
export const balanceOf = ({ isBalanceKnown, Balance, Symbol }: BlockChainCoin): string =>
  isBalanceKnown ? formatAmount(Balance.defaultUnit, Symbol) : _t('assetHomePage.notKnown')

/** How the exchange tab pays with one token. Amounts are texts in whole coins. */
export abstract class PaymentTxCell<T extends BlockChainCoin = BlockChainCoin> {
  /** When balances and fees were last refreshed. */
  updateTime: number | null = null
  /** Failures of the price request that only mean that the chain has no prices. */
  protected readonly harmless: readonly string[] = ['pricesOfWei zero']

  constructor(readonly token: T) {}

  /** The first kind that fits the token; null for one that can't pay here. */
  static of(token: BlockChainCoin, exchanger: T2TDExchanger): PaymentTxCell | null {
    if (paysFromOutputs(token)) return new PaymentTxCell_BTC(token)
    if (!(token instanceof NorvikDAduriToken)) return null
    if (exchanger instanceof BurnExchanger) return new PaymentTxCell_BurnERC20Token(token)
    return token.isTronChainToken ? new PaymentTxCell_TRX(token as TRC20Token) : new PaymentTxCell_ETH(token)
  }

  /** Builds the payment, which isn't signed. The tab stays open while the wallet sends others. */
  abstract createTx(amount: string, exchanger: T2TDExchanger): Promise<BlockchainTransaction>
  abstract isEnoughFee(amount: string, exchanger: T2TDExchanger): Promise<FeeCheck>
  abstract refreshBalances(): Promise<void>
  protected abstract takePrices(): void

  async refreshTxParams(): Promise<void> {
    await this.refreshBalances()
    try {
      await this.token.updateRecommendedGasPrices()
    } catch (error) {
      if (!this.harmless.includes(reasonOf(error))) throw error
    }
    this.takePrices()
    this.updateTime = Date.now()
  }

  get amountRule(): AmountRule {
    const { ValidBalance, isGasToken } = this.token
    return { balance: ValidBalance.defaultUnit, all: !isGasToken, least: this.token.formatValue('1').defaultUnit }
  }
  isPaymentAmountBiggerThanBalance(amount: string): boolean {
    return isAboveBalance(amount, this.amountRule)
  }
  protected isValidAddress(address: string | undefined): boolean {
    return !!address && this.token.isValidatdAduriAddress(address)
  }
  canCreateTx(amount: string, { LockAddress }: T2TDExchanger): boolean {
    return this.isValidAddress(LockAddress[0]) && isValidAmount(amount, this.amountRule)
  }

  tokenBalanceTips(amount: string): string {
    const { Balance, ValidBalance, Symbol } = this.token
    const balance = `${_t('paymentBTCPage.balance')}: ${balanceOf(this.token)}`
    if (this.updateTime === null) return balance // what can be spent is not known yet
    const valid = `${_t('paymentETHPage.validBalance')} ${formatAmount(ValidBalance.defaultUnit, Symbol)}`
    const isAllValid = Balance.defaultUnit === ValidBalance.defaultUnit
    if (!this.isPaymentAmountBiggerThanBalance(amount)) return isAllValid ? balance : `${balance} (${valid})`
    const reason = BigNumber(amount).gt(ValidBalance.defaultUnit) ? 'notEnoughBalance' : 'leaveFee'
    return `${_t(`paymentETHPage.${reason}`)} (${isAllValid ? balance : `${balance} / ${valid}`})`
  }

  protected smallestUnits(amount: string): string {
    return BigNumber(amount).shiftedBy(this.token.Decimal).toFixed(0, BigNumber.ROUND_DOWN)
  }
  protected get gasToken(): BlockChainCoin {
    const { GasToken } = this.token
    if (!GasToken) throw new Error('no gas token to send')
    return GasToken
  }
  /** The fee is in whole coins. Rejects where the balance can't be refreshed: that isn't too little. */
  protected async canPay(fee: () => Promise<BigNumber.Value | null>): Promise<FeeCheck> {
    const { gasToken } = this
    await gasToken.getBalance()
    const due = await fee()
    const { Balance, Symbol: coinName } = gasToken
    const statu = due !== null && BigNumber(Balance.defaultUnit).gte(due)
    return { statu, coinName, problem: statu || due === null ? null : feeAlone(due, Balance.defaultUnit, coinName) }
  }
}

const paysFromOutputs = (token: BlockChainCoin): token is UtxoPayer =>
  'keyPrefix' in token.chain && (!token.Contract || blockchainCoinTools.isUSDTOmni(token))

/**
 * Added to a fee price, in its smallest steps. An order bears its payment's hash: the same payment once more would be taken for
 * the first one, at the rate of then.
 */
const byNow = () => Math.floor(Date.now() / 1000) % 250

/** In satoshi for each byte. The tab shows no rate to choose, so a server that lies mustn't make it dear. */
const FEE_RATES = { least: 10, most: 200 }

class PaymentTxCell_BTC extends PaymentTxCell<UtxoPayer> {
  selectFeeRate = FEE_RATES.least
  protected override readonly harmless = ['pricesOfWei zero', 'Not ready']

  override async refreshBalances(): Promise<void> {
    try {
      await followPayments(this.token.GasToken ?? this.token)
      await refreshForPayment(this.token)
    } catch (cause) {
      throw new Error(_t('coinPage.updateBalanceFail'), { cause })
    }
  }
  protected override takePrices(): void {
    // When much waits for a block, nodes refuse what pays less than the others
    const { fast = 0 } = this.token.RecommendedGasPrices ?? {}
    const rate = Math.min(Math.max(Math.ceil(fast), FEE_RATES.least), FEE_RATES.most)
    this.selectFeeRate = this.token.isOKUChainToken ? 0 : rate
  }
  override get amountRule(): AmountRule {
    return this.token.isGasToken ? { ...super.amountRule, least: leastOutput(this.token) } : super.amountRule
  }

  /** Tries a payment to oneself. */
  override async isEnoughFee(amount: string): Promise<FeeCheck> {
    const { Address, GasToken, Symbol } = this.token
    if (!GasToken) return { statu: false, coinName: Symbol }
    const waits = _t('paymentBTCPage.ValidBalanceInsufficient')
    return this.canPay(async () => {
      try {
        return (await this.paymentTo(Address ?? '', amount)).TxFeeString.defaultUnit
      } catch (error) {
        const { Balance, ValidBalance } = GasToken
        const isWaiting = BigNumber(Balance.defaultUnit).gt(ValidBalance.defaultUnit)
        if (isWaiting || reasonOf(error) === waits) throw new Error(waits, { cause: error })
        return null
      }
    })
  }
  override async createTx(amount: string, { LockAddress: [lock = ''] }: T2TDExchanger): Promise<BlockchainTransaction> {
    await renewForPayment(this.token)
    return this.paymentTo(lock, amount, this.selectFeeRate && this.selectFeeRate + byNow() / 1000)
  }
  private paymentTo(address: string, amount: string, rate = this.selectFeeRate): Promise<BlockchainTransaction> {
    return this.token.createNewTransaction([{ address, value: this.smallestUnits(amount) }], rate)
  }
}

const GAS_PRICE = 100 // gwei

function made<Tx>(transaction: Tx | null): Tx {
  if (!transaction) throw new Error(_t('paymentETHPage.createTxFail'))
  return transaction
}

class PaymentTxCell_ETH<T extends NorvikDAduriToken = NorvikDAduriToken> extends PaymentTxCell<T> {
  selectGasPrice = GAS_PRICE
  readonly selectGasLimit = 200_000

  override async refreshBalances(): Promise<void> {
    await refreshForPayment(this.token)
    if (!this.token.isGasToken) await this.gasToken.getBalance()
  }
  protected override takePrices(): void {
    this.selectGasPrice = this.token.RecommendedGasPrices?.fast || GAS_PRICE
  }

  override async isEnoughFee(_amount: string, _exchanger: T2TDExchanger): Promise<FeeCheck> {
    return this.canPay(async () => BigNumber(String(this.selectGasPrice)).times(this.selectGasLimit).shiftedBy(-9))
  }
  override async createTx(amount: string, exchanger: T2TDExchanger): Promise<BlockchainTransaction> {
    const units = this.smallestUnits(amount)
    if (!(await renewToPay(this.token, units))) throw new Error(_t('paymentBTCPage.ValidBalanceInsufficient'))
    return made(await this.build(units, exchanger))
  }
  protected async build(units: string, { LockAddress: [lock = ''] }: T2TDExchanger) {
    const { token, selectGasPrice, selectGasLimit } = this
    const price = BigNumber(selectGasPrice).plus(BigNumber(byNow()).shiftedBy(-9))
    return token.createNewTransaction(lock, units, price.toFixed(), selectGasLimit)
  }
}

class PaymentTxCell_TRX extends PaymentTxCell_ETH<TRC20Token> {
  /** An address that has no token yet, as services empty theirs, takes twice the energy. */
  override async isEnoughFee(amount: string, { LockAddress: [lock = ''] }: T2TDExchanger): Promise<FeeCheck> {
    const problem = await this.token.whyNoFee(await this.token.getEstimatedFee(lock, this.smallestUnits(amount)))
    return { statu: problem === null, coinName: this.gasToken.Symbol, problem }
  }
}

class PaymentTxCell_BurnERC20Token extends PaymentTxCell_ETH {
  /** The payment goes to the token's own contract. */
  protected override isValidAddress(): boolean {
    return true
  }
  protected override async build(units: string, exchanger: BurnExchanger) {
    const burn = await made(exchanger.createPaymentBurnTransaction(this.token, units)).updatePreSendInfos()
    return Object.assign(burn, { GasPrice: BigNumber(burn.GasPrice).plus(byNow()).toFixed() })
  }
}
