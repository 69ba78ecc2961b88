import { AppConfig } from '@core/globals'
import { DeviceServiceClient } from './client'

export interface VerifyCode {
  /** The challenge that the device shows. */
  readonly VerifyCode: string
}
/** `data` is for the device alone, which knows by it that it has reached its maker. */
export type Verdict =
  | { readonly error: false; readonly message: 'get verify response'; readonly data: unknown }
  | { readonly error: true; readonly message: 'verify fail'; readonly data: null }

export class CSWalletGVNetwork extends DeviceServiceClient {
  override readonly API_URL = `${AppConfig.NetworkConfig.DeviceService}/verify`

  /** Rejects where the server has given no verdict: that says nothing of the device. */
  async verify(code: VerifyCode | null): Promise<Verdict> {
    if (!code) throw new Error('No verification info to check')
    const headers = { 'Content-Type': 'application/json' }
    const reply = await this.request('/verify/data/verify', { model: 'POST', headers, data: { data: code.VerifyCode } })
    if (reply.code === 200) return { error: false, message: 'get verify response', data: reply.data }
    return { error: true, message: 'verify fail', data: null }
  }
}

/** Finds out whether an offline device is one of the maker's own. */
export class CSWalletGVManager {
  readonly Network = new CSWalletGVNetwork()

  isVerifyCodeValid(code: VerifyCode | null | undefined): code is VerifyCode {
    return !!code?.VerifyCode
  }
  async genWalletVerifyResponse(code: VerifyCode | null): Promise<Verdict> {
    if (!code) throw new Error('Not enough info to verify')
    return this.Network.verify(code)
  }
}
