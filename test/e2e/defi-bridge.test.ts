import { erc20Abi, type Hex, recoverAddress } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { defiServers } from '../../dev/defi.ts'
import { furtherWires } from '../../dev/evmServer/furtherWires.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import type { Server } from '../../dev/servers.ts'
import { related_coins, SHOP, VAULT } from '../../dev/sites/receivers.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { utxoServer } from '../../dev/utxoServer/index.ts'
import { openApp } from '../app'
import { answer, recoverWallet } from '../wallet'
import { openSite, playShell } from './sites'

const wire = furtherWires['/api/ych/v1']

test('a DeFi site gets addresses, a wallet, signatures and payments; no other page gets anything', async () => {
  const [bitcoin, tron] = [utxoServer({ faucet: true }), tronServer({ faucet: true })]
  const yChain = evmServer({ wire, faucet: true })
  onTestFinished(async () => void (await Promise.all([bitcoin.close(), tron.close(), yChain.close()])))
  const defi = defiServers()
  const vault: Server = (path, ...rest) => (path === '/injected.js' ? undefined : defi.servers['/vault'](path, ...rest))
  let losesAnswer = false
  let isCutOff = false // else the wallet finds the payment
  const btc: Server = async (path, ...rest) => {
    const real = await bitcoin.servers['/api/btc/v2']!(path, ...rest)
    isCutOff ||= losesAnswer && path === '/sendRawTransactione'
    return isCutOff ? new Response(null, { status: 502 }) : real
  }
  const chains = { ...bitcoin.servers, '/api/btc/v2': btc, '/api/trx/v2': tron.handle, '/api/ych/v1': yChain.handle }
  const app = await openApp({
    full: true,
    servers: { ...chains, ...defi.servers, '/vault': vault },
    prepare: playShell,
    hasOwnBrowser: true,
  })
  await recoverWallet(app)
  const coinsOfWallet = () =>
    app.page.evaluate(() => {
      const { HoldingChainCoinBTC, HoldingChainCoinTRX, HoldingChainCoinYCoin } = core.RedEvave.CurrentWallet!
      return {
        BTC: HoldingChainCoinBTC!.Address,
        TRX: HoldingChainCoinTRX!.Address,
        YCoin: HoldingChainCoinYCoin!.ShowAddress!,
      }
    })
  const own = await coinsOfWallet()
  await app.page.evaluate(async () => {
    const Mnemonic = { str: `${'abandon '.repeat(11)}about`, language: 'en' }
    const wallet = { Name: 'Second', Mnemonic, Password: 'other', PasswordType: 'Passphrase', isImported: true }
    core.RedEvave.CurrentWallet = await core.RedEvave.WalletMgr.createHDWallet(wallet)
  })
  const second = await coinsOfWallet()

  let site = await openSite(app.page, 'DeFi', 'Gold vault')
  const result = async (label: string) => JSON.parse(await site.heard(`${label}: `))
  expect(defi.heard).toContainEqual(expect.objectContaining({ method: 'get_financials', wallet_address: second.YCoin }))
  await site.press('Addresses')
  expect(await result('Addresses')).toEqual({ wallet: 'Second', deviceUID: expect.any(String), ...second })
  await site.press('Another wallet')
  await site.panel.getByRole('button', { name: 'My OKUWallet' }).click()
  expect(await result('Another wallet')).toMatchObject({ wallet: 'My OKUWallet', ...own })
  expect(await coinsOfWallet()).toEqual(own)

  // Another task's answer leaves the panel alone
  await site.press('Sign hashes')
  await site.panel.getByText('Open a vault').waitFor()
  await site.frame.getByRole('button', { name: 'Addresses' }).dispatchEvent('click')
  await result('Addresses')
  await site.sign()
  const signatures: Record<'hash' | 'signature', Hex>[] = await result('Sign hashes')
  const signer = own.YCoin.replace('ych', '')
  expect((await Promise.all(signatures.map(recoverAddress))).map((one) => one.toLowerCase())).toEqual([signer, signer])

  const node = await yChain.client()
  const onYChain = (index: number) => () =>
    node
      .readContract({
        abi: erc20Abi,
        address: wire.stableTokens![index]!.address,
        functionName: 'balanceOf',
        args: [SHOP],
      })
      .catch(() => 0n) // the local chain places such a token once somebody asks for it
  const inBitcoin = (layer: 'btc' | 'omni') => async () => {
    const fields = { btcAddress: VAULT.BTC, usdtAddress: VAULT.BTC, propertyid: '31' }
    return BigInt(Object(await bitcoin.servers[`/api/${layer}/v2`]!('/balance', fields, { token: 'any' })).data)
  }
  const mine = () => Promise.all([bitcoin.mine(), tron.mine(), yChain.mine()])
  const onTron = async () => (await tron.chain()).tokenBalance(VAULT.TRX, related_coins.TronChain.USDT.cAddress)
  const payments = [
    ['Pay YGOLD', 'confirmYGoldTx', '1.5', onYChain(0), 15n * 10n ** 17n],
    ['Pay YUSD', 'confirmYUSDTx', '19.99', onYChain(1), 1999n],
    ['Pay USDT on TRON', 'confirmUSDTTrc20Tx', '12.5', onTron, 12_500_000n],
    ['Pay BTC', 'confirmBtcTx', '0.01', inBitcoin('btc'), 1_000_000n],
    ['Pay USDT on Omni', 'confirmUSDTOmniTx', '25', inBitcoin('omni'), 2_500_000_000n],
  ] as const
  for (const [label, confirm, shown, balance, amount] of payments) {
    const before = await balance()
    await site.press(label)
    expect(await site.panel.locator('.site-amount .amount').textContent()).toBe(shown)
    if (label === 'Pay USDT on TRON') expect(await site.panel.textContent()).toContain('2.9631 TRX')
    await site.sign()
    const announced = await result(`Asked to ${confirm}`)
    expect(Object.keys(announced)).toEqual(['hash', 'from', 'to', 'value'])
    expect(await result(label)).toEqual(announced)
    await mine()
    expect((await balance()) - before, label).toBe(amount)
  }

  // What the site refuses stays on the phone
  await site.frame.getByLabel('Refuse them').check()
  await site.press('Pay YUSD')
  await site.sign(undefined, 'already sent')
  expect(await site.heard('Pay YUSD failed: ')).toBe('Sold out')
  await mine()
  expect(await onYChain(1)()).toBe(1999n)

  // A lost answer, a kill, and the site asks again: Bitcoin has no nonce that would stop the second payment
  const payAgain = async () => {
    await site.frame.getByLabel('Confirm payments').uncheck()
    await site.press('Pay BTC')
  }
  const before = await inBitcoin('btc')()
  losesAnswer = true
  await payAgain()
  await site.sign(undefined, 'already sent')
  await answer(app, 'The payment may be on its way', 'Close')
  expect(await site.heard('Pay BTC failed: ')).toContain('may be on its way')
  losesAnswer = isCutOff = false
  await app.restart('killed')
  await mine()
  site = await openSite(app.page, 'DeFi', 'Gold vault')
  await payAgain()
  await site.turnBack('to this address')
  expect(await site.heard('Pay BTC failed: ')).toBe('User cancel')
  await mine()
  expect((await inBitcoin('btc')()) - before).toBe(1_000_000n)

  // The same site under another host. The wallet has heard it by the time that the test does
  const Url = site.inPage().url()
  const elsewhere = Url.replace('//defi.', '//other.')
  await site.inPage().goto(elsewhere)
  await app.page.evaluate(() => addEventListener('message', () => (document.body.dataset.asked = 'yes')))
  await site.press('Another wallet')
  await app.page.locator('body[data-asked]').waitFor()
  await app.page.evaluate(() => new Promise(requestAnimationFrame))
  expect(await site.panel.count()).toBe(0)

  // A list that is given a product opens it by itself
  await app.page.locator('.web-bar').getByRole('button', { name: 'Close' }).click()
  await app.page.locator('iframe').waitFor({ state: 'detached' })
  const autoOpenDefi = { DEFI: 1, Icon: null, Name: '', Description: '', Url, SupportToken: ['ETH'] }
  await app.page.evaluate((params) => core.UIMgr.push('PowerPage', params), { autoOpenDefi })
  await site.press('Addresses')
  expect(await result('Addresses')).toMatchObject(own)
})

test('messages stay read, and a cold wallet that gives up YCoin is unregistered', async () => {
  const defi = defiServers()
  const app = await openApp({ full: true, servers: defi.servers })
  const openMessages = async () => {
    await app.page.getByRole('tab', { name: 'More' }).click()
    await app.page.getByRole('button', { name: 'DeFi', exact: true }).click()
    await app.page.getByRole('button', { name: 'Unread messages' }).click()
  }
  const back = () => app.page.getByRole('button', { name: 'Back', exact: true }).click()
  const unread = () => app.page.getByRole('button').filter({ has: app.page.getByRole('img', { name: 'Unread' }) })
  await openMessages()
  await app.page.getByRole('button', { name: 'Auction started' }).click()
  await app.page.getByRole('article').getByText('It ends in six hours.').waitFor()
  await app.page.evaluate(() => core.StoreMgr.flushed())

  await app.restart()
  await openMessages()
  for (const left of [3, 2, 1]) {
    await expect.poll(() => unread().count()).toBe(left)
    await unread().first().click()
    await app.page.getByRole('article').waitFor()
    await back()
    await app.page.getByRole('article').waitFor({ state: 'detached' })
  }
  await back()
  await app.page.getByRole('button', { name: 'Message', exact: true }).waitFor()

  const Address = `0xych${'ab'.repeat(20)}`
  await app.page.evaluate(
    async (coin) => {
      const wallet = await core.RedEvave.WalletMgr.importColdStorageWallet({ walletID: '0cold', tokenList: [coin] })
      core.UIMgr.push('ManageCSWalletCoinPage', { wallet })
    },
    { Name: 'YChain YCoin', Address },
  )
  await app.page.getByRole('switch', { checked: true }).click()
  await answer(app, 'Remove', 'Remove')
  await expect
    .poll(() => defi.heard.at(-1))
    .toMatchObject({ method: 'register_wallet', type: 1, wallet_address: Address })
})
