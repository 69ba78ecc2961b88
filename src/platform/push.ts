/** What the phone's push service tells. */
export type PushEvent =
  | { readonly type: 'cid'; readonly cid: string }
  | { readonly type: 'payload'; readonly payload: string }
  | { readonly type: 'cmd' | 'notificationArrived' | 'notificationClicked' }

export interface Push {
  /** Under which the service knows this phone; null where there is no service. */
  clientId(): Promise<string | null>
  /** Under which the phone knows itself. */
  deviceId(): string
  /** Ends with the function that it gives. */
  listen(handler: (event: PushEvent) => void): () => void
}

const DEVICE_KEY = 'deviceId'

/** A browser shows no messages of the wallet: a native shell brings them. */
export const push: Push = {
  clientId: async () => null,
  deviceId() {
    const known = globalThis.localStorage?.getItem(DEVICE_KEY)
    const id = known ?? globalThis.crypto.randomUUID()
    if (!known) globalThis.localStorage?.setItem(DEVICE_KEY, id)
    return id
  },
  listen: () => () => {},
}
