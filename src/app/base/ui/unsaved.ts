const browser = globalThis.navigator?.userAgent ?? ''
const isFirefox = browser.includes('Firefox')
/** Its keyboards would learn what is typed into any other field. */
const isOnAndroid = browser.includes('Android')

/**
 * Browsers offer to save what is typed into a password field, and then type it for whoever holds the phone. They don't keep
 * a code that counts once. Firefox does: it leaves only a field alone whose digits the app hides itself.
 */
export const unsavedPassword =
  isFirefox && !isOnAndroid
    ? ({ type: 'text', name: 'hidden', autoComplete: 'off', autoCapitalize: 'none', autoCorrect: 'off' } as const)
    : ({ type: 'password', autoComplete: isFirefox ? 'new-password' : 'one-time-code' } as const)
