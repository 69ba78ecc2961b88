import { expect, test } from 'vitest'
import { okuServer } from '../../dev/utxoServer/oku.ts'
import { openApp } from '../app'
import { PASSWORD, recoverWallet } from '../wallet'
import { topPage } from './locators'

const MESSAGE = 'This address is mine.\nGrüße, 世界'

test('a signed text verifies, with the own key and with a given one, until one letter changes', async () => {
  const app = await openApp({
    servers: { '/api/oku/v1': okuServer().handle },
    browser: { permissions: ['clipboard-read', 'clipboard-write'] },
  })
  const { page } = app
  const top = topPage(page)
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const field = (name: string) => top.getByRole('textbox', { name, exact: true })
  const shown = (name: string) => top.getByRole('region', { name, exact: true }).locator('p')
  async function enterPassword(password = PASSWORD) {
    await page.getByRole('dialog').getByRole('textbox').fill(password)
    await page.getByRole('dialog', { name: 'Wallet password' }).getByRole('button', { name: 'OK' }).click()
  }
  async function readAlert(title: string) {
    const dialog = page.getByRole('dialog', { name: title })
    const text = await dialog.innerText()
    await dialog.getByRole('button').click()
    await dialog.waitFor({ state: 'detached' })
    return text
  }
  async function openFromMenu(row: string) {
    await button('More').click()
    await button(row).click()
    await top.getByRole('heading', { name: row }).waitFor()
  }
  const verify = () => top.locator('.foot button').click()

  await recoverWallet(app)
  await page.getByRole('button', { name: 'ZUL-OKU' }).first().click()
  await openFromMenu('Sign a message')
  expect(await button('Sign').isEnabled()).toBe(false)
  await field('Message').fill(MESSAGE)
  await button('Sign').click()
  await enterPassword('wrong')
  await readAlert('Not signed')
  await enterPassword()
  const [address, key] = [await shown('Signer’s address').innerText(), await shown('Signer’s public key').innerText()]
  await field('Message').fill('The result stays')
  await button('Copy: Signature').click()
  await button('Back').click()

  await openFromMenu('Verify a signature')
  // A browser may ask first whether the app may look: what is typed meanwhile stays
  const clipboard = await page.evaluateHandle(() => {
    const { promise, resolve } = Promise.withResolvers<string>()
    navigator.clipboard.readText = () => promise
    return { resolve }
  })
  await button('Paste: Message').click()
  await field('Message').fill(MESSAGE)
  await clipboard.evaluate(({ resolve }) => {
    resolve('Something else')
    Reflect.deleteProperty(navigator.clipboard, 'readText')
  })
  await button('Paste: Signature').click()
  await verify()
  await enterPassword()
  expect(await readAlert('The signature is valid')).toContain(address)
  expect(await shown('Signer’s address').innerText()).toBe(address)

  await field('Message').fill(MESSAGE.replace('mine', 'mime'))
  expect(await shown('Signer’s address').count()).toBe(0)
  await verify()
  await enterPassword()
  expect(await readAlert('Not verified')).toContain('switch on “Signed by another key”')

  await top.getByRole('switch').click()
  await field('Signer’s public key').fill(key)
  await verify()
  expect(await readAlert('Not verified')).toContain('another message or key')
  await field('Message').fill(MESSAGE)
  await verify()
  expect(await readAlert('The signature is valid')).toContain(address)
})
