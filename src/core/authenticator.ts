import { platform } from '@platform'
import { stretchedText } from './cipher'
import { AppConfig, iOS } from './globals'

/** How a chat user unlocks: the texts are stretched, never as typed. */
export interface AuthenticationRecord {
  PIN?: string | null
  Gesture?: string | null
  isPin?: boolean
  isGesture?: boolean
  isTouchID?: boolean
  isFaceId?: boolean
  isBiometrics?: boolean
}

const VerifyType = {
  PIN: 'pincode',
  GESTURE: 'gesturpassword',
  TOUCHID: 'touchId',
  FACEID: 'faceId',
  BIOMETRICS: 'biometrics',
} as const
type VerifyType = (typeof VerifyType)[keyof typeof VerifyType]

/** Nobody is enrolled, or the app may not ask. */
export const BError_Type = { Not_Enrolled: 7, Not_Allow: 6 } as const

function errorCode(error = ''): 7 | 6 | null {
  if (error.includes('Code=-7')) return BError_Type.Not_Enrolled
  return error.includes('Code=-6') ? BError_Type.Not_Allow : null
}

export class authenticator {
  /** What stands for a PIN or gesture wherever it is kept, sent or compared. */
  _rawPassword_to_verifyPassword(raw: string): string {
    return stretchedText(raw, AppConfig.Settings.pinSalt)
  }

  async getDeviceSupportVerifyType() {
    const { kind, error } = await platform.biometrics.sensor().catch(() => ({ kind: null, error: undefined }))
    if (kind) return { error: false, msg: null, data: kind }
    return Promise.reject({ error: true, msg: 'Biometrics not supported', data: errorCode(error) })
  }

  getVerifyType(record?: AuthenticationRecord | null): VerifyType | null {
    if (!record) return null
    if (iOS && record.isFaceId) return VerifyType.FACEID
    if (iOS && record.isTouchID) return VerifyType.TOUCHID
    if (!iOS && record.isBiometrics) return VerifyType.BIOMETRICS
    return record.isGesture || record.isPin ? VerifyType.PIN : null
  }

  pinCodeVerity(record: AuthenticationRecord | null | undefined, pin: string): boolean {
    return !!record && record.PIN === this._rawPassword_to_verifyPassword(pin)
  }
  gestureVerity(record: AuthenticationRecord | null | undefined, gesture: string): boolean {
    return !!record && record.Gesture === this._rawPassword_to_verifyPassword(gesture)
  }

  async systemVerity() {
    try {
      const confirmed = await platform.biometrics.confirm('Confirm fingerprint')
      return { error: !confirmed, msg: confirmed ? null : 'user cancelled biometric prompt', data: confirmed }
    } catch (failure) {
      return Promise.reject({ error: true, msg: failure, data: null })
    }
  }
}
