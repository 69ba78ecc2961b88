import { Button } from 'antd-mobile'
import { Bitcoin } from 'lucide-react'
import { _t, AppSetting } from '@core/globals'
import { NavBarPage } from '../../ui/BasePage'
import { Slider } from '../../ui/choices'
import { SwitcherListCell } from '../../ui/controls'
import './settings.css'

const LEAST = 50
const MOST = 1000
const withinLimits = (size: number) => Math.min(MOST, Math.max(LEAST, size))

/** How many characters one code of a long message carries. */
export class SettingQRSizePage extends NavBarPage<object, { QRSize: number }> {
  override state = { QRSize: withinLimits(AppSetting.setting.QRCodeSizePerPage) }

  override componentDidMount() {
    super.componentDidMount()
    if (this.state.QRSize !== AppSetting.setting.QRCodeSizePerPage) this.store()
  }
  private store() {
    AppSetting.setAppSetting({ QRCodeSizePerPage: this.state.QRSize })
  }

  override renderNavigationTitle() {
    return _t('settingPage.QRCodeSize')
  }
  override renderPage() {
    const { QRSize } = this.state
    return (
      <>
        <div className="card">
          <div className="pair">
            <span>{_t('settingPage.sizeTitle')}</span>
            <b>{QRSize}Byte</b>
          </div>
          <Slider
            label={_t('settingPage.sizeTitle')}
            text={`${QRSize}Byte`}
            min={LEAST}
            max={MOST}
            value={QRSize}
            onChange={(size) => this.onSizeSliderValueChange(size)}
          />
          <div className="pair">
            <small>{LEAST}</small>
            <small>{MOST}</small>
          </div>
        </div>
        <p className="card info">{_t('settingPage.sizeMsg')}</p>
      </>
    )
  }
  override renderFoot() {
    return (
      <Button block color="primary" onClick={() => this.onConfirmButtonClicked()}>
        {_t('common.saveButton')}
      </Button>
    )
  }

  onSizeSliderValueChange(size: number) {
    this.setState({ QRSize: withinLimits(size) })
  }
  onConfirmButtonClicked() {
    const { QRSize } = this.state
    this.store()
    this.runDelay(() => this.popPage({ QRSize, forceUpdateNumber: Date.now() }), 300)
  }
}

export class SettingSmallFilterPage extends NavBarPage {
  override renderNavigationTitle() {
    return _t('settingPage.filterSmallAmount')
  }
  override renderPage() {
    return (
      <>
        <p className="card info">{_t('settingPage.filterDustUtxoMsg')}</p>
        <div className="card">
          <SwitcherListCell
            icon={Bitcoin}
            title={`BTC ${_t('settingPage.filterSmallAmount')}`}
            isToggleOn={AppSetting.setting.FilterDustUtxoBTC}
            onSwitch={(on) => this.onFilterBTCDustSwitchChange(on)}
            inMenu
          />
        </div>
      </>
    )
  }
  onFilterBTCDustSwitchChange(FilterDustUtxoBTC: boolean) {
    AppSetting.setAppSetting({ FilterDustUtxoBTC })
    this.refreshPage()
  }
}
