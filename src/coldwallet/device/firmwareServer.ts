import { fieldsOf, textOf } from '@core/fields'
import { _t, AppConfig } from '@core/globals'
import { reasonOf } from '@core/tools'
import { download, type DownloadOptions } from '@core/transfer'
import type { deviceModel } from '../qr/bind'
import { DeviceServiceClient } from './client'

/** A device and its firmware, as its code tells them. */
export type DeviceModel = ReturnType<typeof deviceModel>

export interface Release extends Omit<DeviceModel, 'HardwareSN'> {
  readonly isBeta: boolean
  readonly PublishTime: unknown
  /** Its notes, for the user. */
  readonly UpdateInfo: string
  readonly UpdatePackage: {
    readonly DownloadPath: string | null
    readonly MD5: string
    /** In kilobytes. */
    readonly Size: number
  }
}

export class CSWalletOTANetwork extends DeviceServiceClient {
  override readonly API_URL = `${AppConfig.NetworkConfig.DeviceService}/otab`

  async checkLatestVersion(current: DeviceModel | null): Promise<Release> {
    if (!current) throw new Error('No current model data to check')
    const { HardwareSN: sn, HardwareModel: model, SoftwareFlavor: flavor, SoftwareVersionCode: versionCode } = current
    const reply = await this.request('/ota/check', { model: 'GET', data: { sn, model, flavor, versionCode } })
    if (reply.code !== 200) throw new Error(reply.msg || _t('common.unclearAnswer'))
    const latest = fieldsOf(reply.data)
    const path = textOf(latest.path)
    return {
      HardwareModel: textOf(latest.model),
      SoftwareVersionCode: Number(latest.versionCode) || 0,
      SoftwareVersionName: textOf(latest.versionName),
      SoftwareFlavor: textOf(latest.flavor) || 'official',
      isBeta: !!latest.isBeta,
      PublishTime: latest.publishTime,
      UpdateInfo: textOf(latest.updateInfo),
      UpdatePackage: {
        DownloadPath: path ? `${this.API_URL}/ota/download?path=${path}` : null,
        MD5: textOf(latest.md5),
        Size: Number(latest.size) || 0,
      },
    }
  }

  async downloadUpdatePackage(url: string, path: string, options: DownloadOptions): Promise<void> {
    try {
      // A damaged copy in a cache on the way would come again and again
      await download(url, path, { ...options, cache: 'no-store' })
    } catch (error) {
      console.log(`download ad resource error: ${reasonOf(error)}`)
      throw error
    }
  }
}
