const LEAST = 10
export const LONGEST = 30
const classes = (symbols: string) => [/[a-z]/, /[A-Z]/, /[0-9]/, { test: (char: string) => symbols.includes(char) }]

/** Ten to thirty characters of three classes, or with one that is in no class: a blank, a hyphen, an accented letter. */
export function isPasswordValid(password: string, symbols: string): boolean {
  const found = new Set(Array.from(password, (char) => classes(symbols).findIndex((known) => known.test(char))))
  return password.length >= LEAST && password.length <= LONGEST && (found.has(-1) || found.size > 2)
}

/**
 * Also as another keyboard wrote it. Of an accented letter one makes one character and another two, and both open the same
 * wallet.
 */
export const wasPasswordValid = (password: string, symbols: string): boolean =>
  [password, password.normalize('NFKC'), password.normalize('NFKD')].some((one) => isPasswordValid(one, symbols))
