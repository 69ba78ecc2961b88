import { encodeFunctionData, parseTransaction, recoverTransactionAddress } from 'viem'
import { privateKeyToAddress } from 'viem/accounts'
import { expect, test } from 'vitest'
import { AbiLib, ERC20 } from './abi'
import { joinSignature, signingHash, signRawTx, type RawTxInfo } from './codec'
import { NorvikDAduriUtil } from './util'

// The example of EIP-155
const privateKey = new Uint8Array(32).fill(0x46)
const example: RawTxInfo = {
  nonce: '0x9',
  gasPrice: '0x4a817c800',
  gasLimit: '0x5208',
  to: `0x${'35'.repeat(20)}`,
  value: '0xde0b6b3a7640000',
  chainId: 1,
}

test('a legacy transaction is hashed and signed for its chain', () => {
  expect(signingHash(example)).toBe('0xdaf5a779ae972f972197303d7b574746c7ef83eadac0f2791ad23db92e4c8e53')
  expect(signRawTx(example, privateKey).rawTx).toBe(
    '0xf86c098504a817c800825208943535353535353535353535353535353535353535880de0b6b3a76400008025a028ef61340bd939bc2195fe537567866003e1a15d3c71ff63e1590620aa636276a067cbe9d8997f761aecb703304b3800ccf555c9f3dc64214b297fb1966a3b6d83',
  )
})

test.each([
  [1, '0x1b', 0x25n],
  [1, '0x1c', 0x26n],
  [56, '0x1b', 0x93n],
  [17000, '0x1b', 0x84f3n],
  [undefined, '0x1b', 0x1bn],
])('an outside signature on chain %s with v %s gets v %s', (chainId, v, joined) => {
  const { rawTx } = joinSignature({ ...example, chainId }, { r: '0x0012', s: '34', v })
  expect(parseTransaction(rawTx)).toMatchObject({ v: joined, r: '0x12', s: '0x34' })
})

test('signatures with short r or s stay valid', async () => {
  const from = privateKeyToAddress(`0x${'46'.repeat(32)}`)
  let short = 0
  for (let nonce = 0; nonce < 300; nonce++) {
    const { rawTx } = signRawTx({ ...example, nonce: `0x${nonce.toString(16)}` }, privateKey)
    const { r, s } = parseTransaction(rawTx)
    if (r!.length < 66 || s!.length < 66) short++
    if (nonce < 3 || r!.length < 66 || s!.length < 66)
      expect(await recoverTransactionAddress({ serializedTransaction: rawTx as `0x02${string}` })).toBe(from)
  }
  expect(short).toBeGreaterThan(0)
})

test('a transaction with a priority fee stays one', async () => {
  const { gasPrice: _, ...common } = example
  const info = { ...common, chainId: 137, type: '0x02', maxFeePerGas: '0x77359400', maxPriorityFeePerGas: '0x1' }
  const { rawTx } = signRawTx(info, privateKey)
  expect(parseTransaction(rawTx)).toMatchObject({
    type: 'eip1559',
    chainId: 137,
    maxFeePerGas: 2_000_000_000n,
    nonce: 9,
  })
  const signer = await recoverTransactionAddress({ serializedTransaction: rawTx as `0x02${string}` })
  expect(signer).toBe(privateKeyToAddress(`0x${'46'.repeat(32)}`))
})

// The examples of EIP-55, then forms that are none
test.each([
  ['0x52908400098527886E0F7030069857D2E4169EE7', true],
  ['0xde709f2102306220921060314715629080e2fb77', true],
  ['0x5aAeb6053F3E94C9b9A09f33669435E7Ef1BeAed', true],
  ['0xfB6916095ca1df60bB79Ce92cE3Ea74c37c5d359', true],
  ['0x5aaeb6053F3E94C9b9A09f33669435E7Ef1BeAed', false],
  ['0X52908400098527886E0F7030069857D2E4169EE7', false],
  ['52908400098527886e0f7030069857d2e4169ee7', false],
  ['0x52908400098527886e0f7030069857d2e4169ee', false],
])('%s is an address: %s', (address, isValid) => {
  expect(NorvikDAduriUtil.isValidatdAduriAddress(address)).toBe(isValid)
  const { toMachineAddress, toChecksumAddress } = NorvikDAduriUtil
  if (isValid && address !== address.toLowerCase()) expect(toChecksumAddress(toMachineAddress(address))).toBe(address)
})

test('a signed transaction comes apart again, and tells who signed', async () => {
  const { rawTx } = signRawTx(example, privateKey)
  const { txData, signature } = NorvikDAduriUtil.unsignRawTx(rawTx)
  expect(txData).toEqual({
    nonce: '0x09',
    gasPrice: '0x04a817c800',
    gasLimit: '0x5208',
    to: example.to,
    value: '0x0de0b6b3a7640000',
    chainId: 1,
  })
  expect(signature).toMatchObject({ v: '25' })
  expect(() => NorvikDAduriUtil.unsignRawTx('0xc6010203040506')).toThrow('too few data fields')
})

test('contract calls take amounts as text and addresses in any case', () => {
  const transfer = ERC20.find((entry) => entry.type === 'function' && entry.name === 'transfer')!
  const call = AbiLib.encodeMethod(transfer as never, [`0x${'AB'.repeat(20)}`, '1000000'])
  expect(call).toBe(`0xa9059cbb${'ab'.repeat(20).padStart(64, '0')}${'f4240'.padStart(64, '0')}`)
  expect(String(AbiLib.decodeMethod(ERC20[4], `0x${'6'.padStart(64, '0')}`)[0])).toBe('6')
})

const types = ['uint256', 'int64', 'uint8', 'bool', 'address', 'bytes', 'bytes32', 'bytes4', 'string', 'uint16[]']
const nested = [
  {
    type: 'tuple[]',
    name: 'list',
    components: [
      { type: 'string', name: 'text' },
      { type: 'uint8[2]', name: 'pair' },
    ],
  },
  { type: 'string[][2]', name: 'texts' },
  {
    type: 'tuple',
    name: 'fixed',
    components: [
      { type: 'int8', name: 'a' },
      { type: 'bool', name: 'b' },
    ],
  },
  {
    type: 'tuple',
    name: 'late',
    components: [
      { type: 'bytes', name: '' },
      { type: 'address', name: '' },
    ],
  },
]
const address = '0x5aAeb6053F3E94C9b9A09f33669435E7Ef1BeAed'
const values = [
  2n ** 256n - 1n,
  -5n,
  255,
  true,
  address,
  '0x0102',
  `0x${'ab'.repeat(32)}`,
  '0x01020304',
  'é💰'.repeat(20),
]
const deep = [
  [
    { text: 'a'.repeat(40), pair: [1, 2] },
    { text: '', pair: [3, 4] },
  ],
  [['x', ''], []],
  { a: -128, b: false },
  ['0x', address],
]
/** Numbers as text. */
const plain = (value: unknown): unknown =>
  JSON.parse(JSON.stringify(value, (_, one) => (/bigint|number/.test(typeof one) ? String(one) : one)))

test('contract calls are written and read as other software does it', () => {
  const inputs = [...types.map((type, i) => ({ type, name: `p${i}` })), ...nested]
  const entry = { type: 'function', name: 'all', stateMutability: 'view', inputs, outputs: inputs } as const
  const args = [...values, [1, 2, 3], ...deep]
  const data = encodeFunctionData({ abi: [entry], args })
  expect(AbiLib.encodeMethod(entry, args)).toBe(data)
  expect(plain(AbiLib.decodeCall(entry, data))).toEqual(plain(args))
  for (const length of [data.length - 64, 300, 12])
    expect(() => AbiLib.decodeCall(entry, data.slice(0, length))).toThrow()
})
