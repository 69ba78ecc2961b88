/** Other refusals say "already", too: of another payment that has taken its place. */
const KNOWN = /already.?(known|imported|exists|in\b|(been.)?processed)|known transaction|dup.transaction/i

/** The node has this very payment, or a block. */
export const isAlreadyKnown = (words: string | null): boolean => KNOWN.test(words ?? '')
