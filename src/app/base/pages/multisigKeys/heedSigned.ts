import { agrees } from '@core/agrees'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { signedBefore, type SignedRequest } from '@nk/blockchain/wallet/signedRequests'

/** Asks before a signature where another request for the same payment has got one from this phone. False: don't sign. */
export async function heedSigned(request: SignedRequest): Promise<boolean> {
  const time = await signedBefore(request)
  if (time === null) return true
  const question = _t('MultiSigBTC.signedBefore').replace('{}', Tools.formatTimeStamp(time))
  return agrees(_t('common.warning'), question, _t('MultisigEToken.signOrder'), _t('common.cancel'))
}
