import { onTestFinished } from 'vitest'
import { evmServer } from '../../../dev/evmServer/index.ts'
import { nftContracts } from '../../../dev/evmServer/nfts.ts'
import { gallery } from '../../../dev/gallery.ts'
import { type Guide, tour } from '../../tour'
import { PASSWORD } from '../../wallet'

function phone() {
  const evm = evmServer({ faucet: true })
  onTestFinished(() => evm.close())
  return { servers: { '/api/eth/v2': evm.handle, '/gallery': gallery } }
}

async function enterPassword({ page }: Guide) {
  await page.locator('.adm-dialog input').fill(PASSWORD)
  await page.locator('.adm-dialog-button').last().click()
}

tour('NFTs and signed messages', phone, async function* (guide) {
  const { page, top, foot, sheet } = guide
  const row = (name: string) => top.locator('.row', { hasText: name })
  await guide.makeWallet()
  await top.locator('.asset-list .row b', { hasText: /^ETH$/ }).first().click()
  await top.locator('.pager').getByRole('tab').nth(1).click()
  await row('Moon #1').waitFor()
  yield 'list'

  await guide.open('AddNftPage')
  yield 'add'
  await top.locator('textarea').first().fill(nftContracts.unlisted)
  await top.locator('input').fill('1')
  yield 'add, filled'
  await foot.click()

  for (const name of ['Comet #1', 'Moon #1', 'Ticket #1']) {
    await row(name).click()
    await guide.shows('NonFungibleTokenInfoPage')
    await foot.waitFor()
    await top.locator('button.nft-move').waitFor()
    yield name
    await top.locator('button.nft-move').scrollIntoViewIfNeeded()
    yield `${name}, below`
    await foot.click()
    await top.locator('textarea').first().fill('0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f')
    if (name !== 'Ticket #1') {
      yield `${name}, send`
      await guide.back()
      await guide.back()
    }
  }
  await top.locator('input').first().fill('2')
  yield 'send some'
  await foot.click()
  await enterPassword(guide)
  await top.locator('.parties').waitFor()
  yield 'check'
  await guide.back()
  await guide.back()

  await top.locator('button.nft-move').click()
  await guide.shows('NFTHistoryListPage')
  await top.locator('button.nft-move').waitFor()
  yield 'history'
  await top.locator('button.nft-move').click()
  await top.locator('.party').first().waitFor()
  yield 'transfer'
  const url = `http://gallery.localhost:${new URL(page.url()).port}/gallery/orbit`
  yield* guide.each(['NFTAnimationWebPage', { animationInfo: { url, name: 'Comet' } }])

  await guide.open('SignMessagePage', {}, 'ZUL-OKU')
  yield 'sign'
  await top.locator('textarea').first().fill('This address is mine.')
  await foot.click()
  await enterPassword(guide)
  const signature = await top.locator('.shown-text p').first().innerText()
  yield 'signed'
  await top.locator('.shown-text button').nth(1).click()
  await sheet.waitFor()
  yield 'signature as a code'
  await guide.closeSheet()

  await guide.open('VerifySignMessagePage', { verifyInfo: { SignedMessage: signature } }, 'ZUL-OKU')
  await top.locator('textarea').first().fill('This address is mine.')
  yield 'verify'
  await foot.click()
  await enterPassword(guide)
  await top.locator('.verified').waitFor()
  yield 'verified'
})
