import { expect } from 'vitest'
import { chatServer } from '../../../dev/chat.ts'
import { tour } from '../../tour'

const phone = () => ({ servers: chatServer().servers })

tour('chat', phone, async function* ({ page }) {
  await page.getByRole('tab').nth(-2).click()
  await page.getByText('TestChat3').waitFor()
  yield 'AiChat'

  // The browser's own device secret opens the token again
  const token = await page.evaluate(async () => {
    const root = await core.RedEvave.loadAiChat()
    await root.UserAccountMgr.registerNewAccount({ LogonID: 'alice_1', PIN: '271828' })
    return (await root.logIn({ LoginID: 'alice_1', PIN: '271828' })).ServerCertification
  })
  await page.reload()
  await page.getByRole('tab').nth(-2).click()
  await page.getByText('TestChat3').waitFor()
  expect(await page.evaluate(() => core.RedEvave.AiChat?.ServerCertification)).toBe(token)
  yield 'AiChat, logged in'
})
