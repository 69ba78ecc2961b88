const { userAgent = '' } = globalThis.navigator ?? {}
/** On phones, keyboards learn what is typed into any field but one for passwords. */
const isFirefoxOnComputer =
  userAgent.includes('Firefox') && !userAgent.includes('Android') && CSS.supports('-webkit-text-security', 'disc')

/**
 * Browsers offer to save what is typed into a password field, and then type it for whoever holds the phone. They don't keep
 * a code that counts once. Firefox does, and may make up a new password, too: it leaves alone a field of text, which
 * the style sheet hides by its name.
 */
export const unsavedPassword = isFirefoxOnComputer
  ? ({ type: 'text', name: 'secret', autoComplete: 'off' } as const)
  : ({ type: 'password', autoComplete: 'one-time-code' } as const)
