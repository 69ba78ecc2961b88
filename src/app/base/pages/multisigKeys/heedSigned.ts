import { agrees } from '@core/agrees'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { signedBefore, type SignedRequest } from '@nk/blockchain/wallet/signedRequests'
import type { Page } from '../../ui/BasePage'
import { heedTwin } from '../payment/heedTwin'

/**
 * Asks before a signature where another request for the same payment has got one from this phone. False: don't sign. A
 * partner's request may also be for what he has paid already, with the signature of somebody else.
 */
export async function heedSigned(page: Pick<Page, 'waitFor'>, request: SignedRequest): Promise<boolean> {
  const { coin: Coin, to: ToAddress, amount, isOwn } = request
  if (!isOwn && Coin.BelongToWallet) {
    const payment = {
      Coin,
      FromAddress: Coin.Address!,
      ToAddress,
      Time: 0,
      AmountString: () => Coin.formatValue(amount),
    }
    const agreed = new Set<string>()
    if (!(await heedTwin(page, payment, agreed, 'requestSignPage.paidBefore'))) return false
    if (agreed.size > 0) return true
  }
  const time = await signedBefore(request)
  if (time === null) return true
  const question = _t('MultiSigBTC.signedBefore').replace('{}', Tools.formatTimeStamp(time))
  return agrees(_t('common.warning'), question, _t('MultisigEToken.signOrder'), _t('common.cancel'))
}
