let changes = 0
globalThis.document?.addEventListener?.('visibilitychange', () => changes++)

/**
 * How often the page was put away or taken up again. Phones stop it in between: an answer that comes after may be old. Their clocks
 * don't tell, since they may be put right meanwhile.
 */
export const timesAway = (): number => changes
