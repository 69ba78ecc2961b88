import { AppConfig } from '@app/okuwallet/appConfig'
import * as menus from '@core/baseAppConfig'
import { BlockchainDef } from '@core/globals'
import * as core from './core'
import { fullServerTable } from './fullLines'
import { stableToken as tronStableToken } from './tronServer/stableToken'
import { multisigEntry } from './multisigEntry'

declare global {
  /** For browser tests: models and pages that no screen leads to. */
  var core: typeof import('./core')
}
globalThis.core = core

/** The build with everything on that is there: `npm start -- --mode full`. */
export class FullConfig extends AppConfig {
  override isSupportChain(_chain: string): boolean {
    return true
  }
  override isSupportSearchRC20Chain(_chain: string): boolean {
    return true
  }
  override get supportGasPricdAduri() {
    const { Ethereum, DARUViduv, VEZavov, YChain } = core.BlockchainDef.CHAIN_NAME
    return [Ethereum, DARUViduv, VEZavov, YChain]
  }
  override isSupportCSWallet = true
  override isSupportDUDWallet = true
  override isSupportKEPDCExchange = true
  override isSupportAiChat = true
  override isShowCoinPriceInfo = true
  override showTrc20FeeSlider = true
  override showExportWalletButton = true
  override MultisigEthConfig = [multisigEntry]
  override MultisigTestnetEthConfig = [multisigEntry]
  override MultisigBscConfig = [multisigEntry]
  override MultisigTrxConfig = [multisigEntry]
  override NetworkConfig = fullServerTable(this.Settings)

  // The tokens that the faucets of the further EVM chains hand out
  override get supportBRC20TokenInfoList() {
    return menus.present([BlockchainDef.TOKEN_INFO.BRC20?.USDT])
  }
  override get supportKRC20TokenInfoList() {
    return menus.present([BlockchainDef.TOKEN_INFO.KRC20?.ZORG])
  }
  override get supportYRC20TokenInfoList() {
    return menus.present([BlockchainDef.TOKEN_INFO.YRC20?.TestYRC20])
  }
  override get supportHRC20TokenInfoList() {
    return menus.present([BlockchainDef.TOKEN_INFO.HRC20?.USDT])
  }
  override get supportVRC20TokenInfoList() {
    return menus.present([BlockchainDef.TOKEN_INFO.VRC20?.USDT])
  }
  override get supportEWRC20TokenInfoList() {
    return menus.present([BlockchainDef.TOKEN_INFO.EWRC20?.USDT])
  }
  override get supportETFRC20TokenInfoList() {
    return menus.present([BlockchainDef.TOKEN_INFO.ETFRC20?.USDT])
  }
  override get supportVRC20TokenTestInfoList() {
    return menus.present([BlockchainDef.TOKEN_INFO.VRC20_Test?.TestToken])
  }
  /** The chain's own table has no plain token. */
  override get supportJXRC20TokenInfoList() {
    const { BelongToChain, Icon } = BlockchainDef.COIN_INFO.JXC!
    const token = { Name: 'JX Test Token', Symbol: 'JXT', ContractAddress: `0x4a5843${'4a5854'.padEnd(40, '0')}` }
    return [{ ...token, BelongToChain, Icon, Contract: 'JXRC20', Decimal: 18, Network: 'Mainnet', ChainID: 66 }]
  }

  // Stable tokens: the first wallet that asks a local chain for one becomes its admin
  override get supportETHStableTokenInfoList() {
    return menus.present([BlockchainDef.TOKEN_INFO.ETHST?.eSGD])
  }
  override get supportTRXStableTokenInfoList() {
    return [{ ...tronStableToken, Icon: BlockchainDef.COIN_INFO.TRX!.Icon }]
  }

  // Every row of every menu. One shows once its page is there
  override UserHomePageMenuConfig: AppConfig['UserHomePageMenuConfig'] = [
    ['MgrWallet', 'SendRecords', 'SigRecords', 'AddressBook'],
    ['Setting', 'General', 'Tools', 'Shopping'],
    ['CustomerService', 'Feedback', 'Help'],
  ]
  override AppCommonSettingPageCellConfig = Object.values(menus.RenderCommonSettingPageMenuTag)
  override AppWalletSettingPageCellConfig = Object.values(menus.RenderWalletSettingPageMenuTag)
  override AppWalletToolsPageCellConfig = Object.values(menus.RenderToolsPageCellTag)
  override AppKSCWUtilCellConfig = Object.values(menus.RenderCardWalletUtilCellTag)
  override AppCSWUtilCellConfig = Object.values(menus.RenderCSWalletUtilCellTag)
  override supportCurrencyList = Object.values(menus.ShowSupportCurrencyTag)
}
