import { _t } from '@core/globals'
import { isAlreadyKnown } from './isAlreadyKnown'

/** Not by what: it may be this very payment. */
const NUMBER_IS_USED = /nonce.(is.)?too.low|past_seq|sequence_number_too_old|transaction is outdated/i

/** Bitcoin's family and EVM chains. What would have to replace another one is refused for that. */
const TOO_CHEAP =
  /^(?!.*replac).*(fee.not.met|mempool full|insufficient priority|unpaid.action|underpriced|feetoolow|(less than|below).*base fee)/is

const REASONS = [
  // Any chain
  /^(?=.*(funds?\b|balance|fee|gas|price|priority|resource)).*(insufficient|not.(sufficient|enough)|too.?low|less than|below|exceeds)/is,
  /signature|invalid.?transaction|(tx|transaction).expir/i,
  /too many requests|(rate|request).?limit|per second|^request return fail$|^connection URL incorrect!$/i, // turned away unread
  /^invalid url$|^No node is set/, // there is nobody to send it to
  // Bitcoin's family
  /bad-tx|missing.?inputs|script-verify|mempool-(conflict|chain)|large-cluster|unpaid.action|fee.not.met|\bdust\b|non-final|mempool full/i,
  /underpriced|nonce.?(too.high|gap)|gas.?limit|invalid (sender|chain.?id)|pool is full|delegated account/i, // EVM
  /(sig|tapos( check)?|contract.(validate|exe(cute)?)|bandwid?th).?error|too_big/i, // TRON
  /double.spend|invalid.input/i, // Monero
  /\b(tec|tef|tel|tem)[A-Z]/, // XRP
  /simulation failed/i, // Solana
]

/** The app's own. */
const OWN = [
  'sendTxPage.noMoreInfo',
  'sendTxPage.noNetworkConfig',
  'sendTxPage.sendFail_MempoolConflict',
  'sendTxPage.sendFail_OtherKeys',
  'sendTxPage.sendFail_TooLate',
  'XMRTokenPage.SanityCheckFailed',
] as const

/**
 * Whether a refusal tells why the network hasn't got a payment. After other words a node may have taken it all the same.
 * @param words null where it never left
 */
export const isReason = (words: string | null): boolean =>
  words === null ||
  (!isAlreadyKnown(words) &&
    !NUMBER_IS_USED.test(words) &&
    (REASONS.some((reason) => reason.test(words)) || OWN.some((key) => _t(key) === words)))

/** Others bid more by now: handed in again, the payment would be refused each time. A new one takes its place. */
export const isTooCheap = (words: string | null): boolean => TOO_CHEAP.test(words ?? '')
