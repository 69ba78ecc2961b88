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
