/*
 * Pins down which nonce `highestNonce` takes as the last one used, for payments that wait, have
 * gaps before them or come from another phone; -1 means none.
 */
import { expect, test } from 'vitest'
import { highestNonce } from './leastCount'

/**
 * Two hours ago, in milliseconds.
 */
const long = Date.now() - 7_200_000
const sent = (nonce: number, waitsSince = 0) => ({ nonce, waitsSince })
// Each row holds a title, the payments, the expected nonce and optionally `lacksOldest`. With
// nonces 0 and 4, a long wait gives 0 because 1 to 3 are missing, while a fresh 4 still counts.
test.each([
  ['what waits for long behind others', [sent(0), sent(1, long), sent(2, long)], 2],
  ['what waits behind nothing that was sent, after a server had counted too many', [sent(0), sent(4, long)], 0],
  ['the same a moment after', [sent(0), sent(4, Date.now())], 4],
  ['what another phone has paid between', [sent(2), { ...sent(3), isFromElsewhere: true }, sent(4, long)], 4],
  ['what waits for long, and there is none before it', [sent(4, long)], -1],
  ['the same on a phone that lacks the oldest payments', [sent(4, long)], 4, true],
  ['what only one server tells of another phone', [sent(0), { ...sent(7), isFromElsewhere: true }], 0],
  ['nothing yet', [], -1],
  ['nothing yet, on a phone restored from its words', [{ ...sent(7), isFromElsewhere: true }], 0],
  ['what has its block', [sent(3), sent(4, long), sent(9)], 9],
])('the last nonce that was used: %s', (_, payments, last, lacksOldest = false) => {
  expect(highestNonce(payments, lacksOldest)).toBe(last)
})
