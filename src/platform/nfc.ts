/** A tag at the phone. */
export interface Tag {
  /** Its hardware id: hexadecimal digits in lower case, nothing between them. */
  readonly id: string
  /** Of its text record; empty without one. */
  readonly text: string
  /** Makes the text the tag's only record. */
  write(text: string): Promise<void>
}

export interface Nfc {
  /** Rejects where nobody can tell. */
  isSupported(): Promise<boolean>
  /** Whether the phone's switch is on. */
  isEnabled(): Promise<boolean>
  /** Opens the phone's settings, where an app may. */
  openSettings(): void
  /** Set on phones that read tags and write none. */
  readonly isReadOnly?: boolean
  /**
   * Waits for a tag, or reads the one that lies at the phone anew, and keeps it until the signal ends the session.
   * Rejects with an "AbortError" when the user or the signal gave up, and with a "DataError" for an unreadable tag.
   */
  connect(session: AbortSignal): Promise<Tag>
  /** Where the phone shows a sheet of its own during a session. */
  setMessage?(text: string, isOk: boolean): void
}

export const nfc: Nfc = {
  async isSupported() {
    if ('NDEFReader' in globalThis) return true
    throw new Error('This browser has no NFC')
  },
  isEnabled: async () => true, // browsers don't tell
  openSettings() {},
  connect: async (session) => (await import('./webNfc')).connect(session),
}
