let lastChange = 0
globalThis.document?.addEventListener?.('visibilitychange', () => (lastChange = Date.now()))

/** The page was put away or taken up again: phones stop it in between, and an answer that comes right after may be old. */
export const wasAwaySince = (time: number): boolean => lastChange >= time
