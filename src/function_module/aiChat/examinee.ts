import type { AuthenticationRecord } from '@core/authenticator'
import { Authenticator } from '@core/globals'
import { takeFilled } from './records'

/** How the user of an account unlocks it. PIN and gesture are kept only in their stretched form. */
export class examinee implements AuthenticationRecord {
  private pin: string | null
  private gesture: string | null
  isPin = false
  isGesture = false
  isTouchID = false
  isFaceId = false
  isBiometrics = false

  constructor(source: AuthenticationRecord = {}) {
    this.pin = source.PIN || null
    this.gesture = source.Gesture || null
    takeFilled<AuthenticationRecord, Switch>(this, source, ...switches)
  }

  get PIN(): string | null {
    return this.pin
  }
  set PIN(typed: string) {
    this.pin = Authenticator._rawPassword_to_verifyPassword(typed)
  }
  get Gesture(): string | null {
    return this.gesture
  }
  set Gesture(drawn: string) {
    this.gesture = Authenticator._rawPassword_to_verifyPassword(drawn)
  }

  toJSON(): AuthenticationRecord | null {
    const { PIN, Gesture, isPin, isGesture, isTouchID, isFaceId, isBiometrics } = this
    return PIN ? { PIN, Gesture, isPin, isGesture, isTouchID, isFaceId, isBiometrics } : null
  }
  toString(): string | null {
    return this.PIN ? JSON.stringify(this) : null
  }
}

const switches = ['isPin', 'isGesture', 'isTouchID', 'isFaceId', 'isBiometrics'] as const
type Switch = (typeof switches)[number]
