import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { ed25519 } from '@noble/curves/ed25519.js'
import { bytesToNumberLE, numberToBytesLE } from '@noble/curves/utils.js'
import { keccak_256 } from '@noble/hashes/sha3.js'
import { HDKey } from '@scure/bip32'
import { mnemonicToEntropy, mnemonicToSeedSync } from '@scure/bip39'
import { wordlist } from '@scure/bip39/wordlists/english.js'
import { base58, base64, hex } from '@scure/base'
import { WIF } from '@scure/btc-signer'
import type { CDPSession } from 'playwright-core'
import { privateKeyToAddress } from 'viem/accounts'
import { expect, onTestFinished, test } from 'vitest'
import { cardServer } from '../../dev/cardServer.ts'
import { chatServer } from '../../dev/chat.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { moneroServer } from '../../dev/moneroServer/index.ts'
import type { Servers } from '../../dev/servers.ts'
import { openApp } from '../app'
import { CARD_PASSWORD, cardReader, emptyCard, secretsOfCard } from '../peers/keyCard'
import { reportViolations } from '../tour'
import { answer, createWallet, PASSWORD, recoverWallet, sendUntilConfirmed, signPayment, WORDS } from '../wallet'
import { bindNewCard, createCard, giveCardPassword, openTools } from './cards'
import { topPage } from './locators'

const utf8 = (text: string) => new TextEncoder().encode(text)

/** How some bytes may stand in a text: parts that are long enough to be no accident. */
function formsOf(bytes: Uint8Array): string[] {
  const inBase64 = [0, 1, 2].map((shift) =>
    base64.encode(Uint8Array.of(...Array(shift).fill(0), ...bytes)).slice(4, -4),
  )
  const forms = [
    hex.encode(bytes),
    ...inBase64,
    base58.encode(bytes),
    bytes.slice(0, 10).join(','),
    JSON.stringify({ ...bytes }).slice(1, 60),
  ]
  return [...forms, ...inBase64.map((text) => text.replaceAll('+', '-').replaceAll('/', '_'))]
}

function secretsOf(words: string, password: string) {
  const seed = mnemonicToSeedSync(words, password)
  const master = HDKey.fromMasterSeed(seed)
  const node = (path: string) => master.derive(path).privateKey!
  const [btc, eth] = [node("m/44'/0'/0'/0/0"), node("m/44'/60'/0'/0/0")]
  const keys = [master.privateKey!, btc, eth, node("m/44'/195'/0'/0/0"), node("m/44'/5196629'/0'/0'/0'")]
  const list = words.split(' ')
  const gaps = [' ', ',', '","', '%20', '+', '\n']
  // Three, since two may be neighbours in the list of all words
  const runs = list.slice(2).flatMap((_, i) => gaps.map((gap) => list.slice(i, i + 3).join(gap)))
  const texts = [password, encodeURIComponent(password), password.replaceAll(' ', '+'), master.privateExtendedKey]
  const bytes = [seed, mnemonicToEntropy(words, wordlist), ...keys, utf8(password), utf8(words)]
  return {
    address: privateKeyToAddress(`0x${hex.encode(eth)}`).toLowerCase(),
    forms: [...runs, ...texts, WIF().encode(btc), ...bytes.flatMap(formsOf)],
  }
}

const scalarOf = (bytes: Uint8Array) => numberToBytesLE(bytesToNumberLE(bytes) % ed25519.Point.Fn.ORDER, 32)

function moneroKeysOf(words: string, password: string) {
  const node = HDKey.fromMasterSeed(mnemonicToSeedSync(words, password)).derive("m/44'/128'/0'/0/0").privateKey!
  const spend = scalarOf(node)
  return { spend: [node, spend].flatMap(formsOf), view: formsOf(scalarOf(keccak_256(spend))) }
}

/** All texts and byte arrays that the page still holds, wherever. */
async function memoryOf(session: CDPSession): Promise<string> {
  const chunks: string[] = []
  const take = ({ chunk }: { chunk: string }) => chunks.push(chunk)
  await session.send('HeapProfiler.enable')
  await session.send('HeapProfiler.collectGarbage')
  session.on('HeapProfiler.addHeapSnapshotChunk', take)
  await session.send('HeapProfiler.takeHeapSnapshot', { reportProgress: false })
  session.off('HeapProfiler.addHeapSnapshotChunk', take)
  const { strings } = JSON.parse(chunks.join('')) as { strings: string[] }

  const prototype = await session.send('Runtime.evaluate', { expression: 'Uint8Array.prototype' })
  const { objects } = await session.send('Runtime.queryObjects', { prototypeObjectId: prototype.result.objectId! })
  const { result } = await session.send('Runtime.callFunctionOn', {
    objectId: objects.objectId!,
    functionDeclaration: `function () {
      const short = this.filter(({ length }) => length > 0 && length < 300)
      return short.map((bytes) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')).join(' ')
    }`,
    returnByValue: true,
  })
  return strings.join('\n') + result.value
}

/** All that the browser has written, also as 16-bit characters. */
async function disk(folder: string): Promise<string> {
  const files = await readdir(folder, { recursive: true, withFileTypes: true })
  const texts = files
    .filter((file) => file.isFile())
    .map((file) => readFile(join(file.parentPath, file.name), 'latin1'))
  return (await Promise.all(texts)).join('\n').replaceAll('\0', '')
}

/** A browser that translates pages sends each text that it may translate to a server. */
function translate() {
  const observer = new MutationObserver(() => {
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT, ({ parentElement }) =>
      parentElement?.translate ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_REJECT,
    )
    const told: string[] = []
    while (texts.nextNode()) told.push(texts.currentNode.nodeValue ?? '')
    console.log(`translated: ${told.join('\n')}`)
  })
  addEventListener('DOMContentLoaded', () => observer.observe(document.body, { childList: true, subtree: true }))
}

type Secrets = ReturnType<typeof secretsOf>

const found = ({ forms }: Pick<Secrets, 'forms'>, text: string) => forms.filter((form) => text.includes(form))

/** A phone on which everything is overheard. */
async function watchedPhone(full = false, servers: Servers = {}) {
  const evm = evmServer({ faucet: true })
  onTestFinished(evm.close)
  const reader = cardReader()
  const heard: { by: string; text: string }[] = []
  const app = await openApp({
    full,
    hasOwnBrowser: true,
    browser: { permissions: ['clipboard-read', 'clipboard-write'] },
    servers: { '/api/eth/v2': evm.handle, '/card': cardServer().handle, ...servers },
    prepare: async (context) => {
      await reader.prepare(context)
      await context.addInitScript(reportViolations)
      await context.addInitScript(translate)
      context.on('console', (message) => heard.push({ by: 'log', text: message.text() }))
      context.on('request', (request) => {
        const text = [request.url(), request.postData(), JSON.stringify(request.headers())].join('\n')
        heard.push({ by: new URL(request.url()).pathname, text })
      })
    },
  })
  const inMemory = async (secrets: Pick<Secrets, 'forms'>) =>
    found(secrets, await memoryOf(await app.page.context().newCDPSession(app.page)))

  const heardBy = (isListener: (by: string) => boolean) =>
    heard.flatMap(({ by, text }) => (isListener(by) ? text : [])).join('\n')

  /** Closes the app. `confided`: by the path of a service, what that one is told and the running app may remember. */
  async function expectNoTrace(secrets: Secrets, confided: Record<string, string[]> = {}) {
    const { page } = app
    await expect.poll(() => inMemory(secrets)).toEqual([])
    const exported = full && (await page.evaluate(() => core.RedEvave.WalletMgr.exportWalletAccountsInfos()))
    const places = {
      'requests and logs': heardBy(() => true),
      ...(exported && { export: exported }),
      storage: JSON.stringify(await page.context().storageState({ indexedDB: true })),
      history: await page.evaluate(() =>
        JSON.stringify([history.state, location.href, document.title, { ...sessionStorage }]),
      ),
      disk: (await page.context().close(), await disk(app.profile)),
    }
    for (const [place, text] of Object.entries(places)) {
      expect(found(secrets, text), place).toEqual([])
      if (place !== 'history') expect(text.toLowerCase(), place).toContain(secrets.address)
    }
    for (const [service, forms] of Object.entries(confided)) {
      const isService = (by: string) => by.startsWith(service)
      expect(found({ forms }, heardBy(isService)), service).not.toEqual([])
      const elsewhere = { ...places, 'requests and logs': heardBy((by) => !isService(by)) }
      for (const [place, text] of Object.entries(elsewhere)) expect(found({ forms }, text), place).toEqual([])
    }
    expect(places['requests and logs']).not.toContain('policy violated')
  }
  return { app, reader, inMemory, expectNoTrace }
}

test('after a whole session no secret is left anywhere', async () => {
  const { app, inMemory, expectNoTrace } = await watchedPhone()
  const { words, password } = await createWallet(app)
  const secrets = secretsOf(words, password)

  await app.restart()
  const { page } = app
  await signPayment(app, { coin: 'ETH Ethereum', to: '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f', amount: '0.5' })
  await page.getByRole('button', { name: 'Send now' }).click()
  await page.locator('.tx:visible').first().getByText('−0.5').waitFor()
  const [back, more] = ['Back', 'More'].map((name) => page.getByRole('button', { name, exact: true }))
  const unlock = async (row: string, text = password) => {
    await page.getByRole('button', { name: row }).click()
    await page.getByRole('dialog').getByRole('textbox').fill(text)
    await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click()
  }
  await more!.click()
  await unlock('Back up the private key')
  await page.getByRole('heading', { name: 'Private key', exact: true }).waitFor()
  expect(await inMemory(secrets), 'the search finds what shows').not.toEqual([])
  await back!.click()
  await back!.click()
  await more!.click()
  await page.getByText('Wallet details').click()
  await unlock('Backup words', password + '1')
  await page.getByRole('dialog', { name: 'Wrong password' }).getByRole('button').click()
  await page.getByRole('dialog', { name: 'Wallet password' }).getByRole('textbox').fill(password)
  await page.getByRole('dialog', { name: 'Wallet password' }).getByRole('button', { name: 'OK' }).click()
  await page.getByRole('button', { name: 'Show the words' }).click()
  await page.locator('.words').waitFor()
  await page.getByRole('button', { name: 'Copy the words' }).click()
  await expect.poll(() => page.evaluate(() => navigator.clipboard.readText())).toBe(words)
  await page.reload() // for a minute the app knows what it may find in the clipboard
  await page.getByRole('tab', { name: 'Wallet' }).waitFor()

  await expectNoTrace(secrets)
})

test('nor after a card was written, bound, has paid and has shown its words and balances', async () => {
  const { app, reader, inMemory, expectNoTrace } = await watchedPhone(true)
  const { page } = app
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const card = emptyCard()
  reader.tap(card)
  await openTools(page)
  const words = await createCard(page, '905173')
  await bindNewCard(page, '905173')
  const { passphrase, Key0, payloadKey, wordsKey } = secretsOfCard(card, words)
  const secrets = secretsOf(words, passphrase)
  const keys = [utf8(Key0), hex.decode(payloadKey), hex.decode(wordsKey)]
  // Six digits stand in many a number: they count as a whole value only
  const passwords = ['905173', CARD_PASSWORD].flatMap((digits) => [`"${digits}"`, `=${digits}`, `\n${digits}\n`])
  secrets.forms.push(Key0, ...passwords, ...keys.flatMap(formsOf))

  await page.getByRole('button', { name: 'ETH Ethereum' }).click()
  await page.locator('.tx:visible').first().waitFor()
  await button('Send').click()
  await page.getByRole('textbox', { name: 'Amount' }).fill('0.5')
  await page.getByRole('textbox', { name: 'To', exact: true }).fill('0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f')
  await button('Next').click()
  await giveCardPassword(page)
  await button('Send now').click()
  await page.locator('.tx:visible').first().getByText('−0.5').waitFor()
  await button('More').click()
  await button('Connect an external wallet').click()
  await giveCardPassword(page)
  await page.locator('.qr:visible').waitFor()

  await page.evaluate(() => core.UIMgr.push('WalletDetailInfoPage', { wallet: core.RedEvave.CurrentWallet! }))
  await button('Backup words').click()
  await giveCardPassword(page)
  await button('Show the words').click()
  expect(await inMemory(secrets), 'the search finds what shows').not.toEqual([])
  await button('Back').click()
  await button('Change the card password').click()
  await giveCardPassword(page)
  await page.getByRole('textbox', { name: 'New card password' }).fill(CARD_PASSWORD)
  await button('Set the password').click()
  await button('Backup words').waitFor()

  // The page of the balances stays open: it needs addresses alone
  await page.evaluate(() => core.UIMgr.push('ObserveCardWalletBalancePage'))
  await giveCardPassword(page)
  await page.getByText('Card Number').waitFor()
  await expectNoTrace(secrets)
})

test('Monero’s view key and the chat’s log-in reach their own services only, and the spend key nobody', async () => {
  const chat = chatServer()
  const monero = moneroServer({ faucet: true, blockTime: 500 })
  const { app, inMemory, expectNoTrace } = await watchedPhone(true, { ...chat.servers, '/api/xmr/v1': monero.handle })
  const top = topPage(app.page)
  const press = (name: string) => top.getByRole('button', { name, exact: true }).click()
  const { spend, view } = moneroKeysOf(WORDS, PASSWORD)
  await recoverWallet(app)

  await app.page.getByRole('button', { name: 'XMR Monero' }).click()
  await press('Register the account')
  await top.getByLabel('First transaction').fill('2024-05-31')
  await press('Register the account')
  await answer(app, 'Wallet password', 'OK', PASSWORD)
  await top.getByRole('button', { name: 'Last sync' }).waitFor()
  await top.locator('.tx', { hasText: '+10' }).waitFor()
  await press('Back')
  const to = '43zxvpcj5Xv9SEkNXbMCG7LPQStHMpFCQCmkmR4u5nzjWwq5Xkv5VmGgYEsHXg4ja2FGRD5wMWbBVMijDTqmmVqm93wHGkg'
  await signPayment(app, { coin: 'XMR Monero', to, amount: '1.25' })
  await sendUntilConfirmed(app, '1.25')
  // The sync needs the key image of each new output, so the coin holds its keys until the app ends
  expect(await inMemory({ forms: spend }), 'the search finds what is held').not.toEqual([])

  const PIN = 'a PIN of the chat'
  const logIn = await app.page.evaluate(async (typed) => {
    const root = await core.RedEvave.loadAiChat()
    await root.UserAccountMgr.registerNewAccount({ LogonID: 'alice_01', PIN: typed })
    const { ServerCertification, Authentication } = await root.logIn({ LoginID: 'alice_01', PIN: typed })
    return [ServerCertification!, Authentication.PIN!]
  }, PIN)

  await app.restart()
  await app.page.evaluate(async () => void (await (await core.RedEvave.loadAiChat()).updateChatListFromNetWork()))
  const secrets = secretsOf(WORDS, PASSWORD)
  secrets.forms.push(...spend, PIN, encodeURIComponent(PIN), ...formsOf(utf8(PIN)))
  const ofChat = logIn.flatMap((text) => [text, ...formsOf(utf8(text))])
  await expectNoTrace(secrets, { '/api/xmr/v1/': view, '/api/chat/v1/': ofChat })
})

test('no screen needs more than the content security policy allows', async () => {
  const broken: string[] = []
  const { page } = await openApp({
    full: true,
    prepare: async (context) => {
      await context.addInitScript(reportViolations)
      context.on('console', (message) => message.text().startsWith('policy') && broken.push(message.text()))
    },
  })
  // The tours draw the screens; here the code of each is run, and the policy is shown to bite
  const screens = await page.evaluate(async () => {
    const loaders = Object.values((await core.loadRoutes()).pages)
    return (await Promise.all(loaders.map((load) => load()))).length
  })
  expect(screens).toBeGreaterThan(30)
  expect(broken).toEqual([])
  const policy = await page.evaluate(async () => (await fetch('/')).headers.get('Content-Security-Policy'))
  expect(await readFile('docs/nginx.conf', 'utf8'), 'the sample for servers').toContain(`"${policy}"`)
  await page.evaluate(() => {
    const script = document.createElement('script')
    script.textContent = 'document.title = "taken over"'
    document.body.append(script)
  })
  const refusal = expect.stringContaining('script-src')
  await expect.poll(() => broken).toEqual([refusal, refusal]) // by the header and by the page's own tag
  expect(await page.title()).toBe('OKUWallet')
})
