import { expect, test } from 'vitest'
import type { TextKey } from '@app/base/texts'
import { Language } from './language'
import { install } from './globals'

const texts = {
  'sendTxPage.verifyFail': 'Nothing was sent',
  'common.noAnswer': 'No answer from the network',
  'paymentBTCPage.tooManyOutputs': 'Your balance is in many small parts. First send up to {}, then the rest.',
  'paymentETHPage.payment': 'Send {}',
} as Record<TextKey, string>

test.each([
  ['No answer from the network', 'No answer from the network'],
  ['Nothing was sent: No answer from the network (code302)', 'Nothing was sent: No answer from the network (code302)'],
  ['update order fail: No answer from the network', 'No answer from the network'],
  ['Nothing was sent: insufficient funds for gas', 'Nothing was sent'],
  [
    'Your balance is in many small parts. First send up to 0.4 BTC, then the rest.',
    'Your balance is in many small parts. First send up to 0.4 BTC, then the rest.',
  ],
  ['Send tx fail', null],
  ['https://data.example/api fetch error: Unexpected token < in JSON', null],
  ['', null],
])('of the reason "%s" people read "%s"', (reason, own) => {
  install({ AppSetting: { setting: {} } } as never)
  expect(new Language({ en: texts }, 'en').ownPart(reason)).toBe(own)
})
