import { expect, test } from 'vitest'
import { moneroServer } from '../../dev/moneroServer/index.ts'
import { apartDecoys } from '../apartDecoys'
import { openApp } from '../app'
import { readPages } from '../peers/coldDevice'
import { fakeCamera } from '../peers/fakeCamera'
import { furtherDevice } from '../peers/furtherDevice'
import { answer, sendUntilConfirmed } from '../wallet'
import { bindDevice, readShownCodes } from './codes'
import { topPage } from './locators'

const XMR = 10n ** 12n

test('a cold Monero account syncs with the key images of its device, gives it decoys, and pays', async () => {
  const [device, friend] = await Promise.all([furtherDevice(3), furtherDevice(3, 'friend')])
  const monero = moneroServer({ blockTime: 500 })
  const camera = fakeCamera()
  const app = await openApp({
    full: true,
    servers: { '/api/xmr/v1': apartDecoys(monero.handle) },
    browser: camera.browser,
  })
  const { page } = app
  const top = topPage(page)
  const press = (name: string) => top.getByRole('button', { name, exact: true }).click()
  const scanAnswer = (pages: string[]) => (camera.see(...pages), press('Scan the answer'))
  await bindDevice(page, camera, { bindCode: () => device.bindCode(['XMR']) })

  await page.getByRole('button', { name: 'XMR Monero' }).click()
  await press('Register the account')
  // A day that nobody has chosen could be later than the first payment
  await top.getByRole('button', { name: 'Register the account', disabled: true }).waitFor()
  await top.getByLabel('First transaction').fill('2024-05-31')
  await press('Register the account')
  await top.getByRole('status').getByText('Syncing').waitFor()
  await press('Update the cold wallet') // nobody knows the balance yet
  await answer(app, 'You can send once the sync has ended.')
  monero.pay(device.addressOf('XMR'), 5n * XMR)
  await top.locator('button.sync:has(.lucide-qr-code)').click()
  const outputs = await readShownCodes(page)
  await scanAnswer(device.show('responseUtxoKeyImage', []))
  await answer(app, 'Key images are missing')
  await scanAnswer(device.keyImages(outputs))
  await top.getByRole('button', { name: 'Last sync' }).waitFor()

  await press('Send')
  await top.getByRole('textbox', { name: 'Amount' }).fill('1.25')
  await top.getByRole('textbox', { name: 'To', exact: true }).fill(friend.addressOf('XMR'))
  await press('Next')
  const request = await readShownCodes(page)
  // Ten decoys come with the request, and a ring needs fifteen
  await scanAnswer(await device.answer(request))
  await top.getByText('Decoys needed: 5').waitFor()
  await press('Fetch decoys')
  const decoys = await readShownCodes(page)
  expect(readPages(decoys)).toMatchObject({ version: 3, data: { length: 5 } })
  device.takeDecoys(decoys)
  await press('Close')

  await scanAnswer(await device.answer(request))
  await sendUntilConfirmed(app, '1.25')
  expect(Number(monero.balance(device.addressOf('XMR'))) / 1e12).toBeCloseTo(3.75, 3)
})
