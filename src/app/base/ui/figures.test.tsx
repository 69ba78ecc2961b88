import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { addressGroups, callLines } from './Address'
import { CoinName, Figures, formatAmount } from './figures'

test.each([
  ['999', '999'],
  ['1000', '1_000'],
  ['1234567.1234567', '1_234_567.1234567'],
  ['0.00012345', '0.00012345'],
  ['-123456', '-123_456'],
  ['----.----', '----.----'],
])('%s is written %s', (amount, text) => expect(formatAmount(amount).replaceAll('\u202f', '_')).toBe(text))

test('what a page draws can be copied as a number', () => {
  const drawn = renderToStaticMarkup(<Figures text={`Balance ${formatAmount('1234567.5', 'TRX')}`} />)
  expect(drawn.match(/thousands/g)).toHaveLength(2)
  expect(drawn.replace(/<.*?>/g, '')).toBe('Balance 1234567.5 TRX')
})

test.each([
  '0x 4e5b 2e1d c63f 6b91 cb6c d759 9364 9543 4c7e 972f',
  '1LqB GSKu X5yY Uonj xT5q GfpU sXKY YWea bA',
  '1mW6 fDEM jKrD HvLv oEsa eLxS CzZB f3Bfg',
  'okusim1 hgl9 38st 59m6 2m7k 0jdj nssy p9h0 0ed3 a5aq cu',
  'bitcoincash: qpm2 qszn hks2 3z76 29mm s6s4 cwef 74vc wvy2 2gdx 6a',
  'exchange',
])('an address reads %s', (groups) => expect(addressGroups(groups.replaceAll(' ', '')).join(' ')).toBe(groups))

test('a call is shown whole, word by word', () => {
  const shop = '5409ed021d9299bf6814279a6a1411a7e866a631'
  const call = `0x095ea7b3${shop.padStart(64, '0')}${'64'.padStart(64, '0')}${'00ab'.padEnd(40, '1').padStart(64, '0')}${'0'.repeat(64)}00ff`
  expect(callLines(call)).toEqual(['0x095ea7b3', `0x${shop}`, '0x64', `0x${'00ab'.padEnd(40, '1')}`, '0x0', '0x00ff'])
})

test.each(['Tether USD', 'Tether\nUSD\u2003\u2003', `USDT (ERC20${'\u00a0'.repeat(50)})`, '\u202eDSU'])(
  'the contract of a token that is named %j stands apart, where nothing cuts it',
  (name) =>
    expect(renderToStaticMarkup(<CoinName text={`${name} (0xabab…abab)`} />)).toContain('<span>(0xabab…abab)</span>'),
)
