import { AppConfig } from '@app/okuwallet/appConfig'
import * as menus from '@app/okuwallet/baseAppConfig'
import { BlockchainDef } from '@core/globals'
import * as core from './core'
import { offerEvmTokens } from './evmTokens'
import { fullServerTable } from './fullLines'
import { stableToken as tronStableToken } from './tronServer/stableToken'
import { multisigEntries } from './multisigEntries'
import { stakeFactories } from './stakeFactories'

declare global {
  /** For browser tests: models and pages that no screen leads to. */
  var core: typeof import('./core')
}
globalThis.core = core

/** A new row is there without being named. */
function withTheRest(cards: AppConfig['UserHomePageMenuConfig']) {
  const rest = Object.values(menus.RenderUserHomePageMenuTag).filter((tag) => !cards.flat().includes(tag))
  return rest.length > 0 ? [...cards, rest] : cards
}

/** The build with everything on that is there: `npm start -- --mode full`. */
export class FullConfig extends AppConfig {
  constructor() {
    super()
    // No public explorer knows the local chain
    if (this.Settings.hosts.BTC.length === 0) this.Settings.explorers.BTC = `${location.origin}/btc-explorer`
    // A second way to the local chain, so that there is one to choose
    const [line] = this.NetworkConfig.ETH ?? []
    if (line && this.Settings.hosts.ETH.length === 0)
      this.NetworkConfig.ETH = [line, { ...line, apiUrl: [`${location.origin}/second/api/eth/v2`] }]
    const { defi, services } = this.Settings
    defi.productsUrl ||= `${location.origin}/defi/api`
    defi.registerUrl ||= defi.productsUrl
    services.PushNotify ||= defi.productsUrl
    this.PowerBusinessItemsUrl ||= `${location.origin}/defi/power?list=all`
  }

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
  override MultisigEthConfig = [multisigEntries.ETH]
  override MultisigTestnetEthConfig = [multisigEntries.ETH_Test]
  override MultisigBscConfig = [multisigEntries.BSC]
  override MultisigTrxConfig = [multisigEntries.TRX]
  override ApeStakeConfig = stakeFactories
  override NetworkConfig = fullServerTable(this.Settings)

  // Fixed-rate exchanges. Their server and lock addresses are those of the local exchange service
  override isSupportUSDT2ZAZAMapping = true
  override isSupportZAZA2USDTMapping = true
  override isSupportUSDT2YCoinMapping = true
  override isSupportKEPMapping = true

  // What is exchanged at a fixed rate, and what is staked
  override get supportERC20TokenInfoList() {
    const { ERC20 } = BlockchainDef.TOKEN_INFO
    return [...super.supportERC20TokenInfoList, ...menus.present([ERC20?.KEP, ERC20?.APE])]
  }
  override get supportERC20TokenTestInfoList() {
    return [...super.supportERC20TokenTestInfoList, ...menus.present([BlockchainDef.TOKEN_INFO.ERC20_Test?.Mock])]
  }

  // Stable tokens: the first wallet that asks a local chain for one becomes its admin
  override get supportETHStableTokenInfoList() {
    return menus.present([BlockchainDef.TOKEN_INFO.ETHST?.eSGD])
  }
  override get supportTRXStableTokenInfoList() {
    return [{ ...tronStableToken, Icon: BlockchainDef.COIN_INFO.TRX!.Icon }]
  }

  // DApps and DeFi. Sites are shown in a frame, so they need an origin of their own
  override isSupportPushNotify = true
  override furtherDApps = [
    {
      id: 'sample',
      name: 'Sample DApp',
      description: 'Connects and pays on the local chain',
      url: `${location.origin.replace('://', '://dapp.')}/dapp/`,
    },
  ]

  // Every row of every menu. One shows once its page is there
  override UserHomePageMenuConfig: AppConfig['UserHomePageMenuConfig'] = withTheRest([
    ['MgrWallet', 'SendRecords', 'SigRecords', 'AddressBook'],
    ['DApps', 'DeFi', 'Power'],
    ['Setting', 'General', 'Tools', 'Shopping'],
    ['CustomerService', 'Feedback', 'Help'],
  ])
  override AppCommonSettingPageCellConfig = Object.values(menus.RenderCommonSettingPageMenuTag)
  override AppWalletSettingPageCellConfig = Object.values(menus.RenderWalletSettingPageMenuTag)
  override AppWalletToolsPageCellConfig = Object.values(menus.RenderToolsPageCellTag)
  override AppKSCWUtilCellConfig = Object.values(menus.RenderCardWalletUtilCellTag)
  override AppCSWUtilCellConfig = Object.values(menus.RenderCSWalletUtilCellTag)
  override supportCurrencyList = Object.values(menus.ShowSupportCurrencyTag)
}
offerEvmTokens(FullConfig)
