import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { PermissionMgr, type PermissionState } from '@coldwallet/PermissionMgr'
import { NavBarPage } from '../../ui/BasePage'
import { neededForDevices, PermissionRows } from './PermissionRows'

interface State {
  phone: PermissionState
}

const items = [...neededForDevices, 'NotificationsPermission'] as const

/** What the phone must allow for devices and codes, each with a button that asks for it. */
export class CommonPermission extends NavBarPage<object, State> {
  private readonly phone = new PermissionMgr((phone) => this._onPermissionStateChange(phone))
  private isPermissionAllDone = false
  override state: State = { phone: this.phone.CurrentPermissionState }

  override componentDidMount(): void {
    super.componentDidMount()
    this.phone.addListener()
  }
  override componentWillUnmount(): void {
    this.phone.removeListener()
    super.componentWillUnmount()
  }

  private _onPermissionStateChange(phone: PermissionState) {
    if (!this.didMount) return
    this.setState({ phone })
    if (this.isPermissionAllDone || !neededForDevices.every((item) => phone[item])) return
    this.isPermissionAllDone = true
    this.toastMessage(_t('CSWalletOTA.permission_checkDone'), 1500)
  }

  override renderNavigationTitle(): ReactNode {
    return _t('CSWalletOTA.permission_title')
  }

  override renderPage(): ReactNode {
    const { phone } = this
    const onAnswer = () => this.setState({ phone: phone.CurrentPermissionState })
    return (
      <>
        <div className="section">
          <h2>{_t('CSWalletOTA.permission_needed')}</h2>
        </div>
        <PermissionRows items={items} phone={phone} state={this.state.phone} onAnswer={onAnswer} />
      </>
    )
  }
}
