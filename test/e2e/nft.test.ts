import { erc721Abi, parseAbi } from 'viem'
import { expect, onTestFinished, test } from 'vitest'
import { cardServer } from '../../dev/cardServer.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { nftContracts } from '../../dev/evmServer/nfts.ts'
import { gallery } from '../../dev/gallery.ts'
import { openApp } from '../app'
import { coldDevice } from '../peers/coldDevice'
import { fakeCamera } from '../peers/fakeCamera'
import { cardReader, issuedCard } from '../peers/keyCard'
import { PASSWORD, recoverWallet } from '../wallet'
import { bindCard, giveCardPassword } from './cards'
import { bindDevice, readShownCodes } from './codes'
import { topPage } from './locators'

const friend = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'

test('an NFT is added by hand, sent, seen with its new owner and deleted; some of a counted one are sent', async () => {
  const evm = evmServer({ faucet: true })
  onTestFinished(() => evm.close())
  const app = await openApp({ servers: { '/api/eth/v2': evm.handle, '/gallery': gallery } })
  const { page } = app
  const top = topPage(page)
  const button = (name: string | RegExp) => top.getByRole('button', { name, exact: true })
  const field = (name: string) => top.getByRole('textbox', { name, exact: true })
  const dismiss = (title: string) => page.getByRole('dialog', { name: title }).getByRole('button').click()
  async function add(contract: string, id: string) {
    await field('Contract address').fill(contract)
    await field('Token ID').fill(id)
    await button('Next').click()
  }
  /** From a filled form back to the list of NFTs. */
  async function signAndSend(shown: string, contract: string) {
    await button('Next').click()
    await page.getByRole('dialog').getByRole('textbox').fill(PASSWORD)
    await page.getByRole('button', { name: 'OK', exact: true }).click()
    await button('Send now').waitFor()
    expect(await top.locator('.card.center').innerText()).toMatch(new RegExp(`^${shown}$`))
    const which = top.locator('.card', { hasText: 'Token ID' })
    expect(await which.textContent()).toBe(`Contract address${contract}Token ID1`)
    await button('Send now').click()
    await top.getByRole('tab', { name: 'NFTs', selected: true }).waitFor()
    await evm.mine()
  }

  await recoverWallet(app)
  await page.getByRole('button', { name: 'ETH Ethereum' }).click()
  await top.getByRole('tab', { name: 'NFTs' }).click()
  await button(/^Moon #1/).waitFor()

  await evm.mintNft('unlisted', friend, 77, 'ipfs://theirs')
  await evm.mintNft('counted', friend, 77, 'ipfs://theirs')
  await evm.mine()
  await button('Add an NFT').click()
  await add(nftContracts.unlisted, '77')
  await dismiss('Not your NFT')
  await add(nftContracts.counted, '77')
  await dismiss('You have none of it')
  await add(friend, '1')
  await dismiss('Not added')
  await add(nftContracts.unlisted, '1')

  // Its animation is a page of another origin
  await button(/^Comet #1/).click()
  await top.frameLocator('iframe').locator('svg').waitFor()
  await button('Send').click()
  await field('To').fill(friend)
  await signAndSend('Comet #1', nftContracts.unlisted)
  const node = await evm.client()
  const ownerOf = { abi: erc721Abi, address: nftContracts.unlisted, functionName: 'ownerOf', args: [1n] } as const
  expect((await node.readContract(ownerOf)).toLowerCase()).toBe(friend)

  // The list has been read anew, and has kept it
  await button(/^Comet #1 No longer yours/).click()
  await top.getByText('It now belongs to').waitFor()
  expect((await top.locator('.wrong .address').textContent())?.toLowerCase()).toBe(friend)
  expect(await button('Send').count()).toBe(0)
  await button('Delete').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await button(/^Ticket #1/).waitFor()
  await button(/^Comet #1/).waitFor({ state: 'detached' })

  await button(/^Ticket #1/).click()
  await button('Play').click()
  await top.getByText(/^00:0[1-7]\/00:08$/).waitFor()
  expect(await button('Delete').count()).toBe(0)
  await button('Send').click()
  await field('To').fill(friend)
  const typed = [
    ['0', '0', false],
    ['.', '', false],
    ['6', '6', false],
    ['003', '3', true],
    ['3.5', '3', true],
  ] as const
  for (const [text, shown, isValid] of typed) {
    await field('Amount').fill(text)
    expect([await field('Amount').inputValue(), await button('Next').isEnabled()]).toEqual([shown, isValid])
  }
  await signAndSend('3\\s+Ticket #1', nftContracts.counted)
  const abi = parseAbi(['function balanceOf(address, uint256) view returns (uint256)'])
  const balanceOf = { abi, address: nftContracts.counted, functionName: 'balanceOf', args: [friend, 1n] } as const
  expect(await node.readContract(balanceOf)).toBe(3n)

  await button(/^Ticket #1/).click()
  await top.locator('.pair', { hasText: 'You have' }).getByText('2', { exact: true }).waitFor()
  await button('Whole history').click()
  await top.getByRole('heading', { name: 'History', level: 1 }).waitFor()
  await button(/0x4e5b…972f 3$/).click()
  await top.getByText('ERC1155').waitFor()
  expect(await top.locator('.party').last().textContent()).toBe(friend)
})

test('an NFT leaves a key card and an offline device, too', async () => {
  const evm = evmServer({ faucet: true })
  onTestFinished(() => evm.close())
  const [cards, reader, camera, device] = [cardServer(), cardReader(), fakeCamera(), coldDevice(3)]
  const servers = { '/api/eth/v2': evm.handle, '/gallery': gallery, '/card': cards.handle }
  const { page } = await openApp({ full: true, servers, prepare: reader.prepare, browser: camera.browser })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const node = await evm.client()

  async function sendMoon(id: number, sign: () => Promise<void>) {
    const top = topPage(page)
    await page.getByRole('button', { name: /^ETH/ }).first().click()
    await top.getByRole('tab', { name: 'NFTs' }).click()
    await top.getByRole('button', { name: `Moon #${id}` }).click()
    await top.getByRole('button', { name: 'Send', exact: true }).click()
    await page.getByRole('textbox', { name: 'To', exact: true }).fill(friend)
    await button('Next').click()
    await sign()
    await button('Send now').click()
    await top.getByRole('tab', { name: 'NFTs', selected: true }).waitFor()
    await evm.mine()
    const args = [BigInt(id)] as const
    const owner = await node.readContract({
      abi: erc721Abi,
      address: nftContracts.single,
      functionName: 'ownerOf',
      args,
    })
    expect(owner.toLowerCase()).toBe(friend)
    await button('Back').click()
  }

  await bindCard(page, reader, issuedCard(cards))
  await sendMoon(1, () => giveCardPassword(page))

  camera.see(...device.bindCode())
  await page.evaluate(() => core.UIMgr.push('bindWalletHome'))
  await page.getByText('Scan the wallet’s code').waitFor()
  await button('Scan').click()
  await button('Bind').waitFor()
  await button('Bind').click()
  await page.getByRole('heading', { name: 'Vault' }).waitFor()
  await sendMoon(2, async () => {
    camera.see(...device.answer(await readShownCodes(page)))
    await button('Scan the answer').click()
  })

  await bindDevice(page, camera, coldDevice(2))
  await page.getByRole('button', { name: /^ETH/ }).first().click()
  await topPage(page).getByRole('tab', { name: 'NFTs' }).click()
  await topPage(page)
    .getByRole('button', { name: /^Ticket/ })
    .click()
  await topPage(page).getByText('Your offline device can’t send this coin').waitFor()
})
