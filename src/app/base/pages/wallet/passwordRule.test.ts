import { expect, test } from 'vitest'
import { isPasswordValid, wasPasswordValid } from './passwordRule'

test.each([
  ['aaaaaaaaaa', false],
  ['aaaaaaaaa1', false],
  ['AAAAAaaaa!', true],
  ['Aaaaaaaaa1', true],
  ['Aaaaaaa1!', false], // nine
  ['aaaaaaaaa-', true],
  ['11111 1111', true],
  ['aaaaaaaaa?', false],
  ['Aaaaaaaaa1 ', false], // pasted with a blank that nobody sees
  ['Aaaaaaaaa1\u200b', false], // nor what a chat puts into a copied text
  ['Aaaa\u200eaaaaa1', false],
  ['Aaaa❤\ufe0faaaaa', true],
  ['Mom’s kitchen 42', false], // what notes make of "Mom's"
  ["Mom's kitchen 42", true],
  ["Mom's  kitchen 42", false],
  ['Aaaaaaaaa1'.repeat(3), true],
  ['Aaaaaaaaa1'.repeat(3) + 'a', false],
])('%s: %s', (password, valid) => {
  expect(isPasswordValid(password, '!@#$%^&*?')).toBe(valid)
})

test.each([' ', '\u200b'])('whoever set a password that ends in %j can recover with it', (end) => {
  expect(wasPasswordValid(`Aaaaaaaaa1${end}`, '!@#$%^&*')).toBe(true)
})

test('whoever set a password with a character that is a symbol elsewhere can recover with it', () => {
  expect(isPasswordValid('aaaaaaaaa?', '!@#$%^&*')).toBe(true)
})

test.each(['Mâ\u0323t khâ\u0309u', 'Đường về nhà của tôi thật đẹp'])(
  'whoever set "%s" can recover on another keyboard',
  (password) => {
    expect(isPasswordValid(password, '!@#$%^&*?')).toBe(true)
    for (const form of ['NFC', 'NFD']) expect(wasPasswordValid(password.normalize(form), '!@#$%^&*')).toBe(true)
  },
)
