import { evmServer } from '../../../dev/evmServer/index.ts'
import { tour } from '../../tour'
import { observe } from '../../wallet'

const phone = () => ({ servers: { '/api/eth/v2': evmServer().handle } })

tour('managing wallets, coins and tokens', phone, async function* (guide) {
  const { page, top, bar, sheet, open, back, each, closeSheet, makeWallet } = guide
  yield* each(['ManageWalletAccountPage'], ['ManageTransactionListPage'], ['SearchTokenHomePage'])

  await observe(guide, 'Till', '123456')
  await open('ManageOBWalletCoinPage')
  await top.getByRole('switch', { name: /^ZUL-OKU,/ }).click()
  await page.locator('.address-prompt').waitFor()
  yield 'address prompt'
  await page.locator('.adm-dialog-button').first().click()
  await back()

  await makeWallet()
  await open('SearchERC20CoinPage')
  yield 'search'
  await top.getByRole('textbox').fill('nothing like it')
  await top.locator('.empty').waitFor()
  yield 'nothing found'
  await top.getByRole('textbox').fill('coffee')
  await top.locator('.row button').waitFor()
  yield 'found'
  await top.locator('.row button').click()
  await back()
  await open('ManageHDWalletCoinPage')
  yield 'coins'
  await top.locator('.adm-swipe-action button').focus()
  yield 'a token of the user'
  await bar.last().click()
  await sheet.waitFor()
  yield 'standards'
  await closeSheet()
  await back()

  await open('ManageWalletAccountPage')
  yield 'wallets'
  await top.locator('.wallet').first().click()
  await top.locator('.pin-pad').waitFor()
  yield 'PIN'
  await back()

  await page.evaluate(() => {
    core.AppSetting.setAppSetting({ TxListSortType: 1 })
    for (const [i, { HoldingChainCoinETH: coin }] of core.RedEvave.WalletMgr.WalletAccounts.entries()) {
      coin!._BalanceCache = '9'.repeat(22)
      const payment = coin!.createNewTransaction(
        '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f',
        '1250500000000000000000',
      )!
      coin!.unshiftIntoTransactions(Object.assign(payment, { Hash: `0x0${i}` }))
    }
  })
  await open('ManageTransactionListPage')
  await top.locator('.sent').first().waitFor()
  yield 'sent payments'
  await bar.last().click()
  await sheet.waitFor()
  yield 'their menu'
  await sheet.locator('button').last().click()
  await top.getByRole('checkbox').first().check()
  yield 'removing them'
})
