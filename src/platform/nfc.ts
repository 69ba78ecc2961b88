export interface Nfc {
  /** Rejects where nobody can tell. */
  isSupported(): Promise<boolean>
  /** Whether the phone's switch is on. */
  isEnabled(): Promise<boolean>
  /** Opens the phone's settings, where an app may. */
  openSettings(): void
}

export const nfc: Nfc = {
  async isSupported() {
    if ('NDEFReader' in globalThis) return true
    throw new Error('This browser has no NFC')
  },
  isEnabled: async () => true, // browsers don't tell
  openSettings() {},
}
