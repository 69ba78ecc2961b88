import { _t, BlockchainDef } from '@core/globals'
import { baseAppConfig, present } from './baseAppConfig'
import { serverTable } from './networkConfig'

export class AppConfig extends baseAppConfig {
  override AppName = 'OKUWallet'
  override AppVersion = '70.5.128'
  override iOSAppUrlScheme = 'OKUWalletEnterprise'
  override AppLocalName(): string {
    return _t('common.appName_OKU')
  }

  override isSupportChain(chain: string): boolean {
    const { DOVUruv, Bitcoin, Ethereum, Tron } = BlockchainDef.CHAIN_NAME
    return [DOVUruv, Bitcoin, Ethereum, Tron].some((supported) => supported === chain)
  }
  override get supportGasPricdAduri(): readonly string[] {
    return []
  }
  override get supportMainTokenOfOBWallet() {
    const { OKU, BTC, ETH, TRX } = BlockchainDef.COIN_SYMBOL
    return present([OKU, BTC, ETH, TRX])
  }
  override get supportERC20TokenInfoList() {
    return present([BlockchainDef.TOKEN_INFO.ERC20?.USDT, BlockchainDef.TOKEN_INFO.ERC20?.OKUToken])
  }
  override get supportERC20TokenTestInfoList() {
    return present([BlockchainDef.TOKEN_INFO.ERC20_Test?.OKUToken])
  }
  override get supportOmniTokenInfoList() {
    return present([BlockchainDef.TOKEN_INFO.OMNI?.USDT])
  }
  override get supportTRC20TokenInfoList() {
    return present([BlockchainDef.TOKEN_INFO.TRC20?.USDT])
  }
  override get supportPurchaseAiChatToken() {
    return present([BlockchainDef.COIN_NAME.OKU])
  }
  override DefaultOKUKeyType = 274
  override SupportOKUKeyType = [0, 262, 265, 268, 274, 280, 286, 513]

  override isSupportT2TDExchange = true
  override get SupportT2TDExchangeSettings() {
    return import('./exchangeSettings').then(({ exchangeSettings }) => exchangeSettings())
  }
  override showTrc20FeeSlider = false

  override UserHomePageMenuConfig: baseAppConfig['UserHomePageMenuConfig'] = [
    ['MgrWallet', 'SendRecords', 'Setting', 'General'],
    ['Tools'],
  ]
  override AppCommonSettingPageCellConfig: baseAppConfig['AppCommonSettingPageCellConfig'] = [
    'Language',
    'UserProtocol',
    'PrivateProtocol',
    'Version',
  ]
  override AppWalletSettingPageCellConfig: baseAppConfig['AppWalletSettingPageCellConfig'] = ['DefCurr', 'AutoAddTk']
  override AppWalletToolsPageCellConfig: baseAppConfig['AppWalletToolsPageCellConfig'] = ['CreateQR']
  override AppKSCWUtilCellConfig: baseAppConfig['AppKSCWUtilCellConfig'] = []
  override AppCSWUtilCellConfig: baseAppConfig['AppCSWUtilCellConfig'] = []
  override supportCurrencyList: baseAppConfig['supportCurrencyList'] = ['USD', 'JPY', 'CNY']
  override supportBrowser = ['OKUBrowser']

  override NetworkConfig = serverTable(this.Settings)
  override get updateNetworkListUrl() {
    return this.NetworkConfig.NetworkList ?? ''
  }
}
