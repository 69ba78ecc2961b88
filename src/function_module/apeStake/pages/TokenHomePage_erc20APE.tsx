import { createRef, type ReactNode } from 'react'
import { TokenHomePagePro } from '@app/base/pages/token/TokenHomePagePro'
import { SOON } from '@app/base/ui/BasePage'
import type { TabPage } from '@app/base/ui/navigation/TabPager'
import { APP_EVENT } from '@core/events'
import { _t, AppConfig } from '@core/globals'
import type { StakeToken } from '../StakeReader'
import { StakeApeHomeDialog } from './StakeApeHomeDialog'

const STAKE = 'stake'
const logged = () => {} // by the dialog

/** The home of the APE token: its history, and beside it the staking tab. */
export class TokenHomePage_erc20APE extends TokenHomePagePro {
  private readonly StakeViewComponent = createRef<StakeApeHomeDialog>()

  override componentDidMount(): void {
    super.componentDidMount()
    this.addEvent(APP_EVENT.hadSendStakeTransaction, () => this.lookForResult())
  }

  /** Nothing tells when the call is mined, and old figures would make the user send it again. */
  private lookForResult(): void {
    const look = () => {
      this.Token.expectNewBalance()
      this.showHistory()
      this.StakeViewComponent.current?.readFigures().catch(logged)
    }
    this.lookSoon(look, [2500, ...SOON])
  }

  isShowStakeView(): boolean {
    return AppConfig.isSupportStakeAPE && (this.isHDWallet() || this.props.wallet.WalletType === 'OB')
  }
  protected override lists(): TabPage[] {
    const history = super.lists().slice(0, 1)
    if (!this.isShowStakeView()) return history
    return [...history, { key: STAKE, title: _t('ApeStake.stake'), content: this._renderStakeDialog() }]
  }
  _renderStakeDialog(): ReactNode {
    return (
      <StakeApeHomeDialog
        key="Swiper-StakeApeView"
        ref={this.StakeViewComponent}
        token={this.Token as StakeToken}
        needUpdateCoinBalanceInfoFun={() => this.updateCoinBalanceInfo()}
        requestRefreshTokenInfos={() => void this._refreshTokenInfos()}
      />
    )
  }

  protected override onListShown(key: string): void {
    if (key === STAKE) void this._onStakeTabClicked()
  }
  async _onStakeTabClicked(): Promise<void> {
    const dialog = this.StakeViewComponent.current
    await dialog?.refreshCurrentInfo().catch(logged)
    dialog?.scrollToOffset(0)
  }
}
