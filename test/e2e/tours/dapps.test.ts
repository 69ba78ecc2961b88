import { onTestFinished } from 'vitest'
import { defiServers } from '../../../dev/defi.ts'
import { furtherWires } from '../../../dev/evmServer/furtherWires.ts'
import { evmServer } from '../../../dev/evmServer/index.ts'
import { relayTo } from '../../../dev/services.ts'
import { tronServer } from '../../../dev/tronServer/index.ts'
import { utxoServer } from '../../../dev/utxoServer/index.ts'
import { tour } from '../../tour'
import { siteIn } from '../sites'

/** Without a shell, as in a plain browser: the sample sites bring their scripts themselves. */
function phone() {
  const faucet = true
  const [ethereum, yChain] = [evmServer({ faucet }), evmServer({ faucet, wire: furtherWires['/api/ych/v1'] })]
  const [bitcoin, tron] = [utxoServer({ faucet }), tronServer({ faucet })]
  onTestFinished(async () => void (await Promise.all([ethereum, yChain, bitcoin, tron].map(({ close }) => close()))))
  const chains = { '/api/eth/v2': ethereum.handle, '/api/ych/v1': yChain.handle, '/api/trx/v2': tron.handle }
  return { servers: { ...chains, ...bitcoin.servers, ...defiServers().servers, '/node': relayTo(ethereum.nodeUrl) } }
}

tour('DApps and DeFi', phone, async function* ({ page, top, bar, open, shows, back, makeWallet }) {
  const { frame, panel, press } = siteIn(page)
  async function* panelOf(label: string, hasFeeView = false) {
    await press(label)
    await panel.waitFor()
    yield label
    if (hasFeeView) {
      await panel.locator('.opens').click()
      yield `${label}, fee`
    }
    await panel.locator('.sheet-head button').click()
    await page.locator('.popup').waitFor({ state: 'detached' })
  }
  const rows = top.locator('.card .row')
  await makeWallet()
  await page.locator('.asset-list .row', { hasText: 'Ethereum' }).getByText('10.00').first().waitFor()

  await open('DiscoveryListPage')
  yield 'DApps'
  await rows.getByText('Sample DApp').click()
  await frame.getByRole('button').first().waitFor()
  yield 'DApp'
  yield* panelOf('Pay with ethers', true)
  await back()
  await back()

  await page.evaluate(async () => {
    const Mnemonic = { str: `${'abandon '.repeat(11)}about`, language: 'en' }
    const info = { Name: 'Without gold', Mnemonic, Password: 'other', PasswordType: 'Passphrase', isImported: true }
    const wallet = await core.RedEvave.WalletMgr.createHDWallet(info)
    wallet.removeCoinFromWallet(wallet.HoldingChainCoin.find(({ Symbol }) => Symbol === 'YGOLD')!)
    // No source sends banners
    const banner = { WheelAd: { Images: core.Images.avatar.slice(0, 2) }, syncRemoteWheelAdData() {} }
    Object.assign(core.AdManager, { DeFiWheelAdMgr: banner })
    core.AppConfig.showDeFiPageSectionSwiper = true
  })
  await open('PowerPage')
  await rows.first().waitFor()
  yield 'power products'
  await back()
  await open('tabDeFiHome')
  await top.locator('.defi-banner').waitFor()
  await top.locator('.defi-bell .unread').waitFor()
  yield 'DeFi products'
  await bar.last().click()
  await top.locator('.defi-message').first().click()
  await shows('DefiPushMessageDetailPage')
  yield 'message'
  await back()
  yield 'messages'
  await back()

  await rows.first().click()
  await frame.getByRole('button').first().waitFor()
  yield 'DeFi site'
  yield* panelOf('Another wallet')
  yield* panelOf('Sign hashes')
  yield* panelOf('Pay BTC', true)
  yield* panelOf('Pay USDT on TRON')
  yield* panelOf('Pay YGOLD')
  await back()
  await back()

  await page.evaluate(() => (core.AppConfig.Settings.defi.productsUrl = ''))
  await open('tabDeFiHome')
  await top.locator('.empty').waitFor()
  yield 'no products'
})
