/**
 * Browsers offer to save what is typed into a password field, and then type it for whoever holds the phone. They don't keep
 * a code that counts once. Firefox does, but fills in no new password.
 */
const autoComplete = globalThis.navigator?.userAgent.includes('Firefox') ? 'new-password' : 'one-time-code'
export const unsavedPassword = { type: 'password', autoComplete } as const
