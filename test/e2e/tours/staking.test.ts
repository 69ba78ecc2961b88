import { onTestFinished } from 'vitest'
import { evmServer } from '../../../dev/evmServer/index.ts'
import type { Server } from '../../../dev/servers.ts'
import { tour } from '../../tour'
import { PASSWORD } from '../../wallet'

const evm = evmServer({ faucet: true })

let minesAtOnce = false
const handle: Server = async (path, ...request) => {
  const reply = await evm.handle(path, ...request)
  if (minesAtOnce && path === '/sendRawTransactione') await evm.mine()
  return reply
}

function phone() {
  onTestFinished(() => evm.close())
  return { servers: { '/api/eth/v2': handle } }
}

tour('ApeCoin staking', phone, async function* (guide) {
  const { page, top } = guide
  const buttons = top.locator('.stake-home .foot button:enabled')
  const result = page.locator('.stake-result')
  async function sign(transactions = 1) {
    await page.locator('.adm-dialog input').fill(PASSWORD)
    await page.locator('.adm-dialog-button').last().click()
    const cost = page.locator('.adm-dialog', { hasText: 'ETH' })
    for (let n = 1; n < transactions; n++) {
      await cost.locator('.adm-dialog-button').last().click()
      await cost.waitFor({ state: 'detached' })
    }
  }
  async function openTab() {
    await top.locator('.asset-list .row b', { hasText: /^APE$/ }).first().click()
    await top.locator('.pager').getByRole('tab').nth(1).click()
    await buttons.first().waitFor()
  }

  await guide.makeWallet()
  await openTab()
  yield 'not registered'
  await buttons.click()
  await page.locator('.adm-dialog input').waitFor()
  yield 'password'
  await sign()
  await result.waitFor()
  yield 'sent'
  await result.waitFor({ state: 'detached' })
  yield 'waiting'
  await evm.mine()
  await guide.back()
  await openTab()

  await buttons.click()
  await guide.shows('StakeApeTokenPage')
  yield 'stake'
  await top.locator('input').fill('99999')
  yield 'stake, too much'
  await top.locator('input').fill('250.5')
  minesAtOnce = true // staking waits for its approval
  await guide.foot.click()
  await sign(2)
  await guide.shows('TokenHomePage_erc20APE')
  await evm.mine()
  await (await evm.client()).increaseTime({ seconds: 86_400 })
  await evm.mine()
  await guide.back()
  await openTab()
  await buttons.nth(2).scrollIntoViewIfNeeded()
  yield 'staked'

  await buttons.nth(1).click()
  await guide.shows('WithdrawApeTokenPage')
  yield 'withdraw'
  await guide.back()
  await buttons.nth(2).click()
  await guide.shows('ClaimApeTokenPage')
  yield 'claim'

  await page.evaluate(async () => {
    core.UIMgr.jump('tabAssessmentHome')
    const tokenList = [{ Name: 'Ethereum ETH' }, { ...core.BlockchainDef.TOKEN_INFO.ERC20!.APE }].map((coin) => ({
      ...coin,
      Address: '0x9858effd232b4033e47d90003d41ec34ecaeda94',
    }))
    core.RedEvave.CurrentWallet = await core.RedEvave.WalletMgr.createOBWallet({ name: 'Watched', tokenList })
  })
  await top.getByRole('heading', { name: 'Watched' }).waitFor()
  await openTab()
  await buttons.click()
  await page.locator('.adm-dialog:not(:has(input)) .adm-dialog-button').waitFor()
  yield 'observed'
})
