import { agrees } from '@core/agrees'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { signedBefore, type SignedRequest } from '@nk/blockchain/wallet/signedRequests'
import { LONGEST_WAIT } from '@nk/blockchain/payment/waitingTwin'
import type { Page } from '../../ui/BasePage'
import { heedReceivers } from '../payment/heedLookalike'
import { earlierTwin, heedTwin } from '../payment/heedTwin'

const HOUR = 3_600_000
const DAY = 24 * HOUR
/** So much earlier than it was sent a block may claim to have taken a payment. */
const BLOCK_LAG = 2 * HOUR

/**
 * Asks before a signature where another request for the same payment has got one from this phone. False: don't sign. A
 * partner's request may also be for what he has paid already, with the signature of somebody else, or for an address of his
 * own that looks like one that was paid.
 * @param agreed hashes of earlier payments beside which the user wants this one
 */
export async function heedSigned(
  page: Pick<Page, 'waitFor'>,
  request: SignedRequest,
  agreed = new Set<string>(),
): Promise<boolean> {
  const { coin: Coin, to: ToAddress, amount, isOwn } = request
  const payment = {
    Coin,
    FromAddress: Coin.Address!,
    ToAddress,
    Time: 0,
    AmountString: () => Coin.formatValue(amount),
    isOfPartner: true,
  }
  if (!isOwn) {
    // First, since it asks for the account's history
    const isWanted = () => heedTwin(page, payment, agreed, 'requestSignPage.paidBefore', LONGEST_WAIT)
    if (Coin.BelongToWallet && !(await isWanted())) return false
    if (!(await heedReceivers(page, Coin, [Coin.toHumanAddress(ToAddress)]))) return false
  }
  const time = await signedBefore(request)
  if (time === null) return true
  // A rent is paid every month, and one question is enough for what was sent. What was signed and never sent can still be
  const sent = earlierTwin(payment, new Set(), time - BLOCK_LAG)
  if (sent && (agreed.has(sent.Hash) || Date.now() - time > DAY)) return true
  const question = _t('MultiSigBTC.signedBefore').replace('{}', Tools.formatTimeStamp(time))
  return agrees(_t('common.warning'), question, _t('MultisigEToken.signOrder'), _t('common.cancel'))
}
