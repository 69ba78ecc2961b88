import type { TextKey } from '../texts'
import { _t, AppLanguage } from '@core/globals'
import { PROMISE_TIMEOUT, reasonOf, ROOM } from '@core/tools'
import { isStorageFull } from '../../../platform/storage'

/** What stands before and behind each colon. */
const cuts = (text: string) =>
  Array.from(
    text.matchAll(/: |\n/g),
    ({ index, 0: { length } }) => [text.slice(0, index), text.slice(index + length)] as const,
  )
/** Characters around the gaps, below which any text could fill them. */
const LEAST = 12
/** Whether a text is this one with something in its gaps. */
function fills(text: string, own: string): boolean {
  const [start = '', ...rest] = own.split(/\{\w*\}/)
  const end = rest.at(-1) ?? ''
  const around = start.length + end.length
  return around >= LEAST && text.length - around <= ROOM && text.startsWith(start) && text.endsWith(end)
}

/** No reason of the app has more. A server's could have thousands, and keep the phone busy for minutes. */
const MOST_CUTS = 9

/** The part of a reason that is made of the app's texts, if any: not what others say before or behind it. */
export function ownPart(whole: string, texts: readonly string[]): string | null {
  // The break behind them stays, so that what stands before it isn't taken for the end
  const reason = whole.split(/(: |\n)/, 2 * MOST_CUTS + 2).join('')
  const isText = (text: string) => {
    const bare = text.replace(/ ?\([^()]*\)$/, '') // a code may follow
    return !!bare && texts.some((own) => own === bare || (own.includes('{') && fills(text, own)))
  }
  const isOwn = (text: string): boolean =>
    isText(text) || cuts(text).some(([start, end]) => isText(start) && isOwn(end))
  const halves = cuts(reason)
  return [reason, ...halves.map(([, end]) => end), ...halves.map(([start]) => start)].find(isOwn) ?? null
}

/** Models and nodes say it in many ways. To look for the fault in the connection would be in vain then. */
const TOO_LITTLE =
  /utxo selection fail|(balance|funds) insufficient|(insufficient|not enough) (balance|funds|spendables)/i

/** All from the first parenthesis on, but for a code at the end. The server may be that of a thief's QR code. */
const WORDS = / ?\((?![\w:]{1,12}\)$).*/s
/** The app's sentence in a reason, if any. */
export const ownOf = (reason: string) => ownPart(reason.replace(WORDS, ''), AppLanguage.texts)

/**
 * Why something failed, in a sentence of the app. What a server, a library or the browser says goes to the log.
 * @param unknown the text for reasons that the app has no sentence for
 */
export function whyFailed(error: unknown, unknown: TextKey = 'common.noReason'): string {
  if (error === PROMISE_TIMEOUT) return _t('common.timeout')
  const reason = reasonOf(error)
  const own = ownOf(reason)
  if (own !== reason) console.log('failed: ', reason)
  if (own !== null) return own
  if (isStorageFull(error)) return _t('common.notSaved')
  if (/module script|imported module/i.test(reason)) return _t('common.codeNotLoaded')
  return _t(TOO_LITTLE.test(reason) ? 'paymentBTCPage.noFeeMsg' : unknown)
}

/** The same of a call, which sends no coins: only its fee can be more than there is. */
export const whyCallFailed = (error: unknown): string =>
  TOO_LITTLE.test(reasonOf(error)) ? _t('paymentETHPage.noGas') : whyFailed(error)
