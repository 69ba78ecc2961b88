const { userAgent = '' } = globalThis.navigator ?? {}
/** On phones, keyboards learn what is typed into any field but one for passwords. */
const isFirefoxOnComputer =
  userAgent.includes('Firefox') && !userAgent.includes('Android') && CSS.supports('-webkit-text-security', 'disc')

/**
 * Browsers offer to save a password, and then type it for anybody who holds the phone. They leave a code that counts
 * once alone; Firefox does so only with a text field, which the style sheet hides by its name.
 */
export const unsavedPassword = isFirefoxOnComputer
  ? ({ type: 'text', name: 'secret', autoComplete: 'off' } as const)
  : ({ type: 'password', autoComplete: 'one-time-code' } as const)
