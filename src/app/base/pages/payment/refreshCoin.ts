import type { BigNumber } from '@core/bigNumber'
import { _t, type AlertButton } from '@core/globals'
import { LIMIT, SECOND } from '@core/spans'
import { PROMISE_TIMEOUT } from '@core/tools'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isEvmCoin, isLayerToken } from '@nk/blockchain/coin/kinds'
import type { Page } from '../../ui/BasePage'
import { whyFailed } from '../../ui/whyFailed'

interface Options {
  /** In ms. */
  limit?: number
  /** Also the chain's gas prices, and what a token's contract says of it. */
  full?: boolean
  /** The only button of the alert after a failure. */
  button?: AlertButton
  /** What else the caller needs, within the same limit. */
  further?(): Promise<unknown>
}

/** While the user reads that it takes too long: an answer that comes now still counts. */
const LAST_CHANCE = 1.8 * SECOND

/**
 * Refreshes what a payment with the coin rests on, under a busy toast.
 * Rejects when it fails or takes too long; the user has been told then.
 */
export async function refreshCoin(
  page: Page,
  coin: BlockChainCoin | null,
  { limit = LIMIT.usual, full = false, button, further }: Options = {},
): Promise<void> {
  if (!coin) throw new Error('empty token instance!')
  if (full)
    coin
      .updateRecommendedGasPrices()
      .catch((error: unknown) => console.log('updateRecommendGasPricesOfChain error: ', error))
  const notice = setTimeout(() => page.toastMessage(_t('coinPage.updateTimeOut'), 1500), limit)
  try {
    const refreshed = refreshForPayment(coin, full).then(further)
    await page.waitFor(refreshed, { busy: _t('coinPage.updateInfo'), limit: limit + LAST_CHANCE })
  } catch (error) {
    // Who has looked away by then has missed the notice. The page stays: what the button does is for failures alone
    alertFailedRefresh(page, error, error === PROMISE_TIMEOUT ? undefined : button)
    throw error
  } finally {
    clearTimeout(notice)
  }
}

export function alertFailedRefresh(page: Page, error: unknown, button?: AlertButton): void {
  page.showAlert(_t('coinPage.updateBalanceFail'), whyFailed(error), ...(button ? [button] : []))
}

/** The same as `refreshForPayment`, however recent the last answers are: another phone may have paid since. */
export function renewForPayment(coin: BlockChainCoin): Promise<void> {
  for (const one of [coin, coin.GasToken]) one?.expectNewBalance()
  return refreshForPayment(coin)
}

/** The same for so many units. False behind payments that take what it needs: a token's would fail, and cost its fee. */
export async function renewToPay(coin: NorvikDAduriToken, units: BigNumber.Value): Promise<boolean> {
  coin.GasToken?.expectNewBalance()
  const left = await coin.balanceLeft()
  await refreshForPayment(coin)
  return left.gte(units)
}

const RENEWAL_LIMIT = 5 * SECOND

/**
 * Waits for what a payment is built on. Without an answer it goes on with what is known: the last look asks again, but not
 * what a token's payment that still waits will take.
 */
export async function awaitRenewal(
  page: Pick<Page, 'waitFor'>,
  renewed: Promise<unknown>,
  coin?: BlockChainCoin,
): Promise<void> {
  // Without an answer such a payment may fail, and cost its fee
  const mayFail = !!coin?.Contract && coin.recentTransactions.some(({ isWaiting }) => isWaiting)
  await page
    .waitFor(renewed, { busy: _t('paymentETHPage.creatingTx'), limit: mayFail ? LIMIT.long : RENEWAL_LIMIT })
    .catch((error: unknown) => console.log('renewal error: ', error))
}

/** Who still lists the outputs that a payment with a block has spent is known to stand still. */
export async function followPayments(payer: BlockChainCoin): Promise<void> {
  await payer.readStoredHistory()
  await payer.updateLocalSendTransactionInfo()
}

/** All that a payment from the coin is built on. */
export async function refreshForPayment(coin: BlockChainCoin, full = false): Promise<void> {
  await coin.getBalance()
  if (full) await coin.customizedInfoRefresh()
  if (isLayerToken(coin)) {
    if (!coin.BelongBTC) throw new Error('Found no BTC instance to update UTXO')
    await coin.BelongBTC.getBalance()
  }
  if (isEvmCoin(coin)) await coin.updateNonce()
}
