// Spans of time, in milliseconds. One that serves a single purpose has its own name and reason beside its code

export const SECOND = 1000
export const MINUTE = 60 * SECOND
export const HOUR = 60 * MINUTE
export const DAY = 24 * HOUR

/** How long the user waits for an answer. */
export const LIMIT = {
  /** For what the page can do without. */
  quick: 10 * SECOND,
  /** For one question to a server. */
  usual: 15 * SECOND,
  /** For a card or a device, and for a server that has more to do. */
  patient: 20 * SECOND,
  /** For several questions, one after the other, and for what is sent. */
  long: 30 * SECOND,
} as const
