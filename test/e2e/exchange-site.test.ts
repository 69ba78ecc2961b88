import { erc20Abi, type Address } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { cardServer } from '../../dev/cardServer.ts'
import { dcSite, TILL, USDT } from '../../dev/dcSite.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { openApp } from '../app'
import { coldDevice } from '../peers/coldDevice'
import { fakeCamera } from '../peers/fakeCamera'
import { cardReader, issuedCard } from '../peers/keyCard'
import { answer, PASSWORD, recoverWallet } from '../wallet'
import { bindCard, giveCardPassword } from './cards'
import { bindDevice, choosePicture, readShownCodes, scanFromHome } from './codes'
import { button } from './locators'

async function openSite() {
  const evm = evmServer({ faucet: true }) // money that came later would not show while the first balance is remembered
  onTestFinished(evm.close)
  const site = dcSite(evm)
  const [camera, cards, reader] = [fakeCamera(), cardServer(), cardReader()]
  const { page } = await openApp({
    full: true,
    servers: { '/api/eth/v2': evm.handle, '/dc': site.handle, '/card': cards.handle },
    prepare: reader.prepare,
    browser: camera.browser,
  })
  const client = await evm.client()

  async function scan(title: string) {
    camera.see(null)
    await scanFromHome(page)
    await choosePicture(page, '/dc/', title)
  }
  /** The three codes, one after the other. `sign` answers whatever the wallet's kind asks after a button. */
  async function run(sign: () => Promise<void>) {
    const address = (await page.evaluate(() => core.RedEvave.CurrentWallet!.HoldingChainCoinETH!.Address)) as Address
    await client.setNonce({ address, nonce: 7 })
    await evm.mine()

    await scan('Bind a wallet')
    await page.getByRole('checkbox').click()
    await button(page, 'Bind wallets').click()
    for (const [code, action] of [
      ['Pay an order', 'Sign and pay'],
      ['Sign messages', 'Sign'],
    ] as const) {
      await scan(code)
      await button(page, action).click()
      await sign()
      await page.getByText('The site has your signatures').waitFor()
      await button(page, 'OK').click()
    }

    expect(site.heard).toEqual([
      expect.stringContaining(`"ETH":"${address}"`),
      'Payment 0 with nonce 8',
      'Payment 1 with nonce 7',
      'Message 0 is signed',
      'Message 1 is signed',
    ])
    await evm.mine()
    const tokens = await client.readContract({ address: USDT, abi: erc20Abi, functionName: 'balanceOf', args: [TILL] })
    expect([await client.getBalance({ address: TILL }), tokens]).toEqual([25n * 10n ** 16n, 12_500_000n])
  }
  return { page, camera, cards, reader, run }
}

test('a wallet with a password is bound to a site, pays its order and signs its messages', async () => {
  const { page, run } = await openSite()
  await recoverWallet({ page })
  await run(async () => {
    await page.getByRole('dialog').getByRole('textbox').fill(PASSWORD)
    await button(page, 'OK').click()
  })
})

test('a cold wallet does the same, with its device signing one entry after the other', async () => {
  const { page, camera, run } = await openSite()
  const device = coldDevice(2)
  await bindDevice(page, camera, device)
  await run(async () => {
    for (const step of ['1/2', '2/2']) {
      await page.getByRole('heading', { name: step }).waitFor()
      camera.see(...device.answer(await readShownCodes(page)))
      await button(page, 'Scan the answer').click()
    }
  })
})

test('a card wallet does the same, with one read of its card for each order', async () => {
  const { page, cards, reader, run } = await openSite()
  await bindCard(page, reader, issuedCard(cards))
  await run(async () => {
    await answer({ page }, 'It signs these')
    await giveCardPassword(page)
  })
})
