import { expect, test } from 'vitest'
import type { BrowserContext } from 'playwright-core'
import { openApp } from '../app'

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
