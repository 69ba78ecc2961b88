import { platform } from '@platform'
import type { BiometryKind } from '../platform/biometrics'
import { authenticator, BError_Type } from './authenticator'
import { _t } from './globals'

/** Keeps wallet passwords behind the phone's biometric check, one entry for each wallet that pays by it. */
export class biometricsManager {
  readonly BError_Type = BError_Type
  BiometricsType: BiometryKind | null = null

  /** Rejects with the same record; its type then says why: see `BError_Type`. */
  async isBiometricsAvailable(): Promise<{ isAvailable: true; type: BiometryKind; error: null }> {
    try {
      const kind = await platform.biometrics.keychainKind().catch(() => null)
      const type = kind ?? (await new authenticator().getDeviceSupportVerifyType()).data
      this.BiometricsType = type
      return { isAvailable: true, type, error: null }
    } catch (failure) {
      const { data } = failure as { data: 7 | 6 | null }
      return Promise.reject({ isAvailable: false, type: data, error: null })
    }
  }

  getBiometricsTitle = (): string => {
    const kind = this.BiometricsType
    if (kind === 'FaceID' || kind === 'FACE') return _t('biometricsPage.faceId')
    if (kind === 'TouchID' || kind === 'Fingerprint') return _t('biometricsPage.touchId')
    return _t('biometricsPage.biometrics')
  }

  encryptWithBiometrics(walletID: string, password: string): Promise<boolean> {
    return platform.biometrics.setPassword(walletID, password)
  }

  async decryptWithBiometrics(walletID: string, title = this.getBiometricsTitle()) {
    const entry = await platform.biometrics.getPassword(walletID, { title, cancel: _t('common.cancel') })
    return entry || Promise.reject(false)
  }

  closeBiometricsAuthenticate(walletID: string): Promise<void> {
    return platform.biometrics.resetPassword(walletID)
  }

  /** Stores the password and reads it back, so that a first payment can't be the first to fail. */
  async openBiometricsAuthenticate(walletID: string, password: string): Promise<true> {
    const isStored = await this.encryptWithBiometrics(walletID, password)
    try {
      if (!isStored) throw 'authenticate is error'
      const title = this.getBiometricsTitle() + _t('biometricsPage.setting')
      if ((await this.decryptWithBiometrics(walletID, title)).password !== password) throw false
      return true
    } catch (failure) {
      await this.closeBiometricsAuthenticate(walletID)
      throw failure
    }
  }
}
