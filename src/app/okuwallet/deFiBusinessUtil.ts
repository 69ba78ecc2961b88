import { AppConfig, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { utf8ToBytes } from '@noble/hashes/utils.js'

interface Parameters {
  readonly parameter_data: string
}

/** What the DeFi pages may ask of this build's servers. An absent member switches its feature off. */
export class deFiBusinessUtil {
  readonly DeFiBusinessItemsUrl?: string
  readonly RegisterWalletUrl?: string
  readonly RegisterWalletUrlParams?: (info: object) => Parameters
  readonly canUnregisterWallet?: boolean
  readonly DeFiPushMessageAPIUrl?: string
  readonly getDeFiPushMessageListUrlParams?: (query: object) => Parameters | null
  readonly getDeFiPushMessageDetailUrlParams?: (query: object) => Parameters | null

  /** The server expects this plain cipher. */
  encryptParams(parameters: object): Parameters {
    const key = utf8ToBytes(AppConfig.Settings.defi.parameterKey)
    return { parameter_data: Tools.AESEncrypt(JSON.stringify(parameters), key, { mode: 'ECB' }) }
  }

  getDeFiListUrlParams(): Parameters {
    const address = RedEvave.CurrentWallet?.HoldingChainCoinYCoin?.ShowAddress
    return this.encryptParams({
      method: 'get_financials',
      sid: AppConfig.Settings.defi.accessId,
      wallet_type: 'rureri',
      ...(address && { wallet_address: address }),
    })
  }
}
