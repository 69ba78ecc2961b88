import { onTestFinished } from 'vitest'
import type { NorvikStableToken } from '@nk/blockchain/chain/evm/stableToken'
import type { NorvikStableTokenV2 } from '@nk/blockchain/chain/evm/stableTokenV2/token'
import { contract } from '../../../dev/contracts/index.ts'
import { furtherWires, standIn } from '../../../dev/evmServer/furtherWires.ts'
import { evmServer } from '../../../dev/evmServer/index.ts'
import { createBoard } from '../../partners'
import { type Guide, tour } from '../../tour'
import { PASSWORD } from '../../wallet'
import { askAtEveryPull, pullDown } from '../pullDown'

const SOMEBODY = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
let evm: ReturnType<typeof evmServer>

const phoneOn = (path: '/api/eth/v2' | '/api/ethg/v2') => () => {
  evm = evmServer({ faucet: true, ...(path === '/api/ethg/v2' && { wire: furtherWires[path] }) })
  onTestFinished(evm.close)
  return { servers: { [path]: evm.handle } }
}

async function sign({ page, foot }: Guide, pressed = foot) {
  await pressed.click()
  await page.locator('.adm-dialog input').fill(PASSWORD)
  await page.locator('.adm-dialog-button').last().click()
}

tour('stable tokens and their admins', phoneOn('/api/eth/v2'), async function* (guide) {
  const { page, top, bar, foot, shows, back } = guide
  const [proxy, , supply, sweep, consent] = [0, 1, 2, 3, 4].map((i) => top.locator('.row.setting').nth(i))
  await guide.makeWallet()
  await top.locator('.asset-list .row').getByText('eSGD', { exact: true }).click()
  await top.locator('.tx').first().waitFor()
  await bar.last().click()
  await guide.sheet.getByRole('button').first().click()
  await consent!.waitFor()
  yield 'information'

  await supply!.click()
  await shows('PrintTokenAdminHomePage')
  yield 'no actions'
  await foot.first().click()
  await shows('PrintTokenPage')
  await top.locator('input').first().fill('2500.5')
  await top.locator('textarea').first().fill(SOMEBODY)
  yield 'print'
  await top.getByRole('switch').click()
  yield 'print, with its own gas'
  await sign(guide)
  await shows('SendAdminActionPage')
  yield 'check'
  await foot.click()
  await shows('PrintTokenAdminHomePage')
  yield 'requested'
  const lost = await page.evaluateHandle(() => {
    const token = core.RedEvave.CurrentWallet!.HoldingChainCoin.find(({ Symbol }) => Symbol === 'eSGD')
    const [action] = (token as NorvikStableToken).PrintTokenAdminActions
    const transaction = action!.ApplicationTx!
    Object.defineProperty(transaction, 'state', { value: 'dropped', configurable: true }) // the page asks the chain at any time
    return (action!.lostTx = transaction)
  })
  await top.locator('.admin-action button').first().click()
  await top.locator('.card.quiet').waitFor()
  yield 'not known to the network'
  await foot.click()
  await shows('SendAdminActionPage')
  await back()
  await back()
  await lost.evaluate((transaction) => Reflect.deleteProperty(transaction, 'state'))
  await evm.mine(8)
  await pullDown(page)
  await top.locator('.admin-action:not(:has(.waiting)) .link').waitFor()
  yield 'ready to confirm'
  await top.locator('.admin-action button').first().click()
  await top.locator('.card.quiet').waitFor()
  yield 'details'
  await foot.click()
  await shows('ConfirmPrintTokenPage')
  yield 'confirm'
  await back()
  await back()
  await foot.nth(2).click()
  await shows('BurnTokenPage')
  await top.locator('input').first().fill('99999')
  yield 'burn, too much'
  await back()
  await back()

  await proxy!.click()
  await shows('ProxyAdminHomePage')
  for (const [i, route] of (['SetImplementAddressPage', 'ChangeAdminPage'] as const).entries()) {
    await foot.nth(i).click()
    await shows(route)
    yield route
    await back()
  }
  await back()

  await sweep!.click()
  await foot.click()
  await shows('SweepAccountPage')
  await top.locator('textarea[placeholder="0x"]').first().fill('0x12')
  yield 'sweep'
  await back()
  await back()
  await consent!.click()
  await shows('SweepAccountSignPage')
  yield 'consent'
  await sign(guide)
  await top.locator('.action-field').first().waitFor()
  yield 'consent, signed'
})

tour('stable tokens of version 2', phoneOn('/api/ethg/v2'), async function* (guide) {
  const { page, top, bar, foot, sheet, shows, back, closeSheet } = guide
  const [supply, owner, frozen] = [0, 1, 2].map((i) => top.locator('.row.setting').nth(i))
  async function settle() {
    await top.locator('.admin-action .waiting').waitFor()
    await sheet.waitFor({ state: 'hidden' })
    await evm.mine(8)
    await pullDown(page)
  }
  await askAtEveryPull(page)
  await guide.makeWallet()
  await top.locator('.asset-list .row').getByText('LUSD2', { exact: true }).click()
  await top.locator('.tx').first().waitFor()
  await bar.last().click()
  await sheet.getByRole('button').first().click()
  await frozen!.waitFor()
  yield 'information'

  await supply!.click()
  await shows('NKSTV2SupplyAdminHomePage')
  await foot.first().click()
  await shows('NKSTV2PrintTokenPage')
  await top.locator('input').first().fill('2500.5')
  await top.locator('textarea').first().fill(SOMEBODY)
  yield 'print'
  await sign(guide)
  await settle()
  await foot.nth(1).click()
  await shows('NKSTV2RequestChangeAdminPage')
  yield 'change'
  await top.locator('.row.setting').first().click()
  await sheet.waitFor()
  yield 'periods'
  await closeSheet()
  await bar.last().click()
  yield 'renounce'
  await sign(guide)
  await settle()
  yield 'actions'
  await foot.nth(1).click()
  await sheet.waitFor()
  yield 'a renounce waits'
  await closeSheet()
  await top.locator('.admin-action button').last().click()
  await top.locator('.card.quiet').waitFor()
  yield 'details'
  await back()
  await back()

  await frozen!.click()
  await shows('NKSTV2FrozenAdminHomePage')
  await foot.first().click()
  await shows('NKSTV2FrozenAccountPage')
  await top.locator('textarea').first().fill(SOMEBODY)
  await top.locator('.row.setting').first().click()
  await sheet.waitFor()
  yield 'states'
  await sheet.getByRole('button').first().click()
  await foot.click({ trial: true })
  yield 'freeze'
  await back()
  await back()
  yield* guide.each(
    ['NKSTV2BurnTokenPage', {}, 'LUSD2'],
    ['NKSTV2WipeAccountPage', {}, 'LUSD2'],
    ['NKSTV2OwnerSendTokenPage', {}, 'LUSD2'],
    ['NKSTV2HolderHomePage', {}, 'LUSD2'],
  )

  await owner!.click()
  await shows('NKSTV2ContractOwnerAdminHomePage')
  await foot.first().click()
  await sheet.waitFor()
  yield 'pause'
  await sign(guide, sheet.getByRole('button').first())
  await settle()
  yield 'paused'
  await back()
  await pullDown(page)
  yield 'information, paused'

  const account = await createBoard(evm, page, SOMEBODY)
  const [client, { abi }] = await Promise.all([evm.client(), contract('StableTokenV2')])
  const [bank] = await client.getAddresses()
  const args = [await account.evaluate(({ Address }) => Address)]
  await client.writeContract({
    account: bank!,
    chain: null,
    abi,
    address: standIn('LUSD2'),
    functionName: 'appoint',
    args,
  })
  await evm.mine()
  const role = await account.evaluateHandle(async (held) => {
    const token = held.HoldingChainCoin.find(({ Version }) => Version === 2) as NorvikStableTokenV2
    core.UIMgr.push('NKSTV2PrintTokenPage', { token })
    return token.SupplyAdmin.checkAdminRoleData()
  })
  await shows('NKSTV2PrintTokenPage')
  await top.locator('input').first().fill('2500.5')
  await top.locator('textarea').first().fill(SOMEBODY)
  yield 'print, by partners'
  await foot.click()
  await top.locator('.qr-pager').waitFor()
  yield 'collecting'
  for (const Amount of ['2500.5', '25']) {
    await role.evaluate(({ Actions: [action] }, told) => {
      const { BelongToChain, TransactionHashToSign, NeedSigner } = action!.ActionTxSigOrder!
      const AdminAction = { ...action!.actionInfoForMultisigQRCode(), Amount: told }
      const requestInfo = { BelongToChain, TransactionHashToSign: TransactionHashToSign!, NeedSigner, AdminAction }
      core.UIMgr.push('NKSTV2SignDAduriMultisigAdminActionPage', { requestInfo })
    }, Amount)
    await shows('NKSTV2SignDAduriMultisigAdminActionPage')
    await top.locator('.facts').waitFor()
    yield `co-signer, ${Amount}`
    await back()
  }
})
