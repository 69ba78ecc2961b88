import type { BrowserContext, Locator, Page } from 'playwright-core'
import { onTestFinished, vi } from 'vitest'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import { evmServer } from '../dev/evmServer/index.ts'
import { gallery } from '../dev/gallery.ts'
import type { Servers } from '../dev/servers.ts'
import { openApp } from './app'
import { topPage } from './e2e/locators'
import { fakeCamera } from './peers/fakeCamera'
import { readCode } from './peers/readCode'
import { answer, PASSWORD, recoverWallet, WORDS } from './wallet'

export const OTHER_WORDS = 'letter advice cage absurd amount doctor acoustic avoid letter advice cage above'
/** A partner whose key is on neither phone. */
export const ABSENT = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'

export type Phone = Awaited<ReturnType<typeof openPhone>>

interface Extras {
  prepare?(context: BrowserContext): Promise<unknown>
  permissions?: string[]
}

/** With the full build, a camera, and the wallet of these words. */
export async function openPhone(servers: Servers, words: string, { prepare, permissions = ['camera'] }: Extras = {}) {
  const camera = fakeCamera()
  const browser = { ...camera.browser, permissions, reducedMotion: 'reduce' } as const
  const app = await openApp({ full: true, servers, prepare, browser })
  await recoverWallet(app, words)
  const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true })
  return {
    app,
    camera,
    button,
    address: await app.page.evaluate(() => core.RedEvave.CurrentWallet!.HoldingChainCoinETH!.Address!),
    /** Text of the page on top. */
    sees: (text: string | RegExp) => topPage(app.page).getByText(text).first().waitFor(),
    async givePassword() {
      await app.page.locator('.adm-dialog input').fill(PASSWORD)
      await button('OK').click()
    },
    /** From the wallet tab. */
    async scan(codes: string[]) {
      camera.see(...codes)
      await app.page.getByRole('tab', { name: 'Wallet' }).waitFor()
      await button('More').click()
      await button('Scan').click()
    },
  }
}

/** Two phones, each with a wallet of its own, on one Ethereum node that mines when it is asked to. */
export async function openPhones() {
  const evm = evmServer({ faucet: true })
  onTestFinished(() => evm.close())
  const servers = { '/api/eth/v2': evm.handle, '/gallery': gallery }
  const [alice, bob] = await Promise.all([openPhone(servers, WORDS), openPhone(servers, OTHER_WORDS)])
  return { evm, alice, bob }
}

const read = async (code: Locator) =>
  (await readCode(await code.screenshot())) ?? Promise.reject(new Error('The code could not be read'))

/** All pages of the message that shows, read from the screen. A toast may lie over a code for a moment. */
export async function codesOn(page: Page): Promise<string[]> {
  const pager = page.locator('[id^=page-]:not([inert]) .qr-pager')
  await pager.waitFor()
  const codes: string[] = []
  for (const code of await pager.locator('.qr').all()) codes.push(await vi.waitFor(() => read(code), 10_000))
  return codes
}

/** Creates a 2-of-3 account from the ETH home, and waits on the account's home until the chain has it. */
export async function createAccount(
  evm: ReturnType<typeof evmServer>,
  phone: Phone,
  partner: string,
): Promise<`0x${string}`> {
  const { app, button, sees } = phone
  const { page } = app
  await page.getByRole('button', { name: 'ETH Ethereum' }).first().click()
  await button('More').click()
  await button('New multisig account').click()
  const row = (n: number) => page.getByRole('region', { name: `Address-${n}` })
  await row(2).getByLabel('Partner’s address').fill(phone.address)
  await sees('This address is listed twice')
  await row(2).getByLabel('Partner’s address').fill(partner)
  await row(2).getByLabel('Label').fill('Bob')
  phone.camera.see(ABSENT)
  await row(3).getByRole('button', { name: 'Scan' }).click()
  await button('Next').click()
  await page.getByLabel('Name of the account').fill('Club')
  await button('Create the account').click()
  await answer(phone.app, 'fee: up to about 0.0', 'OK', PASSWORD)
  await sees('Not confirmed on the chain yet')
  await evm.mine()
  await page.locator('.asset-list .row:enabled').first().getByText('10').first().waitFor()
  return page.evaluate(() => core.RedEvave.WalletMgr.MultisigAccounts[0]!.Address as `0x${string}`)
}

/** Makes a 2-of-2 account on the Ethereum test chain without its screens. The current wallet stays what it is. */
export async function createBoard(evm: ReturnType<typeof evmServer>, page: Page, partner: string) {
  const account = await page.evaluateHandle(
    async ([other, password]) => {
      const { CurrentWallet, Blockchain, WalletMgr } = core.RedEvave
      const coin = CurrentWallet!.mainTokenOfChain('Ethereum Test Chain') as NorvikDAduriMainToken
      const Partners = [coin.Address!, other!].map((Address, i) => ({ Address, Tag: ['Alice', 'Bob'][i]! }))
      const creator = Blockchain.multisigModuleOfChain(coin.BelongToChain)!.accountCreator(coin)!
      await creator.createAccount({ Name: 'Board', Threshold: 2, Partners }, password!, () => {})
      core.RedEvave.CurrentWallet = CurrentWallet
      return WalletMgr.MultisigAccounts[0]!
    },
    [partner, PASSWORD],
  )
  await evm.mine()
  await account.evaluate((held) => held.updateConfirmedState())
  return account
}
