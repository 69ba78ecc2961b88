import { createDecipheriv } from 'node:crypto'
import { settings } from '@app/okuwallet/settings'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { seal } from '@test/peers/seal'
import { openWorld } from '@test/world'
import { beforeAll, expect, test } from 'vitest'
import type { Receipt } from './payment'
import { QRPaymentManager } from './QRPaymentManager'

beforeAll(() => openWorld())
const manager = new QRPaymentManager()
const { Codec } = manager

const { payment } = settings.codes
const ETH = '0x9858EfFD232B4033E47d90003D41EC34EcaEda94'

/** As another reader opens it. */
function unseal(code: string): unknown {
  const q = (code.length - 12) / 4
  const at = [q, 2 * q + 4, 3 * q + 8]
  const key = payment.prefix + at.map((start) => code.slice(start, start + 4)).join('') + payment.suffix
  const text = code.slice(0, q) + code.slice(q + 4, at[1]) + code.slice(at[1]! + 4, at[2]) + code.slice(at[2]! + 4)
  const decipher = createDecipheriv('aes-192-ecb', key, null)
  return JSON.parse(decipher.update(text, 'base64', 'utf8') + decipher.final('utf8'))
}

test('a receipt is written for chains with a code and addresses of that chain', () => {
  const receipt: Receipt = { BelongToChain: 'Ethereum', ToAddress: ETH, Amount: '1500000000000000000' }
  const codes = [1, 2].map(() => Codec.encodeReceiptQRCode({ ...receipt, KeyType: 0 })!)
  expect(new Set(codes).size).toBe(2)
  const d = { chain: 'eth', to: ETH, val: '1500000000000000000', ktype: 0 }
  expect(codes.map(unseal)).toEqual([1, 2].map(() => ({ v: 1, f: 'tx', d })))
  expect(manager.decodeQRString(codes[0])).toEqual({ function: 'tx', tx: receipt })
  expect(Codec.encodeReceiptQRCode({ ...receipt, ToAddress: ETH.slice(0, -1) })).toBeNull()
  expect(Codec.encodeReceiptQRCode({ ...receipt, BelongToChain: null })).toBeNull()
})

const d = { chain: 'btc', to: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA' }
const tx = { BelongToChain: 'Bitcoin', ToAddress: d.to }
const order = { business_type: 'sign_hash', order_hash: '0xab12' }
test.each<[string, unknown]>([
  [JSON.stringify({ f: 'tx', d }), { function: 'tx', tx }],
  [JSON.stringify({ f: 'tx', d: { ...d, proid: { valueOf: 1, toString: 1 } } }), null],
  [JSON.stringify({ f: 'tx', d: { ...d, cAddr: {} } }), null],
  [JSON.stringify({ ...order, callback_url: {} }), null],
  ['{"f":"tx","d":{"chain":"btc","to":"1LqB","val":12345678901234567891}}', { tx: { Amount: '12345678901234567891' } }],
  [JSON.stringify({ f: 'tx', d: { ...d, val: 0, proid: 31, ktype: 274 } }), { tx: { PropertyID: 31, KeyType: 274 } }],
  [
    JSON.stringify({ f: 'tx', d: { ...d, feedback: { id: '7', url: 'https://shop' } } }),
    { tx: { ...tx, SendFeedback: { OrderID: '7', Url: 'https://shop' } } },
  ],
  [JSON.stringify({ f: 'tx', d: { ...d, chain: 'new chain' }, ...order }), { tx: { BelongToChain: null } }],
  [JSON.stringify({ f: 'tx', d: { ...d, val: '1.5' } }), null],
  [JSON.stringify({ f: 'tx', d: { ...d, val: -5 } }), null],
  [JSON.stringify({ f: 'tx', data: 'in the wrong place' }), null],
  [JSON.stringify({ ...order, chain_type: 0 }), { OrderID: '0xab12', BelongToChain: 'DARUViduv' }],
  [JSON.stringify({ ...order, chain_type: 1 }), { BelongToChain: null }],
  [JSON.stringify({ ...order, chain_type: 3, callback_url: 'https://a' }), { OrderServer: 'https://a' }],
  [JSON.stringify({ f: 'sig', o: '0'.repeat(64) }), null],
  ['"a text that is no record at all"', null],
])('the code of %s', (plain, decoded) => {
  if (decoded) expect(manager.decodeQRString(seal(plain, payment))).toMatchObject(decoded)
  else expect(manager.decodeQRString(seal(plain, payment))).toBeNull()
})

const coin = (Name: string, BelongToChain: string, fields: object = {}) => ({ Name, BelongToChain, ...fields })
const held = [
  coin('Bitcoin BTC', 'Bitcoin'),
  coin('Omni Token', 'Bitcoin', { PropertyID: 31 }),
  coin('BTC20 Token', 'Bitcoin', { InscriptionId: 'b61b0172' }),
  coin('Ethereum ETH', 'Ethereum'),
  coin('EthereumERC20TOKEN', 'Ethereum', { ContractAddress: '0xdac1' }),
  coin('ZUL-OKUChain ZUL-OKUCoin', 'ZUL-OKUChain', { isOKUChainToken: true, KeyType: 262 }),
  coin('ZUL-OKUChain ZUL-OKUCoin', 'ZUL-OKUChain', { isOKUChainToken: true, KeyType: 274 }),
  coin('EthereumPoW ERC20', 'EthereumPoW', { ContractAddress: '0xdac1' }),
]

test('bitcoins of several keys pay no request for a token', () => {
  const wallet = new HDWallet()
  const shared = coin('MultiSigBTC', 'Bitcoin') as unknown as BlockChainCoin
  wallet.HoldingChainCoin = [shared]
  const receipt: Receipt = { BelongToChain: 'Bitcoin', ToAddress: 'x' }
  const payers = (token: Partial<Receipt>) =>
    manager.paymentMultiKeyTokenForReceiptCode(wallet, { ...receipt, ...token })
  expect(payers({})).toEqual([shared])
  expect([payers({ PropertyID: 31 }), payers({ InscriptionId: 'b61b0172' })]).toEqual([null, null])
})

test.each<[Partial<Receipt>, number | null]>([
  [{ BelongToChain: 'Bitcoin' }, 0],
  [{ BelongToChain: 'Bitcoin', PropertyID: 31 }, 1],
  [{ BelongToChain: 'Bitcoin', PropertyID: 32 }, null],
  [{ BelongToChain: 'Bitcoin', InscriptionId: 'b61b0172' }, 2],
  [{ BelongToChain: 'Ethereum' }, 3],
  [{ BelongToChain: 'Ethereum', ContractAddress: '0xdac1' }, 4],
  [{ BelongToChain: 'Ethereum', ContractAddress: '0xDAC1' }, null],
  [{ BelongToChain: 'ZUL-OKUChain' }, 5],
  [{ BelongToChain: 'EthereumPoW', ContractAddress: '0xdac1' }, 7],
  [{ BelongToChain: 'Tron' }, null],
  [{ BelongToChain: null }, null],
])('%j is paid with coin %j', (receipt, index) => {
  const wallet = new HDWallet()
  wallet.HoldingChainCoin = held as unknown as BlockChainCoin[]
  const paying = manager.paymentTokenForReceiptCode(wallet, { BelongToChain: null, ToAddress: 'x', ...receipt })
  expect(paying && held.indexOf(paying as never)).toBe(index)
})
