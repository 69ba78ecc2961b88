/** Only Firefox knows `ime-mode`. */
const isFirefox = !!globalThis.CSS?.supports('(ime-mode: disabled) and (-webkit-text-security: disc)')

/**
 * Browsers offer to save a password, and then type it for anybody who holds the phone. They leave a code that counts
 * once alone; Firefox does so only with a text field. The style sheet knows it by its name: it hides the text, and tells
 * the phone's keyboard that this is a password, which it mustn't learn.
 */
export const unsavedPassword = isFirefox
  ? ({ type: 'text', name: 'secret', autoComplete: 'off' } as const)
  : ({ type: 'password', autoComplete: 'one-time-code' } as const)
