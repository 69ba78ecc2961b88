import { HDKey } from '@scure/bip32'
import { p2pkh } from '@scure/btc-signer'
import { HDNodeWallet, Mnemonic } from 'ethers'
import { expect, test } from 'vitest'
import { openApp } from '../app'
import { createWallet, PASSWORD, recoverWallet } from '../wallet'

const WORDS = 'legal winner thank year wave sausage worth useful legal winner thank yellow'

test('twelve words and their password give the addresses that other wallets find', async () => {
  const app = await openApp({ full: true })
  await recoverWallet(app, WORDS, PASSWORD)
  const addresses = () =>
    app.page.evaluate(() => {
      const { HoldingChainCoinETH, HoldingChainCoinBTC } = core.RedEvave.CurrentWallet!
      return { ETH: HoldingChainCoinETH?.Address, BTC: HoldingChainCoinBTC?.Address }
    })

  const seed = Mnemonic.fromPhrase(WORDS, PASSWORD).computeSeed()
  const key = HDKey.fromMasterSeed(Buffer.from(seed.slice(2), 'hex')).derive("m/44'/0'/0'/0/0")
  const expected = {
    ETH: HDNodeWallet.fromSeed(seed).derivePath("m/44'/60'/0'/0/0").address.toLowerCase(),
    BTC: p2pkh(key.publicKey!).address,
  }
  expect(await addresses()).toEqual(expected)
  await app.restart()
  await app.page.getByRole('heading', { name: 'My OKUWallet' }).waitFor()
  expect(await addresses()).toEqual(expected)
})

test('a new wallet is there after a restart, and its secrets are nowhere in clear', async () => {
  const app = await openApp({ full: true })
  const lines: string[] = []
  app.page.on('console', (message) => lines.push(message.text()))
  const { words, password } = await createWallet(app)
  expect(words.split(' ')).toHaveLength(12)

  const stored = await app.page.evaluate(async () => {
    // oxlint-disable-next-line unicorn/consistent-function-scoping -- the page knows nothing outside
    const result = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => request.addEventListener('success', () => resolve(request.result)))
    const texts = [JSON.stringify(localStorage), location.href]
    for (const { name } of await indexedDB.databases()) {
      const db = await result(indexedDB.open(name!))
      for (const store of db.objectStoreNames)
        texts.push(JSON.stringify(await result(db.transaction(store).objectStore(store).getAll())))
      db.close()
    }
    return texts.join('\n')
  })
  expect(stored).toContain('My OKUWallet')
  for (const secret of [words, words.slice(0, 30), password])
    for (const text of [stored, ...lines]) expect(text).not.toContain(secret)
  await app.restart()
  await app.page.getByRole('heading', { name: 'My OKUWallet' }).waitFor()
})
