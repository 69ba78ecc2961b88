import { expect, onTestFinished } from 'vitest'
import { evmServer } from '../../../dev/evmServer/index.ts'
import { gallery } from '../../../dev/gallery.ts'
import { tronServer } from '../../../dev/tronServer/index.ts'
import { ABSENT } from '../../partners'
import { tour } from '../../tour'
import { PASSWORD } from '../../wallet'

const PARTNERS = ['TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH', 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t']

function phone() {
  const tron = tronServer({ faucet: true, blockTime: 1000 })
  onTestFinished(() => tron.close())
  return { servers: { '/api/trx/v2': tron.handle } }
}

// On TRON, where the chain also lists a partner's accounts
tour('multisig', phone, async function* ({ page, top, bar, foot, sheet, open, shows, back, makeWallet }) {
  const dialogButton = page.locator('.adm-dialog-button')
  await makeWallet()
  await page.evaluate(() => core.AppSetting.setAppSetting({ AutoAddUnbindToken: false }))
  await open('CreateMultisigDAduriTokenPage', {}, 'TRX')
  yield 'create'
  await top.locator('.row.setting').click()
  await sheet.locator('.wheel').last().waitFor()
  yield 'create, picker'
  await sheet.getByRole('button').last().click()
  await sheet.waitFor({ state: 'detached' })
  await top.locator('textarea:visible').first().fill(PARTNERS[0]!)
  await top.locator('textarea:visible').last().fill(PARTNERS[0]!)
  yield 'create, wrong'
  await top.locator('textarea:visible').last().fill(PARTNERS[1]!)
  await foot.click()
  await shows('ConfirmMultisigDAduriTokenPage')
  await top.locator('input').fill('Club')
  yield 'confirm'
  await foot.click()
  await page.locator('.adm-dialog input').fill(PASSWORD)
  yield 'confirm, password'
  await dialogButton.last().click()
  await top.locator('.outcome').waitFor()
  yield 'confirm, done'
  await top.locator('.asset-list .row:enabled').first().waitFor()
  yield 'home'

  const account = await page.evaluateHandle(() => core.RedEvave.WalletMgr.MultisigAccounts[0]!)
  await top.locator('.asset-list .row').last().click()
  await top.locator('.tx').first().waitFor()
  await top.locator('button.send').click()
  await shows('PaymentTronChainMultisigTokenPage')
  await top.locator('.sum input').fill('1000')
  await top.locator('textarea').first().fill(PARTNERS[0]!)
  yield 'pay'
  await foot.click()
  await shows('CollectDAduriMultisigTxSignPage')
  yield 'pay, order'
  await foot.first().click()
  await dialogButton.last().waitFor()
  yield 'pay, delete'
  await dialogButton.last().click()
  await top.locator('.tx').first().waitFor()
  expect(await account.evaluate((held) => held.TransactionOrders.length)).toBe(0)
  await back()

  await account.evaluate((held) => core.UIMgr.push('MultisigAccountInfoPage', { account: held }))
  await shows('MultisigAccountInfoPage')
  yield 'account'
  await foot.last().click()
  await shows('ShareMultisigDAduriTokenInfoPage')
  yield 'share'
  await back()
  await back()

  await account.evaluate((held) => core.RedEvave.WalletMgr.deleteWalletAccount(held))
  await open('CreateMultisigDAduriTokenPage', {}, 'TRX')
  await bar.last().click()
  await top.getByRole('switch').waitFor()
  yield 'found'
  await top.getByRole('switch').click()
  await shows('BindDAduriMultisigAccountPage')
  await top.locator('.partner').first().waitFor()
  yield 'bind'
  await foot.click()
  await shows('ManageCreatedMultisigDAduriAccountPage')
  await top.getByRole('switch').waitFor({ state: 'detached' })
  yield 'found, added'
  await bar.first().click()
  await top.locator('.asset-list .row:enabled').first().waitFor()
})

function ethereumPhone() {
  const evm = evmServer({ faucet: true, blockTime: 1000 })
  onTestFinished(() => evm.close())
  return { servers: { '/api/eth/v2': evm.handle, '/gallery': gallery } }
}

tour('multisig orders', ethereumPhone, async function* ({ page, top, bar, foot, shows, back, makeWallet }) {
  const dialogButton = page.locator('.adm-dialog-button')
  const sheet = page.locator('.sheet-body:visible')
  async function givePassword() {
    await page.locator('.adm-dialog input').fill(PASSWORD)
    await dialogButton.last().click()
  }
  await makeWallet()
  await page.evaluate(
    async ([partner, password]) => {
      const coin = core.RedEvave.CurrentWallet!.HoldingChainCoinETH!
      const Partners = [coin.Address!, partner!].map((Address, i) => ({ Address, Tag: `Partner ${i + 1}` }))
      const creator = core.RedEvave.Blockchain.multisigModuleOfChain('Ethereum')!.accountCreator(coin)!
      await creator.createAccount({ Name: 'Club', Threshold: 1, Partners }, password!, () => {})
    },
    [ABSENT, PASSWORD],
  )
  const account = await page.evaluateHandle(() => core.RedEvave.WalletMgr.MultisigAccounts[0]!)
  await expect.poll(() => account.evaluate((held) => held.updateConfirmedState()), { timeout: 30_000 }).toBe(true)

  await account.evaluate(async (held) => {
    await held.ShowToken!.getBalance()
    const popBackToPageKey = core.UIMgr.currentScene
    core.UIMgr.push('PaymentDAduriMultisigTokenPage', { token: held.ShowToken!, popBackToPageKey })
  })
  await shows('PaymentDAduriMultisigTokenPage')
  await top.locator('.sum input').fill('1.25')
  await top.locator('textarea').first().fill(ABSENT)
  await top.locator('input[maxlength="20"]').fill('Rent')
  yield 'form'
  await foot.click()
  await shows('CollectDAduriMultisigTxSignPage')
  await page.waitForTimeout(300) // the order's check has begun
  await foot.last().click({ trial: true })
  yield 'collecting'
  await top.locator('.signatures').scrollIntoViewIfNeeded()
  yield 'collecting, below'

  for (const amount of ['1.25', '0.01']) {
    await account.evaluate((held, AmountDefaultUnit) => {
      const { BelongToChain, TransactionHashToSign, NeedSigner, Transaction: sent } = held.TransactionOrders[0]!
      const Transaction = {
        FromAddress: held.Address,
        ToAddress: sent!.ToAddress,
        TokenSymbol: 'ETH',
        AmountDefaultUnit,
      }
      const requestInfo = { BelongToChain, TransactionHashToSign: TransactionHashToSign!, NeedSigner, Transaction }
      core.UIMgr.push('SignDAduriMultisigTxHashPage', { requestInfo })
    }, amount)
    await top.locator(amount === '1.25' ? '.verdict.is-good' : '.verdict.is-bad').waitFor()
    yield `co-signer, ${amount}`
    if (amount === '1.25') {
      await foot.last().click()
      await givePassword()
      await top.locator('.qr-pager').waitFor()
      yield 'co-signer, signed'
    }
    await back()
  }

  await foot.last().click()
  await givePassword()
  await top.locator('.qr-pager').waitFor({ state: 'detached' })
  yield 'enough'
  await foot.last().click()
  await givePassword()
  await foot.nth(1).waitFor({ state: 'detached' })
  await foot.click({ trial: true })
  yield 'sent'
  await bar.first().click()
  await top.locator('.asset-list').waitFor()

  await account.evaluate(async (held) => {
    const nfts = await held.NftUtil.getNftTokenList('Ethereum')
    core.UIMgr.push('NonFungibleTokenInfoPage', { token: nfts.find((nft) => nft.isNorvikDAduriRC1155Token)! })
  })
  await shows('NonFungibleTokenInfoPage')
  await foot.click()
  await shows('SendDAduriMultisigRC1155Page')
  await top.locator('.sum input').fill('2')
  await top.locator('textarea').first().fill(ABSENT)
  yield 'NFT, form'
  await foot.click()
  await shows('CollectDAduriMultisigTxSignPage')
  await page.waitForTimeout(300)
  await foot.last().click({ trial: true })
  yield 'NFT, collecting'
  await bar.first().click()
  await shows('NonFungibleTokenInfoPage')
  await foot.click()
  await sheet.locator('.row').waitFor()
  yield 'NFT, orders'
  await sheet.locator('.foot button').click()
  await shows('SendDAduriMultisigRC1155Page')
  await back()
  await back()
})
