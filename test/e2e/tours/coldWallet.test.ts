import { onTestFinished } from 'vitest'
import { devicePage } from '../../../dev/devicePage.ts'
import { evmServer } from '../../../dev/evmServer/index.ts'
import { fakeCamera } from '../../peers/fakeCamera'
import { tour } from '../../tour'
import { choosePicture } from '../codes'

function phone() {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  return { servers: { '/api/eth/v2': evm.handle, '/device': devicePage }, browser: fakeCamera().browser }
}

tour('cold wallets', phone, async function* ({ page, top, foot, open, shows, back, each }) {
  await open('bindWalletHome')
  yield 'bind, before the scan'
  await top.locator('.empty button').click()
  await shows('qrCodeScanner')
  await choosePicture(page, '/device/', 'Its wallet')
  await top.locator('.row').first().waitFor()
  yield 'bind'
  await foot.click()
  await top.locator('.asset-list').getByText('10.00').waitFor()

  // The same code once more, at a phone that holds another address under its id
  const swapAddress = (given: string) =>
    page.evaluate((Address) => {
      const { HoldingChainCoin: coins, HoldingChainCoinETH: eth } = core.RedEvave.CurrentWallet!
      const before = eth!.Address!
      for (const coin of coins) if (coin.Address === before) coin.Address = Address
      return before
    }, given)
  const own = await swapAddress(`0x${'c0'.repeat(20)}`)
  await open('bindWalletHome')
  await top.locator('.empty button').click()
  await shows('qrCodeScanner')
  await choosePicture(page, '/device/', 'Its wallet')
  await top.getByRole('alert').waitFor()
  yield 'bind, with other addresses'
  await swapAddress(own)
  await back()

  await top.locator('.asset-list .row b', { hasText: /^ETH/ }).click()
  await top.locator('.tx').first().waitFor()
  yield 'coin home'
  await back()

  for (const symbol of ['USDT (ERC20)', 'TRX']) {
    await page.evaluate((wanted) => {
      const coin = core.RedEvave.CurrentWallet!.HoldingChainCoin.find(({ Symbol }) => Symbol === wanted)!
      const Trans = Reflect.get(coin, 'createNewTransaction').call(coin, coin.Address, 0, 5, 100_000)
      core.UIMgr.push('RequestColdWalletPaymentSignedPage', { Trans })
    }, symbol)
    await top.locator('.qr-pager, .empty').waitFor()
    yield `request, ${symbol}` // TRON has no server here
    await back()
  }

  await page.evaluate(async () => {
    core.AppSetting.setting.QRCodeSizePerPage = 150
    await core.RedEvave.RecommendedGasPricesHelper.updateRecommendGasPricesOfChain('Ethereum')
  })
  for (const route of ['SyncBalance', 'SyncTokenPage', 'SyncOBWalletAccountPage'] as const) {
    await page.evaluate((name) => {
      const Wallet = core.RedEvave.CurrentWallet!
      core.UIMgr.push(name, { Wallet, Coin: Wallet.HoldingChainCoin.find(({ Contract }) => Contract)! })
    }, route)
    await shows(route)
    yield route
    await back()
  }
  yield* each(['CSWalletUtilPage'], ['SyncEthGas'], ['SyncTimestampPage'])
})
