import { _t, Alert, Android, AppSetting, iOS } from '@core/globals'
import { type PermissionMgr, RESULTS } from '@coldwallet/PermissionMgr'
import type { TextKey } from '../../texts'

/** `inSettings`: the user has left to change it there, and the next page that is read asks anew. */
export type Readiness = 'ready' | 'refused' | 'inSettings'

export function turnBleOff(): 'refused' {
  AppSetting.setAppSetting({ UseBleForQRCodeScan: false })
  return 'refused'
}

/** Resolves with whether the user has agreed. */
const ask = (title: TextKey, message: TextKey, yes: TextKey, no?: TextKey) =>
  new Promise<boolean>((answer) =>
    Alert(_t(title), _t(message), [
      ...(no ? [{ text: _t(no), style: 'cancel', onPress: () => answer(false) } as const] : []),
      { text: _t(yes), onPress: () => answer(true) },
    ]),
  )

async function permission(phone: PermissionMgr, of: 'Ble' | 'Location'): Promise<Readiness> {
  const isBle = of === 'Ble'
  const isGranted = () => (isBle ? phone.isAppBluetoothPermission : phone.isAppLocationPermission)
  await (isBle ? phone.checkBluetoothPermission() : phone.checkLocationPermission())
  if (isGranted()) return 'ready'
  const [title, name] = [`scanQRCodePage.permission_${of}` as const, isBle ? 'BleToConnect' : 'Location'] as const
  if (!(await ask(title, `${title}Msg`, `scanQRCodePage.granted${name}`, `scanQRCodePage.denied${name}`)))
    return turnBleOff()
  const answer = await (isBle ? phone.requestBluetoothPermission() : phone.requestLocationPermission())
  if (isGranted()) return 'ready'
  if (answer !== RESULTS.BLOCKED) return 'refused'
  phone.toAppSetting()
  return 'inSettings'
}

async function phoneSwitch(phone: PermissionMgr, of: 'Ble' | 'Location'): Promise<Readiness> {
  if (await (of === 'Ble' ? phone.checkPhoneBluetoothEnable() : phone.checkPhoneLocationEnable())) return 'ready'
  const title = `scanQRCodePage.toOpenApp${of}` as const
  await ask(title, `${title}Msg`, title)
  // Where the system fails to answer, the user has refused nothing: the setting stays
  let readiness: Readiness = iOS ? 'inSettings' : 'refused'
  const onAnswer = (isOn: boolean) => void (readiness = isOn ? 'ready' : turnBleOff())
  await (of === 'Ble' ? phone.toOpenAppBluetooth(onAnswer) : phone.toOpenPhoneLocation(onAnswer))
  return readiness
}

/** Asks the user for what a Bluetooth link still lacks. On Android a search for devices needs the location, too. */
export async function prepareForBle(phone: PermissionMgr, isWanted: () => boolean): Promise<Readiness> {
  for (const of of Android ? (['Ble', 'Location'] as const) : (['Ble'] as const))
    for (const step of [permission, phoneSwitch]) {
      if (!isWanted()) return 'refused'
      const readiness = await step(phone, of).catch((error: unknown) => {
        console.log('Bluetooth is not ready:', error)
        return 'refused' as const
      })
      if (readiness !== 'ready') return readiness
    }
  return 'ready'
}
