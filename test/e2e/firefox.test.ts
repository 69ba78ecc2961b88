import { expect, test } from 'vitest'
import { findOnPath } from '../../dev/browser.mjs'
import { openApp } from '../app'
import { buildApart, goNewcomersWay } from './newcomer'

test('in Firefox a newcomer pays and adds an NFT with servers on other origins, and finds all after a new start', async ({
  skip,
}) => {
  skip(!findOnPath('firefox-esr', 'firefox'), 'Firefox is not installed')
  await buildApart('dist-firefox')
  const faults: string[] = []
  const app = await openApp({
    inFirefox: true,
    folder: 'dist-firefox',
    prepare: async (context) => context.on('weberror', (fault) => faults.push(fault.error().message)),
  })
  const find = (role: 'button' | 'tab' | 'textbox', name: string | RegExp) =>
    app.page.getByRole(role, { name, exact: true, disabled: false })
  await goNewcomersWay({
    press: (name) => find('button', name).or(find('tab', name)).last().click(),
    type: (name, text) => find('textbox', name).last().fill(text),
    read: (selector) => app.page.locator(selector).allInnerTexts(),
    restart: app.restart,
  })

  // Firefox saves no password from a text field, which only a style hides
  await find('button', 'More').click()
  await find('button', 'Wallet details').click()
  await find('button', 'Backup words').click()
  const field = app.page.getByRole('dialog').getByRole('textbox', { name: 'Password' })
  const shownAs = await field.evaluate((input) => getComputedStyle(input).getPropertyValue('-webkit-text-security'))
  expect(shownAs).toBe('disc')
  expect(faults).toEqual([])
})
