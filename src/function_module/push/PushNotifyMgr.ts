import { _t, Alert, Android, AppConfig } from '@core/globals'
import { platform } from '@platform'
import type { PushEvent } from '../../platform/push'
import type { DefiPushMessageMgr } from './DefiPushMessageMgr'

/** The phone's push service, and the list of messages that came by it. */
export class PushNotifyMgr {
  private _GETUI_CID: string | null = null
  private receiveRemoteNotificationSub: (() => void) | null = null
  /** Absent until `loadTools` has brought its code. */
  declare DefiMessageMgr: DefiPushMessageMgr

  constructor() {
    this.initPushMgr()
    void this.getGetuiCid()
  }

  get GETUI_CID(): string | null {
    if (!this._GETUI_CID) void this.getGetuiCid()
    return this._GETUI_CID
  }
  async getGetuiCid(): Promise<string | null> {
    if (this._GETUI_CID) return this._GETUI_CID
    try {
      const id = AppConfig.isSupportPushNotify && Android ? await platform.push.clientId() : null
      this._GETUI_CID ??= id ?? platform.push.deviceId()
    } catch (error) {
      console.log('get getui cid fail: ', error)
    }
    return this._GETUI_CID
  }

  initPushMgr(): void {
    this.receiveRemoteNotificationSub ??= platform.push.listen((event) => this.receive(event))
  }
  unInitPushMgr(): void {
    this.receiveRemoteNotificationSub?.()
    this.receiveRemoteNotificationSub = null
  }
  private receive(event: PushEvent): void {
    if (event.type === 'cid') this._GETUI_CID = event.cid
    else if (event.type === 'payload') Alert(_t('PushMessagePage.message'), event.payload, [{ text: _t('common.ok') }])
    else console.log('push notification: ', event.type)
  }

  initDelay(): Promise<void> {
    return this.DefiMessageMgr.restore()
  }
}
