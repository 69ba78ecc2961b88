import { keyValueStore } from './keyValueStore'

export type BiometryKind = 'TouchID' | 'FaceID' | 'Fingerprint' | 'FACE' | 'Iris' | 'biometrics'

/** The phone's biometric sensor, and a keychain that opens an entry only after a biometric check. */
export interface Biometrics {
  /** What protects the keychain; null when the phone has nothing of the kind. */
  keychainKind(): Promise<BiometryKind | null>
  /** What the sensor alone says. An error text holds "Code=-7" (nobody is enrolled) or "Code=-6" (not allowed). */
  sensor(): Promise<{ kind: 'TouchID' | 'FaceID' | 'biometrics' | null; error?: string }>
  /** A check for its own sake. False when the user turns back. */
  confirm(message: string): Promise<boolean>
  /** False when nothing was stored. */
  setPassword(service: string, password: string): Promise<boolean>
  /** False when there is no entry. */
  getPassword(
    service: string,
    prompt: { title: string; cancel: string },
  ): Promise<{ username: string; password: string } | false>
  resetPassword(service: string): Promise<void>
}

interface Entry {
  credential: string
  salt: string
  nonce: string
  sealed: string
}

const entryKey = (service: string) => `biometrics-${service}`
const random = (length: number) => crypto.getRandomValues(new Uint8Array(length))
const toText = (bytes: Uint8Array) => btoa(String.fromCharCode(...bytes))
const toBytes = (text: string) => Uint8Array.from(atob(text), (character) => character.charCodeAt(0))

const aesKey = (secret: BufferSource) =>
  crypto.subtle.importKey('raw', secret, 'AES-GCM', false, ['encrypt', 'decrypt'])

/** A passkey gives the same secret for the same salt, after a biometric check. Older ones don't know how. */
async function secretOf(
  credential: Uint8Array<ArrayBuffer>,
  salt: Uint8Array<ArrayBuffer>,
): Promise<BufferSource | null> {
  const answer = await navigator.credentials.get({
    publicKey: {
      challenge: random(32), // nobody else checks the answer: the secret alone matters
      allowCredentials: [{ type: 'public-key', id: credential }],
      userVerification: 'required',
      extensions: { prf: { eval: { first: salt } } },
    },
  })
  const { prf } = (answer as PublicKeyCredential | null)?.getClientExtensionResults() ?? {}
  return prf?.results?.first ?? null
}

async function createPasskey(name: string, salt: Uint8Array<ArrayBuffer>) {
  const { title } = document
  const created = (await navigator.credentials.create({
    publicKey: {
      challenge: random(32),
      rp: { name: title },
      user: { id: random(16), name, displayName: title },
      pubKeyCredParams: [-7, -257].map((alg) => ({ type: 'public-key', alg })),
      authenticatorSelection: { authenticatorAttachment: 'platform', userVerification: 'required' },
      extensions: { prf: { eval: { first: salt } } },
    },
  })) as PublicKeyCredential | null
  if (!created) return null
  const { prf } = created.getClientExtensionResults()
  return prf?.enabled ? { credential: new Uint8Array(created.rawId), secret: prf.results?.first } : null
}

async function load(service: string): Promise<Entry | null> {
  const text = await keyValueStore.load({ key: entryKey(service) }).catch(() => null)
  return text && JSON.parse(text)
}

export const biometrics: Biometrics = {
  async keychainKind() {
    const api = globalThis.PublicKeyCredential
    if (!(await api?.isUserVerifyingPlatformAuthenticatorAvailable())) return null
    const capabilities = await api.getClientCapabilities?.()
    return capabilities?.['extension:prf'] === false ? null : 'biometrics'
  },
  sensor: async () => ({ kind: null }),
  confirm: () => Promise.reject(new Error('A browser has no such check')),

  async setPassword(service, password) {
    const salt = random(32)
    const passkey = await createPasskey(service, salt)
    const secret = passkey && (passkey.secret ?? (await secretOf(passkey.credential, salt)))
    if (!secret) return false
    const nonce = random(12)
    const text = new TextEncoder().encode(password)
    const sealed = await crypto.subtle.encrypt({ name: 'AES-GCM', iv: nonce }, await aesKey(secret), text)
    const entry: Entry = {
      credential: toText(passkey.credential),
      salt: toText(salt),
      nonce: toText(nonce),
      sealed: toText(new Uint8Array(sealed)),
    }
    await keyValueStore.save({ key: entryKey(service), data: JSON.stringify(entry) })
    return true
  },

  async getPassword(service) {
    const entry = await load(service)
    if (!entry) return false
    const secret = await secretOf(toBytes(entry.credential), toBytes(entry.salt))
    if (!secret) throw new Error('The passkey gave no secret')
    const iv = toBytes(entry.nonce)
    const text = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, await aesKey(secret), toBytes(entry.sealed))
    return { username: service, password: new TextDecoder().decode(text) }
  },

  resetPassword: (service) => keyValueStore.remove({ key: entryKey(service) }),
}
