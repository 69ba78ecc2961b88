import type { Fields } from '@core/fields'
import { Tools } from '@core/tools'
import type { BindRequest, SiteOrder } from './codec'

/** Knows the codes of exchange sites. The scan manager holds it from the start, so all else is loaded later. */
export class KepDCExchangeQRManager {
  decodeQRCodeString(text: string): Fields | null {
    const code = Tools.JSONParse<Fields>(text)
    return code?.from === 'REZo' ? code : null
  }
  isREZoQRCode(text: string): boolean {
    return this.decodeQRCodeString(text) !== null
  }

  /** What a code asks for. An order is fetched from its site. */
  async getREZoQRCodeData(code: Fields): Promise<BindRequest | SiteOrder> {
    const { KepDCExchangeMgr } = await import('./KepDCExchangeMgr')
    return new KepDCExchangeMgr().readRequest(code)
  }
}
