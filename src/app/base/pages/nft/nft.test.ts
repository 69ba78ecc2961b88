import { expect, test, vi } from 'vitest'
import { install } from '@core/globals'
import { ERC721Token } from '@nk/blockchain/chain/ethereum'
import { CSWallet } from '@nk/blockchain/wallet/CSWallet'
import { isTokenID } from '@nk/blockchain/wallet/probeNft'
import { isMediaUrl } from './media'
import { NonFungibleTokenInfoPage } from './NonFungibleTokenInfoPage'

vi.mock('antd-mobile', () => ({ Button: 'button' })) // its styles need a bundler

test.each([
  ['https://a.example/film.MP4', true],
  ['ipfs://QmFilm', true],
  ['ar://film', true],
  ['https://a.example/film.mp4?x=1', false],
  ['https://a.example/film', false],
  ['.mp4', false],
])('%s plays in the media player: %s', (url, isMedia) => {
  expect(isMediaUrl(url)).toBe(isMedia)
})

test('a token id is a whole number that fits a contract’s word', () => {
  const ids = ['0', '0xFF', String(2n ** 256n - 1n), String(2n ** 256n), '', '1.5', '-1', '1e3', '0x']
  expect(ids.filter(isTokenID)).toEqual(ids.slice(0, 3))
})

test.each([
  [1, false],
  [2, false],
  [3, true],
])('a device of version %i sends NFTs: %s', (QRCodeVersion, sends) => {
  install({ _t: (text) => text })
  const token = new ERC721Token()
  vi.spyOn(token, 'BelongToWallet', 'get').mockReturnValue(new CSWallet({ QRCodeVersion }))
  const page = new NonFungibleTokenInfoPage({ token })
  page.state = { ...page.state, isOwned: true }
  expect(page.renderFoot() !== null).toBe(sends)
})
