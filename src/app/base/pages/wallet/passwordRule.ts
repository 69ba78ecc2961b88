const LEAST = 10
export const LONGEST = 30
const classes = (symbols: string) => [/[a-z]/, /[A-Z]/, /[0-9]/, { test: (char: string) => symbols.includes(char) }]

/** Ten to thirty characters of three classes, or with one that is in no class: a blank, a hyphen, an accented letter. */
function isAccepted(password: string, symbols: string): boolean {
  const found = new Set(Array.from(password, (char) => classes(symbols).findIndex((known) => known.test(char))))
  return password.length >= LEAST && password.length <= LONGEST && (found.has(-1) || found.size > 2)
}

/** The fields show dots: a pasted blank stays unseen, and would become part of the keys. */
export const hasStrayBlank = (password: string): boolean => /^\s|\s\s|\s$/.test(password)

/** Chats and web pages put marks into what is copied from them. Those of emojis and of some scripts are typed. */
export const hasInvisible = (password: string): boolean =>
  /[\p{Cc}\p{Cf}\p{Default_Ignorable_Code_Point}]/u.test(password.replace(/\u200c|\u200d|\ufe0f/g, ''))

/** Notes and mails turn a typed ' or -- into these. A password field doesn't: typed there, the copied password would be another one. */
export const copiedSign = (password: string): string | undefined => /[‘’‚‛“”„‟‐‑–—―−]/u.exec(password)?.[0]

/** Its owner can hardly type it again as it is. */
export const isOdd = (password: string): boolean =>
  hasStrayBlank(password) || hasInvisible(password) || !!copiedSign(password)

export const isPasswordValid = (password: string, symbols: string): boolean =>
  isAccepted(password, symbols) && !isOdd(password)

/**
 * Of a wallet that is there already, also as another keyboard wrote it. Of an accented letter one makes one character and
 * another two, and both open the same wallet.
 */
export const wasPasswordValid = (password: string, symbols: string): boolean =>
  [password, password.normalize('NFKC'), password.normalize('NFKD')].some((one) => isAccepted(one, symbols))
