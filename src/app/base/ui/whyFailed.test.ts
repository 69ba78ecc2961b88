import { expect, test } from 'vitest'
import { ownPart } from './whyFailed'

const texts = [
  'Nothing was sent',
  'No answer from the network',
  'Your balance is in many small parts. First send up to {}, then the rest.',
  'Send {}',
]
const many = 'Your balance is in many small parts. First send up to 0.4 BTC, then the rest.'

test.each([
  ['No answer from the network', 'No answer from the network'],
  ['Nothing was sent: No answer from the network (code302)', 'Nothing was sent: No answer from the network (code302)'],
  ['update order fail: No answer from the network', 'No answer from the network'],
  ['Nothing was sent: insufficient funds for gas', 'Nothing was sent'],
  [many, many],
  ['Send tx fail', null],
  ['https://data.example/api fetch error: Unexpected token < in JSON', null],
  ['', null],
])('of the reason "%s" people read "%s"', (reason, own) => {
  expect(ownPart(reason, texts)).toBe(own)
})
