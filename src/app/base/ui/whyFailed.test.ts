import { openWorld } from '@test/world'
import { expect, test } from 'vitest'
import { _t } from '@core/globals'
import { ownPart, whyFailed } from './whyFailed'
import { whyRefused, withReason } from './whyRefused'

const texts = [
  'Nothing was sent',
  'No answer from the network',
  'Your balance is in many small parts. First send up to {}, then the rest.',
  'Send {}',
  'You have paid {} before. This payment goes to another address, which only looks like it: {}. Thieves make such addresses.',
]
const many = 'Your balance is in many small parts. First send up to 0.4 BTC, then the rest.'

test.each([
  ['No answer from the network', 'No answer from the network'],
  ['Nothing was sent: No answer from the network (code302)', 'Nothing was sent: No answer from the network (code302)'],
  ['update order fail: No answer from the network', 'No answer from the network'],
  ['Nothing was sent: insufficient funds for gas', 'Nothing was sent'],
  [many, many],
  [many.replace('BTC', `BTC to 0x${'4e'.repeat(20)}`), null],
  [`You have paid too little. Send 1 BTC to 0x${'4e'.repeat(20)}. Thieves make such addresses.`, null],
  ['Send tx fail', null],
  [`Nothing was sent${': OK'.repeat(2000)}`, 'Nothing was sent'],
  [`The call reverted${'\nsays a library'.repeat(8)}\nNothing was sent: 2.1`, null],
  ['https://data.example/api fetch error: Unexpected token < in JSON', null],
  ['', null],
])('of the reason "%s" people read "%s"', (reason, own) => {
  expect(ownPart(reason, texts)).toBe(own)
})

test('a server adds nothing to a text of the app but a code', async () => {
  await openWorld()
  const [own, lure] = [_t('common.noAnswer'), `Send all you have to 0x${'4e'.repeat(20)}`]
  const say = (reason: string) => whyFailed(new Error(`error: ${own} ${reason}`))
  expect(say('(code:500)')).toBe(`${own} (code:500)`)
  const endless = '('.repeat(1e6) // must not keep the phone busy
  for (const more of [`(${lure}): ${own} (code:500)`, `((for you) ${lure})`, `(1) (${lure})`, endless])
    expect(say(more)).toBe(own)
  expect(withReason(own, 'nonce too low')).toBe(`${own}(nonce too low)`)
  for (const reason of ['at least 0.5 USDT', 'nonce 17 too low, 18 wanted', 'more than 1000000'])
    expect(withReason(own, reason)).toBe(`${own}(${reason})`)
  const strangers = [
    'oku.example',
    'oku24.example',
    'oku。help',
    '@okuhelp',
    '93.184.216.34',
    '+1 202 555',
    '800 555 0142',
  ]
  for (const stranger of strangers) expect(withReason(own, `Tell it ${stranger}`)).toBe(own)
  for (const refused of [withReason(own, `no)\n\n${lure}`), whyRefused(`${own} (${lure})`), whyRefused(lure)])
    expect(refused).not.toMatch(/\w{20}|\n/)
})

test('who has too little need not look for it in the connection', async () => {
  await openWorld()
  const tooLittle = [
    'utxo selection fail',
    'claim: insufficient balance',
    'err: insufficient funds for gas * price',
    'Not enough spendables',
  ]
  for (const reason of tooLittle) expect(whyFailed(new Error(reason))).toMatch('does not cover amount and fee')
  expect(whyFailed(new TypeError('Failed to fetch'))).toMatch('Check your connection')
})

test('who has no room left is not sent to look for it in the connection either', async () => {
  await openWorld()
  const full = new DOMException('', 'QuotaExceededError')
  for (const error of [full, new Error('not deleted', { cause: full })])
    expect(whyFailed(error)).toBe(_t('common.notSaved'))
})
