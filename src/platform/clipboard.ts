export interface Clipboard {
  /** The text, where the app may look without asking the user; else null. */
  peek(): Promise<string | null>
  /** After a tap: the phone may ask the user. Rejects when the app may not read. */
  read(): Promise<string>
  /** Now, or as soon as the app may: some browsers let a page write only while the user taps. */
  clear(): void
}

function clear(): void {
  navigator.clipboard?.writeText('').catch(() => addEventListener('click', clear, { once: true, capture: true }))
}

export const clipboard: Clipboard = {
  async peek() {
    try {
      // Not every browser knows the name: then the user would be asked
      const { state } = await navigator.permissions.query({ name: 'clipboard-read' as PermissionName })
      return state === 'granted' ? await navigator.clipboard.readText() : null
    } catch {
      return null
    }
  },
  read: async () => navigator.clipboard.readText(),
  clear,
}
