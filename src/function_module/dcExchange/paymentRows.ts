import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import { SECOND } from '@core/spans'
import { Tools } from '@core/tools'
import { OmniToken } from '@nk/blockchain/chain/bitcoin/coin/OmniToken'
import { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import type { Activity } from '@nk/blockchain/chain/ripple/client'
import type { RippleXRP } from '@nk/blockchain/chain/ripple/coin/RippleXRP'
import { RippleUtil } from '@nk/blockchain/chain/ripple/util'
import type { TransactionBTC } from '@nk/blockchain/chain/utxo/TransactionBTC'
import { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { isFarBelow } from '@nk/blockchain/payment/similar'
import { ask } from '@nk/blockchain/model'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { SignedPayment, SitePayment } from './codec'
import { paymentTokenForTxInfo } from './KepDCExchangeMgr'

/** One payment of a site's order. What it shows is what gets signed. */
export abstract class PaymentRow<Coin extends BlockChainCoin = BlockChainCoin> {
  /** @param place how many payments of the order go before it on its chain */
  constructor(
    readonly record: SitePayment,
    readonly coin: Coin,
    protected readonly place: number,
  ) {}

  get destination(): string {
    return this.record.ToAddress
  }
  /** In the smallest unit. */
  get amount(): string {
    return this.record.TokenValue ?? this.record.Amount
  }
  /** The most it can be, in whole coins. Undefined where nothing could be built that would tell. */
  abstract readonly fee: string | undefined
  /** What the fee is worked out from. The site may choose it. */
  protected abstract readonly price: string
  protected abstract readonly usualPrice: number
  protected priceFrom(site: string | undefined): string {
    const { RecommendedGasPrices: prices } = this.coin
    return site && !isFarBelow(site, prices) ? site : String(prices?.standard || this.usualPrice)
  }
  /** What the payment asks of a contract besides. */
  get callData(): string | undefined {
    return undefined
  }

  /** What keeps the wallet from paying it. */
  get obstacle(): 'notEnoughBalance' | 'notEnoughGas' | null {
    const { Balance, isGasToken, GasToken } = this.coin
    const amount = BigNumber(this.amount)
    if (isGasToken ? amount.gte(Balance.minimumUnit) : amount.gt(Balance.minimumUnit)) return 'notEnoughBalance'
    return BigNumber(GasToken?.Balance.minimumUnit ?? 0).gt(0) ? null : 'notEnoughGas'
  }
  isPaymentConditionMeets(): boolean {
    return this.obstacle === null
  }

  /** Unsigned. Null, or a rejection, where it can't be built. */
  abstract createTransaction(): Promise<BlockchainTransaction | null>
  /** Gives back what `createTransaction` has set aside. */
  release(): void {}
}

class EvmRow extends PaymentRow<NorvikDAduriToken> {
  protected readonly usualPrice = 70
  protected readonly price = this.priceFrom(this.record.GasPrice)
  private readonly gasLimit = this.record.GasLimit ?? (this.coin.Contract ? 200_000 : 100_000)
  readonly fee = BigNumber(this.price).times(this.gasLimit).shiftedBy(-9).toFixed()

  override get destination() {
    return this.record.TokenTo ?? this.record.ToAddress
  }
  override get callData() {
    return this.record.isToken ? undefined : Tools.removeHexHeader(this.record.ContractData ?? '') || undefined
  }

  async createTransaction() {
    const { coin, destination, amount, price, gasLimit, callData } = this
    if (!coin.isValidatdAduriAddress(destination)) return null
    const to = coin.toMachineAddress(destination)
    const transaction: NorvikDAduriTransaction | null = coin.createNewTransaction(
      to,
      amount,
      price,
      gasLimit,
      callData,
      (coin.GasToken?.Nonce ?? 0) + this.place,
    )
    // Any other call of the token's contract, such as an approval, is not what the row shows
    const wanted = Tools.removeHexHeader(this.record.ContractData ?? '')
    return !wanted || Tools.isSameAddress(transaction?.encodeContractData(), wanted) ? transaction : null
  }
}

class BitcoinRow extends PaymentRow<UtxoCoin | OmniToken> {
  protected readonly usualPrice = 40
  protected readonly price = this.priceFrom(this.record.FeeRate)
  fee: string | undefined
  private built: TransactionBTC | null = null

  private get payer(): UtxoCoin | null {
    return this.coin instanceof UtxoCoin ? this.coin : this.coin.BelongBTC
  }
  /** Its inputs count as spent until `release`: two payments from one output could not both confirm. */
  async createTransaction() {
    const target = { address: this.destination, value: this.amount }
    this.built = await this.coin.createNewTransaction([target], this.price)
    this.payer?.hadSendTransaction(this.built)
    // Other outputs than before may pay, and more of them
    const seen = this.fee
    const { defaultUnit: fee = '0' } = this.built.MaxFeeString
    this.fee = fee
    if (seen && BigNumber(fee).gt(seen)) throw new Error(_t('PaymentOrder.feeRose'))
    return this.built
  }
  override release() {
    if (this.built) this.payer?.forgetSpent(this.built)
  }
}

const ACTIVATION_LIMIT = 6 * SECOND

class XrpRow extends PaymentRow<RippleXRP> {
  protected readonly usualPrice = 12
  protected readonly price = String(Math.ceil(this.coin.RecommendedGasPrices?.standard || this.usualPrice))
  readonly fee = this.coin.formatValue(this.price).defaultUnit

  override get obstacle() {
    const { Balance, reserve } = this.coin
    return BigNumber(this.amount).plus(reserve).gt(Balance.minimumUnit) ? 'notEnoughBalance' : null
  }
  async createTransaction() {
    const { coin, destination: toAddress, amount, price: txFee } = this
    const sequence = coin.Sequence + this.place
    const transaction = coin.createNewTransaction({ toAddress, amountDrop: amount, txFee, sequence })
    const client = coin.RunInNetwork?.Network
    if (!transaction || !client) return null
    if (toAddress === coin.Address) throw new Error(_t('paymentXRPPage.canNotPaymentToSelf'))
    const asked = ask<Activity>((callback) => client.checkActivity(toAddress, callback))
    const { isActivity, needsTag } = await Tools.timeoutForPromise(asked, ACTIVATION_LIMIT)
    if (!isActivity && !RippleUtil.isDeposit(amount)) throw new Error(_t('paymentXRPPage.destinationNotActivityMsg'))
    if (needsTag) throw new Error(_t('paymentXRPPage.needsTag')) // sites name none
    return transaction
  }
}
const isXrp = (coin: BlockChainCoin | null): coin is RippleXRP => !!coin?.isRippldAduriToken

/** Each coin that the order spends or pays fees with, once. */
export function paymentCoins(wallet: WalletAccount, records: readonly SitePayment[]): BlockChainCoin[] {
  const coins = records.map((record) => paymentTokenForTxInfo(wallet, record))
  return [...new Set(coins.flatMap((coin) => [coin, coin?.GasToken]))].filter((coin) => !!coin)
}

/** After the coins' refresh. Null stands for a payment without a receiver, or in a coin that the wallet lacks. */
export async function paymentRows(
  wallet: WalletAccount,
  records: readonly SitePayment[],
): Promise<(PaymentRow | null)[]> {
  const rows = records.map((record, i) => {
    const coin = record.ToAddress ? paymentTokenForTxInfo(wallet, record) : null
    const place = records.slice(0, i).filter(({ Chain }) => Chain === record.Chain).length
    if (coin instanceof NorvikDAduriToken) return new EvmRow(record, coin, place)
    if (coin instanceof UtxoCoin || coin instanceof OmniToken) return new BitcoinRow(record, coin, place)
    return isXrp(coin) ? new XrpRow(record, coin, place) : null
  })
  // There the fee depends on the outputs that pay
  const onBitcoin = rows.filter((row) => row instanceof BitcoinRow)
  for (const row of onBitcoin)
    await row.createTransaction().catch((error: unknown) => console.log('no fee for this payment: ', error))
  for (const row of onBitcoin) row.release()
  return rows
}

/** Tokens' payments that only the first can make would fail one after the other, and cost their fees. */
async function checkSums(rows: readonly (PaymentRow | null)[]): Promise<void> {
  const tokens = new Set(rows.flatMap((row) => (row?.coin.Contract ? row.coin : [])))
  for (const token of tokens) {
    const due = BigNumber.sum(...rows.flatMap((row) => (row?.coin === token ? row.amount : [])))
    const left = token instanceof NorvikDAduriToken ? await token.balanceLeft() : token.ValidBalance.minimumUnit
    if (due.gt(left)) throw new Error(_t('PaymentOrder.notEnoughBalance'))
  }
}

/** All unsigned transactions of an order. Null, or a rejection with the reason, when one of them can't be built. */
export async function createTransactions(rows: readonly (PaymentRow | null)[]): Promise<SignedPayment[] | null> {
  await checkSums(rows)
  const payments: SignedPayment[] = []
  try {
    for (const row of rows) {
      const transaction = await row?.createTransaction()
      if (!row || !transaction) return null
      payments.push({ index: row.record.Index, transaction })
    }
    return payments
  } finally {
    for (const row of rows) row?.release()
  }
}
