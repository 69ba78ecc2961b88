import { expect, test } from 'vitest'
import { convertAddress } from './addressConverter'

test.each([
  ['1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu', 'qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a'],
  ['1KXrWXciRDZUpQwQmuM1DbwsKDLYAYsVLR', 'qr95sy3j9xwd2ap32xkykttr4cvcu7as4y0qverfuy'],
  ['3CWFddi6m4ndiGyKqzYvsFYagqDLPVMTzC', 'ppm2qsznhks23z7629mms6s4cwef74vcwvn0h829pq'],
])('%s has its cash form, and comes back from it', (legacy, cash) => {
  expect(convertAddress('BCH', legacy)).toEqual({ from: 'legacy', address: `bitcoincash:${cash}` })
  expect(convertAddress('BSV', legacy)).toEqual({ from: 'legacy', address: cash })

  const back = { from: 'cash', address: legacy }
  expect(convertAddress('BCH', `bitcoincash:${cash}`)).toEqual(back)
  expect(convertAddress('BCH', cash)).toEqual(back)
  expect(convertAddress('BSV', cash)).toEqual(back)
  expect(convertAddress('BSV', `bitcoincash:${cash}`)).toBeNull()
  expect(convertAddress('BSV', `bitcoincash:${cash}`.toUpperCase())).toBeNull()
})

test.each([
  ['nothing', ''],
  ['half an address', '1BpEi6DfDAUFd7Gti'],
  ['a slip in the legacy form', '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggv'],
  ['a slip in the cash form', 'qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6q'],
  ['a witness address', 'bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4'],
  ['an address of the test network', 'mipcBbFg9gMiCh81Kj8tqqdgoZub1ZJRfn'],
])('%s gives no result', (_, text) => {
  expect(convertAddress('BCH', text)).toBeNull()
})
