import { expect, test } from 'vitest'
import { checkSettings } from './checkSettings'
import { readSettings } from './settings'

test('a deployment’s settings lie over the defaults', () => {
  const text = '{"hosts":{"BTC":["https://btc.example.org"]}}'
  checkSettings(text)
  const { hosts, passPhrases } = readSettings(text)
  expect([hosts.BTC, hosts.ETH, passPhrases.BTC]).toEqual([['https://btc.example.org'], [], expect.any(String)])
})

test.each([
  ['{"host":{}}', 'no setting "host"'],
  ['{"hosts":{"BTC":"https://btc.example.org"}}', '"hosts.BTC" must be a list'],
  ['{"hosts":{"BTC":[7]}}', '"hosts.BTC" must be a list'],
  ['{"hosts":null}', '"hosts" must be a group'],
  ['{"tron":{"energyPrice":"100"}}', '"tron.energyPrice" must be a number'],
])('%s is refused', (text, reason) => {
  expect(() => checkSettings(text)).toThrow(reason)
})
