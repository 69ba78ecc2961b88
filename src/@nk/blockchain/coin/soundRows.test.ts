import { expect, test, vi } from 'vitest'
import { isSoundRow } from './soundRows'

const isTaken = (FromAddress: string) => isSoundRow({ FromAddress })

test('a server can put no sentence where an address belongs', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const named = [
    '',
    'CoinBase',
    'Coin base',
    'bitcoincash:qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a',
    `0x${'ab'.repeat(32)}`,
  ]
  expect(named.filter((one) => !isTaken(one))).toEqual([])
  expect(['Enter your words', 'Restore_at oku.example', 'https://oku', 'a'.repeat(201)].filter(isTaken)).toEqual([])
})
