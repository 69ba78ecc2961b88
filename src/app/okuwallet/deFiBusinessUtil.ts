import { AppConfig, PushNotifyMgr, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { utf8ToBytes } from '@noble/hashes/utils.js'

export type DeFiParameters = { readonly parameter_data: string }
/** 0 registers a wallet, 1 takes that back. */
export type RegisterKind = 0 | 1

/** The DeFi service knows a wallet by it. */
const addressOf = (wallet: WalletAccount | null) => wallet?.HoldingChainCoinYCoin?.ShowAddress || undefined

/** What the DeFi pages may ask of this build's servers. An empty address switches its feature off. */
export class deFiBusinessUtil {
  get DeFiBusinessItemsUrl(): string {
    return AppConfig.Settings.defi.productsUrl
  }
  get RegisterWalletUrl(): string {
    return AppConfig.Settings.defi.registerUrl
  }
  get DeFiPushMessageAPIUrl(): string {
    return AppConfig.Settings.services.PushNotify
  }

  /** The server expects this plain cipher. */
  encryptParams(parameters: object): DeFiParameters {
    const key = utf8ToBytes(AppConfig.Settings.defi.parameterKey)
    return { parameter_data: Tools.AESEncrypt(JSON.stringify(parameters), key, { mode: 'ECB' }) }
  }
  private request(method: string, fields: object): DeFiParameters {
    return this.encryptParams({ method, sid: AppConfig.Settings.defi.accessId, ...fields })
  }

  getDeFiListUrlParams(): DeFiParameters {
    return this.request('get_financials', { wallet_type: 'rureri', wallet_address: addressOf(RedEvave.CurrentWallet) })
  }

  RegisterWalletUrlParams(wallet: WalletAccount, kind: RegisterKind): DeFiParameters | null {
    const fields = { wallet_address: addressOf(wallet), device_id: PushNotifyMgr.GETUI_CID, type: kind }
    return fields.wallet_address ? this.request('register_wallet', fields) : null
  }
  /** Not while another wallet on this phone has the same address: its messages would end, too. */
  canUnregisterWallet(wallet: WalletAccount): boolean {
    return RedEvave.WalletMgr.WalletAccounts.every(
      (other) => other === wallet || addressOf(other) !== addressOf(wallet),
    )
  }

  getDeFiPushMessageListUrlParams(page: object): DeFiParameters | null {
    return this.messageRequest('get_messages', page)
  }
  getDeFiPushMessageDetailUrlParams(id: string): DeFiParameters | null {
    return this.messageRequest('get_message', { id })
  }
  private messageRequest(method: string, fields: object): DeFiParameters | null {
    return this.DeFiPushMessageAPIUrl ? this.request(method, { device_id: PushNotifyMgr.GETUI_CID, ...fields }) : null
  }
}
