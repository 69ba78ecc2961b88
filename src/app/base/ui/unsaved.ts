/**
 * Browsers offer to save what is typed into a password field, and then type it for whoever holds the phone. They don't keep
 * a code that counts once.
 */
export const unsavedPassword = { type: 'password', autoComplete: 'one-time-code' } as const
