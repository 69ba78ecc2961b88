import type { BrowserContext } from 'playwright-core'
import { expect, test } from 'vitest'
import { openApp } from '../app'
import { type Fault, installBleDevice } from '../peers/bleDevice'
import { coldDevice } from '../peers/coldDevice'
import { fakeCamera } from '../peers/fakeCamera'
import { installShell } from '../peers/nativeShell'
import { answer } from '../wallet'
import { bindDevice, scanFromHome } from './codes'
import { button } from './locators'

const FAILED = 'Nothing came by Bluetooth'

/** A phone with a bound device, which shows a message of three pages. The camera sees only the first. */
async function phoneWithDevice(
  prepare: (context: BrowserContext, device: ReturnType<typeof coldDevice>) => unknown,
  args: string[] = [],
) {
  const device = coldDevice(3, { bleToken: 'only for this phone' })
  const camera = fakeCamera()
  const browser = { ...camera.browser, args: [...camera.browser.args, ...args] }
  const app = await openApp({ full: true, browser, prepare: async (context) => prepare(context, device) })
  await bindDevice(app.page, camera, device)
  const challenge = `first${'.'.repeat(1100)}and last`
  const pages = device.show('genuineVerifyRequest', challenge)
  camera.see(pages[0]!)
  return { ...app, camera, pages }
}

test('after one page the message comes by Bluetooth; failures leave the camera its way', async () => {
  const app = await phoneWithDevice(async (context, { walletID, messages }) => {
    await context.clock.install()
    await installShell(context)
    await installBleDevice(context, { walletID, token: 'only for this phone' }, (id) => messages.get(id))
  })
  const { page, camera, pages } = app
  const setFault = (fault: Fault | null) =>
    page.evaluate((next) => void Object.assign(deviceInReach, { fault: next, log: [] }), fault)
  const isAsked = () => page.waitForFunction(() => deviceInReach.log.includes('data_req'))
  const arrives = async () => {
    await page.locator('.address', { hasText: /^first.*and last$/ }).waitFor()
    expect(await page.evaluate(() => deviceInReach.open)).toBe(0)
    await button(page, 'Back').click()
  }

  await page.evaluate(() => void (phoneUser.lacks = ['bluetooth', 'bluetooth switch', 'location switch']))
  await scanFromHome(page)
  await answer(app, 'Use Bluetooth?', 'Allow')
  await answer(app, 'With Bluetooth on', 'Turn on Bluetooth')
  await answer(app, 'Android finds Bluetooth devices only', 'Turn on the location')
  await arrives()

  // Whoever closes the scanner hears no more of the transfer
  await setFault('absent')
  await scanFromHome(page)
  await page.getByText('transmitting...').waitFor()
  await button(page, 'Back').click()
  await page.waitForFunction(() => deviceInReach.open === 0)
  await page.clock.fastForward(20_000)
  expect(await page.getByText(FAILED).count()).toBe(0)

  /** The buttons of the alert that follows. The next attempt meets the next fault. */
  async function fails(next: Fault | null, press = 'Scan again'): Promise<string[]> {
    const alert = page.getByRole('dialog', { name: FAILED })
    await alert.waitFor()
    const [buttons, shown] = [await alert.getByRole('button').allTextContents(), await alert.elementHandle()]
    expect(await page.evaluate(() => deviceInReach.open)).toBe(0)
    await setFault(next)
    await alert.getByRole('button', { name: press }).click()
    await shown!.waitForElementState('hidden')
    return buttons
  }
  // Frames that arrive start the count anew
  await setFault('wrong id')
  await scanFromHome(page)
  expect(await fails('lost link')).toEqual(['Scan again'])
  expect(await fails('bad checksum')).toEqual(['Scan again'])
  expect(await fails('silence')).toEqual(['Scan again'])
  await isAsked()
  await page.clock.fastForward(20_000)
  expect(await fails(null, 'No Bluetooth')).toEqual(['Scan again', 'No Bluetooth'])
  await page.getByText('Now show page 2').waitFor()
  await button(page, 'Back').click()

  camera.see(...pages)
  await scanFromHome(page)
  await arrives()
  expect(await page.evaluate(() => [core.AppSetting.setting.UseBleForQRCodeScan, deviceInReach.log])).toEqual([
    false,
    [],
  ])
})

const uuid = (n: number) => `0000fd0${n}-0000-0001-0008-00aebfb08322`

test('a browser offers the transfer on a button, and subscribes before it writes', async () => {
  const app = await phoneWithDevice(() => {}, ['--enable-features=WebBluetooth'])
  const { page } = app
  const context = page.context()
  const [radio, tab] = [await context.browser()!.newBrowserCDPSession(), await context.newCDPSession(page)]
  const address = '09:09:09:09:09:09'
  await radio.send('BluetoothEmulation.enable', { state: 'powered-on', leSupported: true })
  const peripheral = { address, name: 'hd@0devic', manufacturerData: [], knownServiceUuids: [uuid(0)] }
  await radio.send('BluetoothEmulation.simulatePreconnectedPeripheral', peripheral)
  const { serviceId } = await radio.send('BluetoothEmulation.addService', { address, serviceUuid: uuid(0) })
  const add = (n: number, properties: object) =>
    radio.send('BluetoothEmulation.addCharacteristic', { serviceId, characteristicUuid: uuid(n), properties })
  await add(1, { write: true })
  const notify = await add(2, { notify: true })
  await radio.send('BluetoothEmulation.addDescriptor', {
    ...notify,
    descriptorUuid: '00002902-0000-1000-8000-00805f9b34fb',
  })

  const heard: string[] = []
  radio.on('BluetoothEmulation.gattOperationReceived', ({ type }) => {
    void radio.send('BluetoothEmulation.simulateGATTOperationResponse', { address, type, code: 0 })
  })
  radio.on('BluetoothEmulation.characteristicOperationReceived', ({ characteristicId, type, data }) => {
    heard.push(data ? Buffer.from(data, 'base64').subarray(7, -2).toString() : type)
    void radio.send('BluetoothEmulation.simulateCharacteristicOperationResponse', { characteristicId, type, code: 0 })
  })
  // A second answer to one prompt crashes the browser
  const answered = new Set<string>()
  await tab.send('DeviceAccess.enable')
  tab.on('DeviceAccess.deviceRequestPrompted', ({ id, devices: [found] }) => {
    if (!found || answered.has(id)) return
    answered.add(id)
    void tab.send('DeviceAccess.selectPrompt', { id, deviceId: found.id })
  })

  await scanFromHome(page)
  await page.getByText('Now show page 2').waitFor()
  await button(page, 'Receive it by Bluetooth').click()
  await expect
    .poll(() => heard)
    .toEqual(['subscribe-to-notifications', '{"function":"verify_req","version":3,"token":"only for this phone"}'])
  // The emulation can't notify, but it can hang up
  await radio.send('BluetoothEmulation.simulateGATTDisconnection', { address })
  await answer(app, FAILED, 'Scan again')
  await button(page, 'Receive it by Bluetooth').waitFor()
})
