/** How the system answers a question for a permission. */
export const RESULTS = {
  GRANTED: 'granted',
  DENIED: 'denied',
  LIMITED: 'limited',
  /** Refused for good: only the system's settings can change it. */
  BLOCKED: 'blocked',
  /** The phone lacks the feature. */
  UNAVAILABLE: 'unavailable',
} as const
export type PermissionStatus = (typeof RESULTS)[keyof typeof RESULTS]

/** Android knows all of these, an iPhone only `camera`, `bluetooth`, `fineLocation` and `notifications`. */
export type Permission =
  | 'camera'
  | 'bluetooth'
  | 'bluetoothAdmin'
  | 'coarseLocation'
  | 'fineLocation'
  | 'notifications'
  | 'writeStorage'
  | 'readImages'
export type PhoneSwitch = 'bluetooth' | 'location'

export interface Permissions {
  check(permission: Permission): Promise<PermissionStatus>
  /** Asks for all of them at once. */
  request(...permissions: Permission[]): Promise<PermissionStatus[]>
  isOn(phoneSwitch: PhoneSwitch): Promise<boolean>
  /** Asks the system to switch it on, and resolves when the user is done. Null where no app can ask. */
  switchOn: ((phoneSwitch: PhoneSwitch) => Promise<void>) | null
  /** Opens the settings where the user grants what was blocked. Null where no app can open them. */
  openSettings: (() => Promise<void>) | null
}

const { GRANTED, DENIED, BLOCKED, UNAVAILABLE } = RESULTS

const webNames: Partial<Record<Permission, string>> = {
  camera: 'camera',
  coarseLocation: 'geolocation',
  fineLocation: 'geolocation',
  notifications: 'notifications',
}

async function check(permission: Permission): Promise<PermissionStatus> {
  const name = webNames[permission] as PermissionName | undefined
  if (permission.startsWith('bluetooth')) return 'bluetooth' in navigator ? GRANTED : UNAVAILABLE
  if (!name) return GRANTED // the browser's own picker asks for nothing
  // Some browsers do not know every name: then only a request tells
  const state = await navigator.permissions?.query({ name }).then(
    (status) => status.state,
    () => 'prompt' as const,
  )
  return state === 'granted' ? GRANTED : state === 'denied' ? BLOCKED : DENIED
}

/** Uses the feature once, which makes the browser ask. */
const firstUse: Partial<Record<string, () => Promise<unknown>>> = {
  camera: async () => (await import('./camera')).requestCamera(),
  geolocation: () => new Promise((found, failed) => navigator.geolocation.getCurrentPosition(found, failed)),
  async notifications() {
    if ((await Notification.requestPermission()) !== 'granted') throw new Error('refused')
  },
}

const isThere: Partial<Record<string, () => boolean>> = {
  camera: () => !!navigator.mediaDevices, // absent outside secure contexts
  geolocation: () => 'geolocation' in navigator,
  notifications: () => 'Notification' in globalThis,
}

async function request(permission: Permission): Promise<PermissionStatus> {
  const feature = webNames[permission]
  if (!feature) return check(permission)
  if (!isThere[feature]!()) return UNAVAILABLE
  try {
    await firstUse[feature]!()
    return GRANTED
  } catch (error) {
    if (error instanceof DOMException && error.name === 'NotFoundError') return UNAVAILABLE
    return check(permission)
  }
}

export const permissions: Pick<Permissions, 'check' | 'request' | 'isOn'> = {
  check,
  async request(...wanted) {
    const statuses: PermissionStatus[] = []
    for (const permission of wanted) statuses.push(await request(permission)) // one dialog after the other
    return statuses
  },
  async isOn(phoneSwitch) {
    if (phoneSwitch === 'location') return true // a page learns it only by a position that never comes
    const { bluetooth } = navigator as { bluetooth?: { getAvailability(): Promise<boolean> } }
    return (await bluetooth?.getAvailability()) ?? false
  },
}
