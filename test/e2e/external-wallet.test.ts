import { parseEther, parseGwei, serializeTransaction } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { cardServer } from '../../dev/cardServer.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { PAYEE, signRequestParts } from '../../dev/urWallet.ts'
import { openApp } from '../app'
import { readAccount, readSignature, watchCode } from '../peers/externalWallet'
import { fakeCamera } from '../peers/fakeCamera'
import { cardReader, issuedCard } from '../peers/keyCard'
import { readCode } from '../peers/readCode'
import { answer, PASSWORD, recoverWallet } from '../wallet'
import { bindCard, giveCardPassword } from './cards'
import { button } from './locators'

const fees = { gas: 21_000n, maxFeePerGas: parseGwei('30'), maxPriorityFeePerGas: 1n }
const unsigned = serializeTransaction({ chainId: 1, to: PAYEE, value: parseEther('0.25'), ...fees })

async function openPhone(full: boolean) {
  const evm = evmServer()
  onTestFinished(evm.close)
  const [server, reader, camera] = [cardServer(), cardReader(), fakeCamera()]
  const servers = { '/api/eth/v2': evm.handle, '/card': server.handle }
  const { page } = await openApp({ full, servers, prepare: reader.prepare, browser: camera.browser })
  const watch = () => watchCode(async () => readCode(await page.locator('.qr:visible').screenshot()))

  /** From the wallet tab and back. `unlock` and `sign` answer what the wallet's kind asks. */
  async function run(unlock: () => Promise<void>, sign: () => Promise<void>) {
    await page.getByRole('button', { name: 'ETH Ethereum' }).click()
    await button(page, 'Send').waitFor()
    await button(page, 'More').click()
    await button(page, 'Connect an external wallet').click()
    await unlock()
    const { address } = readAccount(await watch())
    await evm.pay(address)
    await button(page, 'Back').click()
    await button(page, 'Send').waitFor()
    await button(page, 'Back').click()
    await page.getByRole('tab', { name: 'Wallet' }).waitFor()

    camera.see(...(await signRequestParts(address, unsigned, { partSize: 60 })).map((part) => part.toUpperCase()))
    await button(page, 'More').click()
    await page.getByRole('dialog').getByRole('button', { name: 'Scan' }).click()
    const shown = (await page.locator('.ur-request').textContent())!.toLowerCase()
    for (const text of [`to:${PAYEE}`, 'value:0.25', 'max fee:0.00063']) expect(shown).toContain(text)
    await button(page, 'Next').click()
    await sign()
    const { signed } = readSignature(await watch(), unsigned)
    await button(page, 'Done').click()
    await page.getByRole('tab', { name: 'Wallet' }).waitFor()

    const client = await evm.client()
    expect(await client.getTransactionCount({ address, blockTag: 'pending' }), 'the phone sends nothing').toBe(0)
    await client.sendRawTransaction({ serializedTransaction: signed })
    await evm.mine()
    expect(await client.getBalance({ address: PAYEE })).toBe(parseEther('0.25'))
  }
  return { page, server, reader, run }
}

test('the shipped build signs for an external wallet, after the password', async () => {
  const { page, run } = await openPhone(false)
  await recoverWallet({ page })
  const question = page.getByRole('dialog', { name: 'Wallet password', exact: true })
  const give = async (password: string) => {
    await question.getByRole('textbox').fill(password)
    await question.getByRole('button', { name: 'OK' }).click()
  }
  await run(
    () => give(PASSWORD),
    async () => {
      await give('not the password')
      await answer({ page }, 'Wrong wallet password')
      await give(PASSWORD)
    },
  )
})

test('a card signs for an external wallet, and must be held to the phone again', async () => {
  const { page, server, reader, run } = await openPhone(true)
  const card = issuedCard(server)
  await bindCard(page, reader, card)
  await run(
    async () => {
      await giveCardPassword(page)
      reader.tap(card, issuedCard(server), card)
    },
    async () => {
      await giveCardPassword(page)
      await answer({ page }, 'Different card')
      await button(page, 'Next').click()
      await giveCardPassword(page)
    },
  )
})
