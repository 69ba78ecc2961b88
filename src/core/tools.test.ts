import { Buffer } from 'node:buffer'
import { createDecipheriv, scryptSync } from 'node:crypto'
import { expect, test } from 'vitest'
import { HOUR } from './spans'
import { isRecent, Tools } from './tools'

const latin = (hex: string) => String.fromCharCode(...Tools.hexToBytes(hex))
const cbcKey = latin('06a9214036b8a15b512e03d534120006')
const cbcIv = { iv: latin('3dafba429d9eb430b422da802c9fac41') }

test.each([
  ['AES-CBC, RFC 3602', Tools.AESEncrypt_CBC('Single block msg', cbcKey, cbcIv), /^41N3nBB5rrgnCJQtvncY/],
  // Made by another library, as the exchange service expects it
  [
    'AES-ECB',
    Tools.AESEncrypt_ECB('{"map_type":"oku"}', '5f38990bce70f1c2b9762297ea0ef26c'),
    /^cM950G58HLPRc173zglb3Yx7FIAm9Xa78EQBU7jgkoY=$/,
  ],
  ['Keccak-256', Tools.toHash(''), /^c5d2460186f7233c927e7db2dcc703c0e500b653ca82273b7bfad8045d85a470$/],
  ['an ERC-20 selector', Tools.toHash('transfer(address,uint256)'), /^a9059cbb/],
  ['MD5, RFC 1321', Tools.MD5('message digest'), /^f96b697d7cb7938d525a2f31aaf161d0$/],
])('%s', (_name, result, expected) => expect(result).toMatch(expected))

test('a text under a password opens with it alone, in other software too', () => {
  const sealed = Tools.AESEncrypt('twelve words', 'pässword')
  const data = Buffer.from(sealed, 'base64')
  const [salt, nonce] = [data.subarray(1, 17), data.subarray(17, 29)]
  const key = scryptSync('pässword', salt, 32, { N: 2 ** data[0]!, r: 8, p: 1, maxmem: 2 ** 26 })
  const opened = createDecipheriv('aes-256-gcm', key, nonce).setAuthTag(data.subarray(-16))
  expect(data[0]).toBe(15)
  expect(opened.update(data.subarray(29, -16), undefined, 'utf8') + opened.final('utf8')).toBe('twelve words')

  expect(Tools.AESDecrypt(sealed, 'pa\u0308ssword')).toBe('twelve words') // as another keyboard types it
  expect(Tools.AESDecrypt(sealed, 'password')).toBe('')
  Tools.AESEncrypt('other words', 'pässword') // of a second wallet, whose salt is another one
  expect(Tools.AESDecrypt(sealed, 'pässword')).toBe('twelve words')
  expect(Tools.AESDecrypt(sealed.replace(/.{5}$/, 'AAAA='), 'pässword')).toBe('')
  expect(Tools.AESDecrypt('', 'pässword')).toBe('')
  expect(Tools.AESDecrypt(Tools.AESEncrypt('line', Tools.keyOf('a')), Tools.keyOf('b'))).toBe('')
})

test('no two texts share a nonce, and no two passwords a salt', () => {
  const sealed = ['a', 'a', 'b'].map((password) => Buffer.from(Tools.AESEncrypt('twelve words', password), 'base64'))
  expect(new Set(sealed.map((data) => data.toString('hex', 17, 29))).size).toBe(3)
  expect(new Set(sealed.map((data) => data.toString('hex', 1, 17))).size).toBe(2)
})

test('a new text is stretched as the build says, however weak the one that was read before', () => {
  const weak = Buffer.concat([Buffer.of(1), Buffer.alloc(80)]).toString('base64')
  Tools.AESDecrypt(weak, 'password')
  expect(Buffer.from(Tools.AESEncrypt('twelve words', 'password'), 'base64')[0]).toBe(15)
})

test('a text that asks for more memory than a phone has is refused at once', () => {
  const greedy = Buffer.concat([Buffer.of(40), Buffer.alloc(80)]).toString('base64')
  expect(Tools.AESDecrypt(greedy, 'password')).toBe('')
})

const address = '0x9858EfFD232B4033E47d90003D41EC34EcaEda94'
test.each<[unknown, unknown]>([
  [Tools.isSameAddress(address, address.slice(2).toLowerCase()), true],
  [Tools.isSameAddress('', ''), false],
  [Tools.isSameAddress(null, address), false],
  [Tools.addHexHeader('0x12'), '0x12'],
  [Tools.removeHexHeader('12'), '12'],
  [
    Tools.numberToHexStr('115792089237316195423570985008687907853269984665640564039457584007913129639935'),
    'f'.repeat(64),
  ],
  [Tools.isSameNumber('0xff', '255'), true],
  [Tools.isSameNumber('token', '255'), false],
  [Tools.miniToDefaultDecimal('1', 18), '0.000000000000000001'],
  [Tools.toFixWithoutZero('12.34999', 4, 2), '12.3499'],
  [Tools.toFixWithoutZero('12', 4, 2), '12.00'],
  [Tools.JSONParse('bitcoin:1LqB'), null],
  [Tools.JSONParse(undefined), null],
  [Tools.isJsonString(''), false],
  [Tools.splitVersion('1.2.3'), { bigNum: 1, smallNum: 2, debugNum: 3 }],
  [Tools.splitVersion(null).bigNum, 0],
  [Tools.compareVersion('1.10.0', '1.9.9') > 0, true],
  [Tools.ellipsizeStrMiddle(address, 10, 8), '0x9858EfFD...EcaEda94'],
  [Tools.ellipsizeStrMiddle('abcdef', 3, 0), 'abc...'],
  [Tools.ellipsizeStrMiddle('abcdef', 3, 3), 'abcdef'],
  [Tools.fileNameOfUrl('https://host/dir/a.png'), 'a.png'],
  [Tools.WalletTestingID('0abc'), 0],
  [Tools.WalletTestingID('msa:abc'), 0],
  [Tools.WalletTestingID('1abc') === 0, false],
])('%j is %j', (result, expected) => expect(result).toEqual(expected))

test('a date formatted as a day comes back as the start of that day', () => {
  const day = Tools.SimpleDateFormat('yyyy-MM-dd')
  expect(day.parse(day.format(new Date(2026, 1, 28, 23, 59)))).toEqual(new Date(2026, 1, 28))
})

test('nothing is recent that was noted before the clock went back', () => {
  const now = Date.now()
  expect([now - 50, now - 5000, now + HOUR].map((time) => isRecent(time, 1000))).toEqual([true, false, false])
})
