import { expect, test } from 'vitest'
import { isTokenID } from '@nk/blockchain/wallet/probeNft'
import { isMediaUrl } from './media'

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
