import { Button } from 'antd-mobile'
import { CircleCheck, CircleX } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { PermissionMgr, RESULTS, type PermissionState } from '@coldwallet/PermissionMgr'
import { NavBarPage } from '../../ui/BasePage'

type Item = Exclude<keyof PermissionState, 'AlbumPermission'>
interface State {
  phone: PermissionState
}

const needed: Item[] = [
  'CameraPermission',
  'BluetoothPermission',
  'LocationPermission',
  'BluetoothEnable',
  'LocationEnable',
]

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
    if (this.isPermissionAllDone || !needed.every((item) => phone[item])) return
    this.isPermissionAllDone = true
    this.toastMessage(_t('CSWalletOTA.permission_checkDone'), 1500)
  }

  /** Who refused for good can change it in the settings alone. */
  private async request(question: Promise<unknown>) {
    const answer = await question.catch(() => RESULTS.DENIED)
    if (!this.didMount) return
    this.setState({ phone: this.phone.CurrentPermissionState })
    if (answer === RESULTS.BLOCKED) this.phone.toAppSetting()
  }

  override renderNavigationTitle(): ReactNode {
    return '系统权限测试'
  }

  override renderPage(): ReactNode {
    const { phone } = this
    const allow = _t('CSWalletOTA.permission_ToEnable')
    const turnOn = _t('CSWalletOTA.permission_ToOpen')
    const rows: [Item, title: string, note: string, action: string, onPress: () => void][] = [
      [
        'CameraPermission',
        _t('CSWalletOTA.permission_Camera'),
        _t('CSWalletOTA.permission_CameraMsg'),
        allow,
        () => this.request(phone.requestCameraPermission()),
      ],
      [
        'BluetoothPermission',
        _t('CSWalletOTA.permission_Bluetooth'),
        _t('CSWalletOTA.permission_BluetoothMsg'),
        allow,
        () => this.request(phone.requestBluetoothPermission()),
      ],
      [
        'LocationPermission',
        _t('CSWalletOTA.permission_CoarseLocation'),
        _t('CSWalletOTA.permission_CoarseLocationMsg'),
        allow,
        () => this.request(phone.requestLocationPermission()),
      ],
      ['BluetoothEnable', _t('CSWalletOTA.permission_PhoneBluetooth'), '', turnOn, () => phone.toOpenAppBluetooth()],
      ['LocationEnable', _t('CSWalletOTA.permission_PhoneLocation'), '', turnOn, () => phone.toOpenPhoneLocation()],
      [
        'NotificationsPermission',
        '使用通知',
        '请允许App使用通知',
        allow,
        () => this.request(phone.requestNotificationsPermission()),
      ],
    ]
    return (
      <>
        <div className="section">
          <h2>App所需权限</h2>
        </div>
        <div className="card">{rows.map((row) => this._renderPermissionCell(...row))}</div>
      </>
    )
  }

  private _renderPermissionCell(item: Item, title: string, note: string, action: string, onPress: () => void) {
    const isDone = this.state.phone[item]
    return (
      <div key={item} className="row setting">
        <span className="tile">{isDone ? <CircleCheck /> : <CircleX />}</span>
        <span className="grow">
          {title}
          {note && <small>{note}</small>}
        </span>
        {!isDone && (
          <Button fill="none" color="primary" onClick={onPress}>
            {action}
          </Button>
        )}
      </div>
    )
  }
}
