import { expect, test } from 'vitest'
import { checkSettings } from './checkSettings'
import { serverTable } from './networkConfig'
import { readSettings } from './settings'

test('a deployment’s settings lie over the defaults', () => {
  const text = '{"hosts":{"BTC":["https://btc.example.org"]}}'
  checkSettings(text)
  const { hosts, passPhrases } = readSettings(text)
  expect([hosts.BTC, hosts.ETH, passPhrases.BTC]).toEqual([['https://btc.example.org'], [], expect.any(String)])
})

test('a public service is asked at the very address that the settings give', () => {
  const hosts = { BTC: ['https://btc.example'], SOL: ['https://sol.example/?api-key=1'], XRP: ['wss://xrp.example'] }
  expect(serverTable(readSettings(JSON.stringify({ hosts })), 'https://page.example')).toMatchObject({
    BTC: [{ url: ['https://btc.example/api/btc/v2'] }],
    SOL: [{ apiUrl: ['https://sol.example/?api-key=1'] }],
    XRP: [{ sourceConfig: { wsServer: 'wss://xrp.example' } }],
  })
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
