import { SigningKey } from 'ethers'
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { AppConfig, QRScanMgr, RedEvave } from '@core/globals'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import { coldDevice } from '@test/peers/coldDevice'
import { openWorld } from '@test/world'
import { evmServer } from '../../../dev/evmServer/index.ts'
import { checkCode, orderServer, PRICE, SHOP } from '../../../dev/orderServer.ts'
import { listen, type Server } from '../../../dev/servers.ts'
import { orderServerOf, type QRPaymentNetwork } from './QRPaymentNetwork'

const evm = evmServer()
const server = orderServer(evm)
const { addresses, keys } = coldDevice(2)

interface Reply {
  code: number
  message?: string
  data: Record<string, unknown>
}
/** Stands between the client and the server. */
let tamper: (reply: Reply) => unknown
let client: QRPaymentNetwork
let body: string
let OrderServer: string
let WalletID: string

const between: Server = async (...request) => {
  body = String(request[3])
  return tamper((await server.handle(...request)) as Reply)
}

beforeAll(async () => {
  const { url, close } = await listen({ '/orders': between })
  OrderServer = `${url}/orders/api`
  await openWorld()
  Object.assign(AppConfig.Settings.orders, { hosts: [url, 'https://other.example'] })
  client = await QRScanMgr.PaymentQRManager.loadNetworkMgr()
  client.RequestInterval = 0
  const tokenList = [{ Name: 'Ethereum ETH', Address: addresses.ETH }]
  ;({ WalletID } = await RedEvave.WalletMgr.createOBWallet({ name: 'Buyer', tokenList }))
  await evm.pay(addresses.ETH)
  return async () => {
    close()
    await evm.close()
  }
})
beforeEach(() => void (tamper = (reply) => reply))

async function checkout(OrderID = server.newOrder(), named = OrderServer) {
  const reference = { OrderID, BelongToChain: 'Ethereum', OrderServer: named }
  const order = await QRScanMgr.PaymentQRManager.checkoutOrderInfoWithID(reference, {
    Address: addresses.ETH,
    Nonce: 0,
  })
  return order && Object.assign(order, { WalletID })
}
const names = () => [...new URLSearchParams(body).keys()].join()

test('an order is prepared, signed, sent and mined', async () => {
  const order = (await checkout())!
  expect(names()).toBe('method,order_hash,address,nonce,sign')
  expect(order).toMatchObject({ BelongToChain: 'Ethereum', OrderServer, GasLimit: '21000', OrderStatus: 0 })

  order.takeSignature(new SigningKey(keys.BTC).sign(order.RawHash!).serialized)
  await expect(order.submitOrder()).rejects.toThrow('server error code: 500')
  order.takeSignature(new SigningKey(keys.ETH).sign(order.RawHash!).serialized)
  const { Nonce } = order.SignerToken as NorvikDAduriMainToken
  const hash = await order.submitOrder()
  expect(names()).toBe('method,order_hash,address,r,s,v,sign')
  // The server may send it later: the next payment goes behind it
  expect([Nonce, (order.SignerToken as NorvikDAduriMainToken).Nonce]).toEqual([0, 1])
  await client.queryOrderStatus(order)
  expect([order.OrderStatus, order.TxStatus]).toEqual([2, 0])
  await evm.mine()
  await client.queryOrderStatus(order)
  expect(order).toMatchObject({ OrderStatus: 4, TxStatus: 1, ExtraData: { contract_address: SHOP } })
  const mined = await (await evm.client()).getTransaction({ hash: hash as `0x${string}` })
  expect(mined).toMatchObject({ from: addresses.ETH, to: SHOP, value: PRICE })

  await expect(order.submitOrder()).rejects.toThrow('This order is signed already')
  await expect(checkout(order.OrderID!)).rejects.toThrow('This order is signed already')

  tamper = () => ({ code: 200, data: { status: -1 } }) // it keeps no old orders
  await client.queryOrderStatus(order)
  expect(order).toMatchObject({ OrderStatus: 4, TxStatus: 1, ExtraData: { contract_address: SHOP } })
})

const changed = (reply: Reply, fields: object) => ({ ...reply, data: { ...reply.data, ...fields } })
function resigned(reply: Reply, fields: object) {
  const next = changed(reply, fields)
  return changed(next, { sign: checkCode(next.data) })
}
const INVALID = 'get invalid data from server.'
const UNKNOWN = 'This app does not know the order’s server, so nothing is signed.'

test.each<[string, (reply: Reply) => unknown, string]>([
  ['a forged hash', (reply) => changed(reply, { rowtx_hash: 'ab'.repeat(32) }), INVALID],
  ['an added field', (reply) => changed(reply, { callback_url: 'https://other.example' }), INVALID],
  ['no check code', (reply) => changed(reply, { sign: undefined }), INVALID],
  [
    'another order',
    (reply) => resigned(reply, { order_hash: String(reply.data.order_hash).toUpperCase() }),
    'get different order data from server.',
  ],
  ['a hash that is none', (reply) => resigned(reply, { rowtx_hash: '0x12' }), INVALID],
  ['a price that is no number', (reply) => resigned(reply, { gasPrice: '1e999999' }), INVALID],
  ['a server that is no web address', (reply) => resigned(reply, { callback_url: 'data:,{}' }), UNKNOWN],
  ['a stranger’s server', (reply) => resigned(reply, { callback_url: 'https://thief.example/api' }), UNKNOWN],
  ['no envelope', () => [], INVALID],
  ['a refusal', () => ({ code: 500, message: 'closed' }), 'error: closed (code:500)'],
  ['a refusal without words', () => ({ code: 500 }), 'error code: 500)'],
])('a reply with %s is refused', async (_, change, message) => {
  tamper = change
  await expect(checkout()).rejects.toThrow(new Error(message))
})

test('a known server can’t send on to a stranger’s', async () => {
  const stranger = vi.fn()
  const { url, close } = await listen({ '/api': stranger })
  onTestFinished(close)
  tamper = () => new Response(null, { status: 307, headers: { location: `${url}/api` } })
  await expect(checkout()).rejects.toThrow()
  expect(stranger).not.toHaveBeenCalled()
})

test('an order may name another server than its code: that one gets the signature', async () => {
  tamper = (reply) => resigned(reply, { callback_url: 'https://other.example/api' })
  expect(orderServerOf((await checkout())!)?.host).toBe('other.example')
})

test('a record of another business is no order; the server refuses a client with another key', async () => {
  tamper = (reply) => resigned(reply, { business_type: 'other', paid: false, note: null })
  expect(await checkout()).toBeNull()
  tamper = (reply) => reply
  const orders = { ...AppConfig.Settings.orders, checkKey: 'a'.repeat(32) }
  const settings = vi.spyOn(AppConfig, 'Settings', 'get').mockReturnValue({ ...AppConfig.Settings, orders })
  await expect(checkout()).rejects.toThrow('wrong check code')
  settings.mockRestore()
})

test('the status counts only as a number; a failed question leaves the order as it was', async () => {
  const order = (await checkout())!
  const seen = []
  for (const status of [1, 3, 4, 6, '5', 7, 5]) {
    tamper = () => ({ code: 200, data: { status } })
    await client.queryOrderStatus(order)
    seen.push([order.OrderStatus, order.TxStatus])
  }
  expect(seen).toEqual([
    [1, 0],
    [2, 0],
    [-3, 0],
    [-4, 1],
    [-2, 0],
    [-2, 0],
    [4, 1],
  ])
  tamper = () => ({ code: 1, message: 'busy' })
  await expect(client.queryOrderStatus(order)).rejects.toThrow('Error: busy (code1)')
  tamper = () => ({ code: 200 })
  await expect(client.queryOrderStatus(order)).rejects.toThrow(INVALID)
  expect(order.OrderStatus).toBe(4)
})

test('only a server that the deployment names is asked what to sign, and gets a signature', async () => {
  const { orders } = AppConfig.Settings
  const order = (await checkout())!
  order.takeSignature(new SigningKey(keys.ETH).sign(order.RawHash!).serialized)
  const { hosts } = orders
  onTestFinished(() => void Object.assign(orders, { hosts }))
  body = ''
  orders.hosts = ['https://shop.example', 'thief.example:8443'] // the second one lacks its scheme
  for (const named of [
    OrderServer,
    'https://thief.example/https://shop.example',
    'https://shop.example@thief.example/api',
    'https://shop.example.thief.example/api',
    'https://shop.example:8443/api',
    'http://shop.example/api',
    'thief.example:8443',
  ])
    await expect(checkout('7', named), named).rejects.toThrow('get no order server')
  await expect(order.submitOrder()).rejects.toThrow('get no order server')
  await expect(client.queryOrderStatus(order)).rejects.toThrow('get no order server')
  expect(body).toBe('')
  expect(orderServerOf({ ...order, OrderServer: 'https://SHOP.example:443/api' })?.href).toBe(
    'https://shop.example/api',
  )
})

const serverOf = (BelongToChain: string) => orderServerOf({ OrderID: 'o', BelongToChain })?.href

test('without a server of its own an order goes to that of its chain, if the build names one', async () => {
  Object.assign(AppConfig.Settings.orders.servers, { RUDA: 'kep.example' })
  expect(['DARUViduv', 'VEZavov', 'Ethereum'].map(serverOf)).toEqual([
    'https://kep.example:886/rudaBrowserApi/rudaBrowserApi',
    undefined,
    undefined,
  ])
  const asked = QRScanMgr.PaymentQRManager.checkoutOrderInfoWithID(
    { OrderID: 'o', BelongToChain: 'Ethereum' },
    { Address: '' },
  )
  await expect(asked).rejects.toThrow('get no order server')
})
