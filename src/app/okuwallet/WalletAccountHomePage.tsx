import { _t, AppConfig } from '@core/globals'
import { HIDDEN, totalOkuText, totalValueText } from '../base/pages/home/amounts'
import { Worth } from '../base/pages/home/Worth'
import { WalletAccountHomePage as Base } from '../base/pages/home/WalletAccountHomePage'

/** This build counts its own coin first. */
export class WalletAccountHomePage extends Base {
  protected override get hasZeroFilter() {
    return false
  }

  protected override total() {
    const coins = this.Account?.HoldingChainCoin ?? []
    const worth = this.state.showBalance ? totalValueText(coins) : HIDDEN
    return {
      caption: _t('assetHomePage.totalOkuAsset'),
      amount: totalOkuText(coins),
      below: AppConfig.isShowCoinPriceInfo && <Worth amount={worth} of={_t('assetHomePage.allCoins')} />,
    }
  }
}
