import { agrees } from '@core/agrees'
import { _t, RedEvave, StoreMgr } from '@core/globals'
import { DAY, LIMIT, MINUTE, SECOND } from '@core/spans'
import { isRecent, Tools } from '@core/tools'
import { isWhatItSays } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { isSharedCoin } from '@nk/blockchain/coin/kinds'
import { lookUp } from '@nk/blockchain/payment/lookUp'
import { type Nonces, standingOf } from '@nk/blockchain/payment/nonces'
import { receiversOf } from '@nk/blockchain/payment/receivers'
import { sentFrom } from '@nk/blockchain/payment/sentFrom'
import { payingCoin } from '@nk/blockchain/payment/send'
import {
  feeProblem,
  isAlike,
  isCall,
  isRivalOf,
  isSameBill,
  isSameCoin,
  lookalikeOf,
  type Payment,
  samePayment,
} from '@nk/blockchain/payment/similar'
import type { Page } from '../../ui/BasePage'
import { formatAmount, formatFee, shortAddress } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation/navigation'
import { mostPriceOf } from './feeScale'

// All that a user is asked about a payment. Nothing else asks about its receiver, a repeat, its fee or its number

/** What only the form knows. */
export interface Findings {
  /** The node has tried it out. */
  readonly wouldFail?: boolean
  /** Anybody can send a token whose transfer does something else besides, at the cost of who sends it on. */
  readonly isGasFarAbove?: boolean
  /** Nobody has named a gas limit: most payments take far less than the fee that is shown. */
  readonly guessesGas?: boolean
  /** Pays the fee: a contract account's payment goes out in another wallet's call. */
  readonly carrier?: Payment
}
type Host = Pick<Page, 'waitFor'>

const fill = (text: string, ...parts: string[]) =>
  parts.reduce((filled, part) => filled.replace('{}', () => part), text)
const amountOf = (payment: BlockchainTransaction) =>
  formatAmount(payment.AmountString().defaultUnit, payment.TokenSymbol)
/** The time alone for today. */
function timeOf({ Time }: BlockchainTransaction): string {
  const [day, time] = Tools.formatTimeStamp(Time).split(' ')
  return Tools.formatTimeStamp(Date.now()).startsWith(day!) ? time! : `${day} ${time}`
}
const humanReceivers = (payment: Payment): string[] =>
  receiversOf(payment).flatMap((to) => (to ? (payment.Coin?.toHumanAddress(to) ?? to) : []))

const coinsOfPhone = (): BlockChainCoin[] => {
  const { WalletAccounts, MultisigAccounts } = RedEvave.WalletMgr
  return [...WalletAccounts, ...MultisigAccounts].flatMap(({ HoldingChainCoin }) => HoldingChainCoin)
}
/** Records that can't be read must stop no payment. */
const readEach = <T>(coins: readonly BlockChainCoin[], read: (coin: BlockChainCoin) => readonly T[]): T[] =>
  coins.flatMap((coin) => {
    try {
      return read(coin)
    } catch (error) {
      console.error(`the payments of ${coin.Name} can’t be read: `, error)
      return []
    }
  })

/** Strangers can have this phone observe an address, and share an account with it. */
const isOwn = (coin: BlockChainCoin) =>
  !isSharedCoin(coin) && ['HD', 'DUD'].includes(coin.BelongToWallet?.WalletType ?? '')
/** Those like the given one to which this phone has paid, and its own. */
function knownLike(address: string): string[] {
  const fits = (other: string) => isAlike(other, address)
  const coins = coinsOfPhone()
  const own = coins.flatMap((coin) => (isOwn(coin) && coin.ShowAddress) || [])
  const listed = readEach(coins, (coin) => {
    // Strangers can list payments of nothing, or of a token of their own, in the user's name
    const isPaid = (one: BlockchainTransaction) =>
      one.AmountString(one.spendsOutputs ? coin.Address : undefined).minimumUnit !== '0' &&
      (one.isLocalSendTx || (isWhatItSays(coin) && one.TxDirection(coin.Address) === 'SEND'))
    return coin.Transactions.flatMap((one) => {
      const alike = humanReceivers(one).filter(fits)
      return alike.length > 0 && isPaid(one) ? alike : []
    })
  })
  // Long histories are read bit by bit
  const kinds = new Map(coins.map((coin) => [coin.TxType, coin]))
  const stored = readEach([...kinds.values()], (coin) =>
    (coin.newTransaction()?.storedSent ?? []).flatMap(({ ToAddress, Amount, isUnFinish }) =>
      ToAddress && Amount !== '0' && !isUnFinish ? coin.toHumanAddress(String(ToAddress)) : [],
    ),
  )
  return [...own, ...listed, ...stored.filter(fits)]
}

/** Nodes keep what waits with a low fee for as long. */
const FORTNIGHT = 14 * DAY

/** Hardly a payment needs to wait for the news of a history. */
const HISTORY_LIMIT = 3 * SECOND

/** The same payment made before, as the network knows it now. */
async function earlierPayment(page: Host, payment: Payment): Promise<BlockchainTransaction | null> {
  // Without news the question says what the phone knows
  const ask = (news: Promise<unknown>, limit: number = LIMIT.usual) =>
    page
      .waitFor(news, { busy: _t('common.refreshing'), limit })
      .catch((error: unknown) => console.log('no news of earlier payments: ', error))
  const coins = coinsOfPhone().filter((coin) => isSameCoin(payment, { Coin: coin }))
  const payer = payment.FromAddress ?? payment.Coin?.Address
  // Partners pay with it, too, or another phone with the same words. Mostly the coin's page has just asked
  const paying = coins.filter((coin) => Tools.isSameAddress(coin.Address, payer))
  const isShared = paying.some(({ hasPartners }) => hasPartners)
  const behind = isShared ? paying : paying.filter((coin) => !isRecent(coin.TransListUpdateTime ?? 0, MINUTE))
  if (behind.length > 0)
    await ask(Promise.all(behind.map((coin) => coin.getTransactionList(true))), isShared ? LIMIT.usual : HISTORY_LIMIT)
  const sent = readEach(coins, (coin) => {
    coin.transactionsSince(Date.now() - FORTNIGHT)
    return coin.AllTransactions
  })
  for (let known: BlockchainTransaction | null = null; ;) {
    const same = samePayment(payment, sent)
    if (!same?.isWaiting || same === known) return same
    known = same
    await ask(lookUp(same)) // it may be over
  }
}

type Ask = (page: Host, payment: Payment, findings: Findings) => string | null | Promise<string | null>
/** Each gives what the user should read, or null. */
const questions = {
  wouldFail: (_page, _payment, { wouldFail }) => (wouldFail ? _t('paymentETHPage.wouldFail') : null),
  lookalike(_page, payment) {
    for (const to of humanReceivers(payment)) {
      const known = lookalikeOf(to, knownLike(to))
      if (known) return fill(_t('sendTxPage.lookalike'), known, to)
    }
    return null
  },
  exchangeAddress(_page, payment) {
    const exchange = RedEvave.AppT2TDExchangeMgr
    return humanReceivers(payment).some((to) => exchange?.isPaidAt(to)) ? _t('sendTxPage.exchangeAddress') : null
  },
  async samePayment(page, payment) {
    const same = await earlierPayment(page, payment)
    if (!same) return null
    const isListed = !same.isWaiting || same.lastSaid === 'listed'
    return fill(_t(isListed ? 'sendTxPage.samePayment' : 'sendTxPage.sameUnclear'), amountOf(same), timeOf(same))
  },
  fee(_page, payment, { isGasFarAbove, guessesGas, carrier = payment }) {
    const { Coin, highestCost = '0', feeSymbol } = carrier
    if (!Coin) return null
    const most = mostPriceOf(Coin.BelongToChain, Coin.lastGasPrices)
    const found = feeProblem(payment, Coin.RecommendedGasPrices, most, carrier)
    const problem = isGasFarAbove ? 'farAbove' : found
    if (!problem || (guessesGas && problem === 'abovePayment')) return null
    return fill(_t(`sendTxPage.fee_${problem}`), formatFee(highestCost, feeSymbol))
  },
} satisfies Record<string, Ask>

/** Asked before the signature, in this order, up to the first no. */
const asked = {
  payment: ['wouldFail', 'lookalike', 'exchangeAddress', 'samePayment', 'fee'],
  /** A web page, or an exchange's site, asks for money. It may have it paid at the exchange's address. */
  site: ['lookalike', 'samePayment', 'fee'],
  exchange: ['fee'],
  /** A partner asks for a signature of what the shared account pays. */
  partner: ['lookalike', 'exchangeAddress', 'samePayment', 'fee'],
  /** Nothing is paid there yet. */
  address: ['lookalike'],
  /** It carries no money. */
  call: ['fee'],
  /** Another wallet sends it. */
  external: ['lookalike', 'exchangeAddress', 'fee'],
} as const satisfies Record<string, readonly (keyof typeof questions)[]>
export type Kind = keyof typeof asked

/** Asks about all that speaks against a payment. False: don't sign. */
export async function confirmPayment(
  page: Host,
  payment: Payment,
  kind: Kind,
  findings: Findings = {},
): Promise<boolean> {
  // Right after the start of the app they may still be on their way
  await page.waitFor(StoreMgr.readHistories(), { busy: _t('common.refreshing') }).catch(() => {})
  for (const name of asked[kind]) {
    const ask: Ask = questions[name]
    const question = await ask(page, payment, findings)
    if (!question) continue
    if (UIMgr.lock) return false // as with passwords: the question names amounts, and would lie over the PIN pad
    const yes = _t(name === 'lookalike' ? 'sendTxPage.addressIsRight' : 'common.nextButton')
    if (!(await agrees(_t('sendTxPage.warning'), question, yes, _t('common.cancel')))) return false
  }
  return true
}

/** The same for addresses that nobody pays yet, such as a partner's. */
export async function confirmAddresses(page: Host, Coin: BlockChainCoin, addresses: readonly string[]) {
  const AmountString = () => Coin.formatValue('0')
  for (const ToAddress of addresses)
    if (!(await confirmPayment(page, { Coin, ToAddress, AmountString }, 'address'))) return false
  return true
}

/** Of another payment with the same number or output only one can arrive. */
function rivalOf(payment: BlockchainTransaction): BlockchainTransaction | undefined {
  const coin = payingCoin(payment)
  const isRival = isRivalOf(payment)
  return coin ? sentFrom(coin).find((one) => one.isWaiting && isRival(one)) : undefined
}

interface Sending {
  /** It may be out already. */
  readonly wasHandedIn?: boolean
  /** The network's, where it counts the sender's payments. */
  readonly nonces?: Nonces | null
  /** Of a shared account, whose contract counts its payments itself. */
  readonly rival?: BlockchainTransaction | null
  readonly ask?: typeof agrees
}
/** Asks before a signed payment leaves. False: don't send. */
export async function confirmSending(
  payment: BlockchainTransaction,
  { wasHandedIn = false, nonces = null, ask = agrees, ...known }: Sending,
): Promise<boolean> {
  const title = _t('sendTxPage.warning')
  const rival = known.rival ?? rivalOf(payment)
  // A bill that got lost is paid anew: this payment is meant to take its place
  const isReplaced = !!rival && (wasHandedIn || rival.state !== 'dropped' || !isSameBill(rival, payment))
  if (isReplaced || (!rival && nonces && standingOf(nonces) === 'taken')) {
    const text =
      rival && !isCall(rival)
        ? fill(_t('sendTxPage.takesPlaceOf'), amountOf(rival), shortAddress(rival.ShowToAddress))
        : _t('sendTxPage.conflictNonce')
    const question = `${text} ${_t('sendTxPage.ifSendContinue')}`
    return ask(title, question, _t('sendTxPage.sendContinue'), _t('sendTxPage.cancelSend'))
  }
  if (!wasHandedIn) return true
  return ask(title, _t('sendTxPage.tryDuplicateSendTx'), _t('sendTxPage.sendRemain'), _t('common.cancel'))
}
