import { Button } from 'antd-mobile'
import { CircleCheck, CircleX } from 'lucide-react'
import { _t } from '@core/globals'
import { type PermissionMgr, type PermissionState, RESULTS } from '@coldwallet/PermissionMgr'

export type PermissionItem = Exclude<keyof PermissionState, 'AlbumPermission'>

export const neededForDevices: readonly PermissionItem[] = [
  'CameraPermission',
  'BluetoothPermission',
  'LocationPermission',
  'BluetoothEnable',
  'LocationEnable',
]

interface Props {
  items: readonly PermissionItem[]
  phone: PermissionMgr
  state: PermissionState
  /** The user has answered a question for a permission. Of a switch the manager tells by itself. */
  onAnswer(): void
}

/** What the phone must allow, each with a button that asks for it. */
export function PermissionRows({ items, phone, state, onAnswer }: Props) {
  /** Who refused for good can change it in the settings alone. */
  const allow = (title: string, note: string, request: () => Promise<unknown>) => ({
    title,
    note,
    action: _t('CSWalletOTA.permission_ToEnable'),
    async run() {
      const answer = await request().catch(() => RESULTS.DENIED)
      onAnswer()
      if (answer === RESULTS.BLOCKED) phone.toAppSetting()
    },
  })
  const allowDevice = (
    name: 'Camera' | 'Bluetooth' | 'CoarseLocation' | 'Notifications',
    request: () => Promise<unknown>,
  ) => allow(_t(`CSWalletOTA.permission_${name}`), _t(`CSWalletOTA.permission_${name}Msg`), request)
  const rows = {
    CameraPermission: allowDevice('Camera', () => phone.requestCameraPermission()),
    BluetoothPermission: allowDevice('Bluetooth', () => phone.requestBluetoothPermission()),
    LocationPermission: allowDevice('CoarseLocation', () => phone.requestLocationPermission()),
    BluetoothEnable: turnOn('Bluetooth', () => phone.toOpenAppBluetooth()),
    LocationEnable: turnOn('Location', () => phone.toOpenPhoneLocation()),
    NotificationsPermission: allowDevice('Notifications', () => phone.requestNotificationsPermission()),
  }
  return (
    <div className="card">
      {items.map((item) => {
        const { title, note, action, run } = rows[item]
        return (
          <div key={item} className="row setting">
            <span className="tile">{state[item] ? <CircleCheck /> : <CircleX />}</span>
            <span className="grow">
              {title}
              {note && <small>{note}</small>}
            </span>
            {!state[item] && (
              <Button fill="none" color="primary" onClick={() => void run()}>
                {action}
              </Button>
            )}
          </div>
        )
      })}
    </div>
  )
}

const turnOn = (name: 'Bluetooth' | 'Location', run: () => Promise<void>) => {
  return {
    title: _t(`CSWalletOTA.permission_Phone${name}`),
    note: '',
    action: _t('CSWalletOTA.permission_ToOpen'),
    run,
  }
}
