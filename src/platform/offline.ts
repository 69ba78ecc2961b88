/** Keeps the app's own files on the phone, so that it opens without network. A native shell has them, and does nothing. */
export interface Offline {
  keepApp(): Promise<void>
  /** The next start fetches the newest version. */
  forgetApp(): Promise<void>
}

export const offline: Offline = {
  async keepApp() {
    // The worker is made by the build: the development server has none
    if (import.meta.env.PROD) await navigator.serviceWorker?.register('/sw.js')
  },
  async forgetApp() {
    const workers = (await navigator.serviceWorker?.getRegistrations()) ?? []
    await Promise.all(workers.map((worker) => worker.unregister()))
  },
}
