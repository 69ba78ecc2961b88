import { onTestFinished } from 'vitest'
import { tronServer } from '../../../dev/tronServer/index.ts'
import { utxoServer } from '../../../dev/utxoServer/index.ts'
import { coldDevice } from '../../peers/coldDevice'
import { type Guide, tour } from '../../tour'
import { PASSWORD } from '../../wallet'
import { askAtEveryPull, pullDown } from '../pullDown'

const [device, other] = [coldDevice(3), coldDevice(3, { words: `${'all '.repeat(11)}all` })]

function phone() {
  const bitcoin = utxoServer({ faucet: true })
  const tron = tronServer({ faucet: true, blockTime: 1000 })
  onTestFinished(() => bitcoin.close())
  onTestFinished(() => tron.close())
  return { servers: { ...bitcoin.servers, '/api/trx/v2': tron.handle } }
}

async function givePassword({ page }: Guide) {
  await page.locator('.adm-dialog input').fill(PASSWORD)
  await page.locator('.adm-dialog-button').last().click()
}
async function goHome({ page, top }: Guide) {
  await page.evaluate(() => core.UIMgr.jump('tabAssessmentHome'))
  await top.locator('.asset-list').waitFor()
}
async function openCoin(guide: Guide, name: string) {
  await goHome(guide)
  await guide.top.locator('.asset-list .row', { hasText: name }).first().click()
  // The local server pays when it is asked for a balance, which may be after the history
  while (!(await guide.top.locator('.tx').first().isVisible())) await pullDown(guide.page)
}
/** The last row of a coin's menu makes the shared address. */
async function create(guide: Guide, name: string) {
  await openCoin(guide, name)
  await guide.bar.last().click()
  await guide.sheet.getByRole('button').last().click()
}

/** From the coin's home: its information, its code, and both sides of a payment. */
async function* sharedScreens(guide: Guide, chain: 'Bitcoin' | 'Tron', to: string) {
  const { page, top, bar, foot, open, shows, back } = guide
  const share = top.locator('.cell-buttons button').first()
  await bar.last().click()
  await share.waitFor()
  yield `${chain}, information`
  await share.scrollIntoViewIfNeeded()
  yield `${chain}, information, end`
  await share.click()
  await shows('ShareMultiSigInfoPage')
  yield `${chain}, share`
  await back()
  await back()

  await top.locator('.actions .send').click()
  await top.locator('input').first().fill('0.25')
  await top.locator('textarea').first().fill(to)
  yield `${chain}, payment`
  await foot.click()
  await top.locator('.signer').waitFor()
  await top.locator('.toast').waitFor({ state: 'hidden' })
  yield `${chain}, request`
  await top.locator('.info').scrollIntoViewIfNeeded()
  yield `${chain}, request, end`
  await bar.first().click()
  await top.getByRole('tab').last().click()
  yield `${chain}, waiting`

  const signData = await page.evaluate((name) => {
    const coin = core.RedEvave.CurrentWallet!.HoldingChainCoin.findLast((held) => held.isMultiKeyGasToken)!
    const payment = coin.UnTransactions[0]!
    const [fee, hashes] = [Reflect.get(payment, 'TxFee'), Reflect.get(payment, 'hashUnSignPairs')]
    const { FromAddress: from, ToAddress, Amount: amount } = payment
    return { chain: name, from, to: ToAddress, amount, fee, hashSignPairs: hashes, hashUnSignPairs: hashes }
  }, chain)
  await open('QRSignMultiSigTransactionPage', { signData: { ...signData, amount: '7' } })
  await top.getByRole('alert').waitFor()
  yield `${chain}, partner, false request`
  await back()
  await open('QRSignMultiSigTransactionPage', { signData })
  await top.locator('.verdict.is-good').waitFor()
  yield `${chain}, partner`
  await foot.last().click()
  await givePassword(guide)
  await shows('ShareMultiSigInfoPage')
  yield `${chain}, signature`
}

tour('shared addresses', phone, async function* (guide) {
  const { top, foot, open, shows } = guide
  await guide.makeWallet()
  await askAtEveryPull(guide.page)

  await create(guide, 'Bitcoin')
  await givePassword(guide)
  await shows('CreateMultiSigBTCPage')
  yield 'Bitcoin, create'
  const keys = top.locator('textarea:visible')
  await keys.first().fill(device.publicKey)
  await keys.last().fill(device.publicKey)
  for (const [i, tag] of ['Me', 'Vault', 'Bob'].entries()) await top.locator('input').nth(i).fill(tag)
  yield 'Bitcoin, create, wrong'
  await keys.last().fill(other.publicKey)
  await foot.click()
  await shows('ConfirmMultiSigPage')
  await top.locator('input').fill('Club')
  yield 'Bitcoin, confirm'
  await foot.click()
  await openCoin(guide, 'MultiSig Bitcoin')
  yield* sharedScreens(guide, 'Bitcoin', device.addresses.BTC)

  await create(guide, 'TRX')
  await shows('CreateMultiKeyTRXPage')
  await keys.fill(device.addresses.TRX)
  yield 'Tron, create'
  await foot.click()
  await givePassword(guide)
  await shows('ConfirmMultiKeyTRXPage')
  yield 'Tron, confirm'
  await foot.click()
  await openCoin(guide, 'MultiKey Tron')
  await top.locator('.hero', { hasText: '1000' }).waitFor()
  yield 'Tron, not activated'
  await top.locator('.actions .send').click()
  await shows('ActivityMultiKeyTRXPage')
  yield 'Tron, activate'
  await foot.click()
  await givePassword(guide)
  await top.locator('.asset-list').waitFor()
  await openCoin(guide, 'MultiKey Tron')
  yield* sharedScreens(guide, 'Tron', device.addresses.TRX)

  await goHome(guide)
  const holders = [device, other].map(({ addresses }) => ({ Address: addresses.TRX, Weight: 1 }))
  const address = 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH'
  await open('AddMultiSigTokenPage', {
    tokenInfo: { chain: 'Tron', address, threshold: 2, keys: holders, activeId: 2 },
  })
  yield 'add, as no partner'
})
