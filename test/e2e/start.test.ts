import { expect, test } from 'vitest'
import { openApp } from '../app'

test('a phone without storage gets the reason and may try again', async () => {
  const app = await openApp({
    prepare: (context) =>
      context.addInitScript(() => {
        indexedDB.open = () => {
          throw new Error('Storage is switched off')
        }
      }),
  })
  await app.page.getByRole('alert').waitFor()
  expect(await app.page.getByRole('alert').textContent()).toContain('Storage is switched off')
  await app.page.getByRole('button', { name: 'Try again' }).waitFor()
})

test('the chosen language is there after a restart', async () => {
  const app = await openApp()
  await app.page.getByText('More', { exact: true }).click()
  await app.page.getByText('Language').click()
  await app.page.getByText('日本語').click()
  await app.page.getByRole('heading', { name: '言語' }).waitFor()

  await app.restart()
  await app.page.getByText('その他', { exact: true }).waitFor()
  expect(await app.page.locator('html').getAttribute('lang')).toBe('ja')
})
