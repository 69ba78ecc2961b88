import { _t } from '@core/globals'
import { fewWords } from '@core/tools'
import { ownOf } from './whyFailed'

/**
 * The name or number of a site, with the full stops that browsers take, an account, or a telephone. There a server could ask for
 * the backup words.
 */
const SITE = /\p{L}\.\p{L}|[a-z\d][.。．｡][a-z]|\d\.\d+\.\d|[/@]|\+\d|\d{3}[ -]\d/iu
/** A sentence of the app, and the reason of the server that refuses to send something. */
export function withReason(sentence: string, reason: string): string {
  console.log('refused: ', reason)
  const own = ownOf(reason)
  return own === null && SITE.test(reason) ? sentence : `${sentence}(${own ?? fewWords(reason)})`
}
/** Why a service refuses what it should send. */
export const whyRefused = (reason: string): string => ownOf(reason) ?? withReason(_t('sendTxPage.sendFail'), reason)
