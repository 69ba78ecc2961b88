import { _t, RedEvave } from '@core/globals'
import { withoutBlanks } from '@core/plainAddress'
import { isValidatdAduriAddress } from '@nk/blockchain/chain/blockchainTools'
import { registered, type TxDirection } from '@nk/blockchain/chain/registry'
import { isWhatItSays } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { isPartyDenied, payersOf } from '@nk/blockchain/payment/deniedParty'
import { coinsAt } from '@nk/blockchain/payment/refused'
import { payingCoin } from '@nk/blockchain/payment/sendPayment'
import type { Page } from '../../ui/BasePage'
import { goesOn } from './wantsNext'

/** Bitcoin's lists leave the outputs out. */
const receiversOf = ({ spendsOutputs, OutputCrystals = [], ShowToAddress }: BlockchainTransaction): string[] =>
  spendsOutputs && OutputCrystals.length > 0
    ? OutputCrystals.flatMap(({ Change, OwnerAddress }) => (Change ? [] : (OwnerAddress ?? [])))
    : [ShowToAddress]

/** All addresses of a chain begin with the same. Two more characters tell some apart, but not bc1q from bc1p. */
const beginningOf = (address: string) =>
  address.replace(/^bc1./, 'bc1').slice(0, /^(?:0x(?:ych)?|bc1|.?)/.exec(address)![0].length + 2)
/** Thieves match the end, and some of the beginning or more of the end. People like endings such as 8888. Checksums differ in capitals only. */
export function isAlike(address: string, target: string): boolean {
  const [one, other] = [address.toLowerCase(), target.toLowerCase()]
  const isSameEnd = one.length === other.length && one.slice(-6) === other.slice(-6)
  return isSameEnd || (one.slice(-4) === other.slice(-4) && beginningOf(one) === beginningOf(other))
}

type Fits = (address: string) => boolean

/** Anybody can list payments in the name of others at no amount. */
const isPayment = (coin: BlockChainCoin, one: BlockchainTransaction, direction: TxDirection) =>
  one.TxDirection(coin.Address) === direction &&
  one.AmountString(one.spendsOutputs ? coin.Address : undefined).minimumUnit !== '0'

// Few look alike, and to tell an amount takes long

/** The payments of the user to fitting addresses. A stranger's token can list any payment out of this wallet. */
const paymentsTo = (coin: BlockChainCoin, fits: Fits): BlockchainTransaction[] =>
  coin.Transactions.filter(
    (one) => receiversOf(one).some(fits) && isPayment(coin, one, 'SEND') && (one.isLocalSendTx || isWhatItSays(coin)),
  )
/** What any coin of the kind has paid from here: an update of the app takes old payments off some histories, not off the disk. */
function recordedTo(coin: BlockChainCoin, fits: Fits): BlockchainTransaction[] {
  try {
    return (coin.newTransaction()?.storedSent ?? [])
      .filter(({ ToAddress, Amount }) => Amount !== '0' && fits(String(ToAddress)))
      .flatMap((record) => coin.newTransaction(record) ?? [])
  } catch (error) {
    console.error('the payments of another chain can’t be read: ', error) // which must stop none of this one
    return []
  }
}
/** Whether one was made here before the other one. A server that lies can list any others, as old as he likes. */
const isProven = (payments: readonly BlockchainTransaction[], other: BlockchainTransaction | undefined): boolean =>
  payments.some(({ isLocalSendTx, Time }) => isLocalSendTx && (!other || Time < other.Time))
/** One that has sent the user money. */
const payerOf = (coin: BlockChainCoin, fits: Fits): string | undefined => {
  const received = coin.Transactions.find((one) => payersOf(one).some(fits) && isPayment(coin, one, 'RECEIPT'))
  return received && payersOf(received).find(fits)
}
/** One that can be copied from the history, whatever it stands there for. */
const listedBy = (coin: BlockChainCoin, fits: Fits): string | undefined =>
  coin.Transactions.flatMap((one) => [...payersOf(one), ...receiversOf(one)]).find(fits)

/**
 * Of a wallet with keys, and none that it shares. A stranger's code can have others observed or joined, and he can name the user a
 * partner of his account.
 */
const isHeld = ({ BelongToWallet: wallet, sendTxSucces }: BlockChainCoin) =>
  !sendTxSucces && ['HD', 'DUD'].includes(wallet?.WalletType ?? '')

/** An address may be copied from the history of one wallet, key type or chain, also an observed one, and paid by another. */
function historiesBeside(coin: BlockChainCoin, targets: readonly string[]): BlockChainCoin[] {
  const { WalletAccounts, MultisigAccounts } = RedEvave.WalletMgr
  const takesTarget = (chain: string) => targets.some((target) => isValidatdAduriAddress(chain, target))
  const chains = new Set([coin.BelongToChain, ...Array.from(registered.keys()).filter(takesTarget)])
  const held = [...WalletAccounts, ...MultisigAccounts].flatMap(({ HoldingChainCoin }) => HoldingChainCoin)
  return [...new Set([...coinsAt(coin), ...held.filter(({ BelongToChain }) => chains.has(BelongToChain))])]
}

/**
 * Thieves make addresses that begin and end as one that the user pays or gets money from, and send a little from there: then
 * they wait to be copied from the history. Asks before a signature. False: don't sign.
 */
export const heedLookalike = (page: Pick<Page, 'waitFor'>, payment: BlockchainTransaction): Promise<boolean> =>
  heedReceivers(page, payingCoin(payment), receiversOf(payment))

/** The same for what isn't built yet. Addresses are as people know them. */
export async function heedReceivers(
  page: Pick<Page, 'waitFor'>,
  coin: BlockChainCoin | null,
  targets: readonly string[],
): Promise<boolean> {
  const coins = coin ? historiesBeside(coin, targets) : []
  // The thief's may be much newer than the payment that it looks like
  const reading = Promise.all(coins.map((one) => one.readHistory()))
  await page.waitFor(reading, { busy: _t('paymentBTCPage.creatingTx') })
  const held = coins.flatMap((one) => (isHeld(one) && one.ShowAddress) || [])
  const find = (among: typeof payerOf, fits: Fits) => coins.flatMap((one) => among(one, fits) ?? [])[0]
  // Not what several keys pay with: their orders are on record before all have signed
  const kinds = new Map(coins.filter(({ isGasToken }) => isGasToken).map((one) => [one.TxType, one]))
  const findPaymentsTo = (fits: Fits) =>
    [
      ...coins.flatMap((one) => paymentsTo(one, fits)),
      ...[...kinds.values()].flatMap((one) => recordedTo(one, fits)),
    ].toSorted((a, b) => a.Time - b.Time)
  for (const target of targets) {
    // A server that lies may put blanks into an address, and the form leaves them out
    const isTarget = (address: string) => withoutBlanks(address).toLowerCase() === target.toLowerCase()
    const own = findPaymentsTo(isTarget)
    if (!own.some(({ isLocalSendTx }) => isLocalSendTx)) {
      const asked = isPartyDenied(coins, isTarget).catch(() => false) // without a line nothing can be paid anyway
      const isDenied = await page.waitFor(asked, { busy: _t('paymentBTCPage.creatingTx') })
      if (isDenied && !(await goesOn(_t('sendTxPage.partyDenied').replace('{}', () => target)))) return false
    }
    if (held.some(isTarget)) continue // the user's own
    const isTwin = (address: string) => isAlike(address, target) && !isTarget(address)
    const paid = findPaymentsTo(isTwin)
    const heldTwin = held.find(isTwin)
    const twin = heldTwin ?? (paid[0] ? receiversOf(paid[0]).find(isTwin) : find(payerOf, isTwin))
    if (!twin) continue
    // His was made after the first payment to the other: who has paid him once must not be sent there again
    if (!heldTwin && (isProven(own, paid[0]) || !(paid[0] || find(listedBy, isTarget)))) continue
    // Of others nobody can say which one is the thief's
    const provenText = isProven(paid, own[0]) ? 'sendTxPage.lookalike' : 'sendTxPage.lookalikes'
    const question = _t(heldTwin ? 'sendTxPage.heldLookalike' : provenText)
      .replace('{}', () => twin)
      .replace('{}', () => target)
    if (!(await goesOn(question))) return false
  }
  return true
}
