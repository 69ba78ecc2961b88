import { expect, test } from 'vitest'
import type { BrowserContext } from 'playwright-core'
import { evmServer } from '../../dev/evmServer/index.ts'
import { openApp } from '../app'
import { createWallet, PASSWORD } from '../wallet'

/** A phone whose owner touches the sensor at once, or turns away. */
async function addSensor(context: BrowserContext, hasPrf: boolean) {
  const session = await context.newCDPSession(context.pages()[0]!)
  await session.send('WebAuthn.enable')
  const { authenticatorId } = await session.send('WebAuthn.addVirtualAuthenticator', {
    options: {
      protocol: 'ctap2',
      ctap2Version: 'ctap2_1',
      transport: 'internal',
      hasResidentKey: true,
      hasUserVerification: true,
      hasPrf,
      isUserVerified: true,
    },
  })
  return (isUserVerified: boolean) => session.send('WebAuthn.setUserVerified', { authenticatorId, isUserVerified })
}

test('a wallet password comes back after a biometric check alone', async () => {
  let verify: Awaited<ReturnType<typeof addSensor>>
  const { page } = await openApp({
    full: true,
    prepare: async (context) => void (verify = await addSensor(context, true)),
  })
  await page.getByRole('tab', { name: 'More' }).waitFor()
  const password = 'correct horse 电池'
  const read = () =>
    page.evaluate(() =>
      core.RNBiometricsManager.decryptWithBiometrics('0wallet').then(
        (entry) => entry.password,
        (failure: unknown) => `${failure}`,
      ),
    )
  expect(
    await page.evaluate((text) => core.RNBiometricsManager.openBiometricsAuthenticate('0wallet', text), password),
  ).toBe(true)
  expect(await read()).toBe(password)

  await verify!(false)
  expect(await read()).toContain('NotAllowedError')

  await page.evaluate(() => core.RNBiometricsManager.closeBiometricsAuthenticate('0wallet'))
  expect(await read()).toBe('false')
})

test('a phone whose passkeys give no secret cannot pay by biometrics', async () => {
  const { page } = await openApp({ full: true, prepare: async (context) => void (await addSensor(context, false)) })
  await page.getByRole('tab', { name: 'More' }).waitFor()
  const failure = await page.evaluate(() =>
    core.RNBiometricsManager.openBiometricsAuthenticate('0wallet', 'secret').catch((reason: unknown) => reason),
  )
  expect(failure).toBe('authenticate is error')
})

test('a payment is signed after a biometric check alone, and by the password when the check fails', async () => {
  const evm = evmServer({ faucet: true })
  let verify: Awaited<ReturnType<typeof addSensor>>
  const app = await openApp({
    full: true,
    servers: { '/api/eth/v2': evm.handle },
    prepare: async (context) => void (verify = await addSensor(context, true)),
  })
  const { page } = app
  await createWallet(app)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const givePassword = async () => {
    await page.getByRole('dialog', { name: 'Wallet password' }).getByRole('textbox').fill(PASSWORD)
    await press('OK')
  }
  await press('More')
  await press('Wallet details')
  const biometrics = page.getByRole('switch', { name: 'Biometrics' })
  await biometrics.click()
  await givePassword()
  await page.locator('.toast.busy').waitFor({ state: 'detached' })
  expect(await biometrics.isChecked()).toBe(true)
  await press('Back')

  await page.getByRole('button', { name: 'ETH Ethereum' }).first().click()
  await press('Send')
  await page.getByRole('textbox', { name: 'Amount' }).fill('1')
  await page.getByRole('textbox', { name: 'To', exact: true }).fill('0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f')
  await press('Next')
  const send = page.getByRole('button', { name: 'Send now' })
  await send.waitFor()

  await press('Back')
  await send.waitFor({ state: 'detached' })
  await verify!(false)
  await press('Next')
  await givePassword()
  await send.waitFor()
  await evm.close()
})
