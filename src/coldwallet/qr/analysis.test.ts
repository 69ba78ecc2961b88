import { settings } from '@app/okuwallet/settings'
import { seal } from '@test/peers/seal'
import { openWorld } from '@test/world'
import { beforeAll, expect, test } from 'vitest'
import { QRScanManager } from './analysis'
import { families, writeFrames } from './frame'

let scanner: QRScanManager
beforeAll(async () => {
  await openWorld()
  scanner = new QRScanManager()
})

const paymentCode = (record: object) => seal(JSON.stringify(record), settings.codes.payment)
const words = 'abandon '.repeat(11) + 'about'
const cn = '的 '.repeat(11) + '在'
const ja = 'あいこくしん　'.repeat(11) + 'あおぞら'
const receipt = { v: 1, f: 'tx', d: { chain: 'eth', to: '0x9858EfFD232B4033E47d90003D41EC34EcaEda94' } }

test.each([
  ['', 'UnknownQRCodeType'],
  [undefined, 'UnknownQRCodeType'],
  ['0x9858EfFD232B4033E47d90003D41EC34EcaEda94', 'UnknownQRCodeType'],
  ['https://example.org/?a=1|2|3', 'UnknownQRCodeType'],
  ['1|abcd|0000|2|1|{"function"', 'NorvikQRCode'],
  [() => writeFrames(families.cold3, '{"function":"wallet"}')[0]!, 'NorvikQRCode'],
  [() => writeFrames(families.multisig, '{"function":"share"}')[0]!, 'NorvikQRCode'],
  ['{"from":"REZo","act":"tx"}', 'DCExchangeQRCode'],
  ['{"from":"rezo","act":"tx"}', 'UnknownQRCodeType'],
  [() => paymentCode(receipt), 'NorvikQRPaymentCode'],
  [() => paymentCode({ business_type: 'sign_hash', order_hash: '0xab', chain_type: 3 }), 'NorvikQRPaymentCode'],
  [() => paymentCode({ f: 'sig', o: 'ab'.repeat(32) }), 'UnknownQRCodeType'],
  [() => paymentCode({ v: 1, f: 'tx', other: 'no data' }), 'UnknownQRCodeType'],
  [`\n ${words} \n`, 'MnemonicQECode'],
  [cn, 'MnemonicQECode'],
  [ja, 'MnemonicQECode'],
  [words.replace('about', 'abandon'), 'UnknownQRCodeType'],
  [words.replace('about', 'bitcoinx'), 'UnknownQRCodeType'],
  ['UR:ETH-SIGN-REQUEST/1-3/LPADAX', 'QRURCode'],
  [' ur:eth-sign-request/1-3/lpadax', 'UnknownQRCodeType'],
])('%s is %s', (text, kind) => {
  expect(scanner.analysisQRCodeType(typeof text === 'function' ? text() : text)).toBe(kind)
})
