/** The phone knows that it has no network. Native shells know it in the same way. */
export const isOffline = (): boolean => globalThis.navigator?.onLine === false // Node has none
