import { AppConfig, BlockchainDef, RedEvave } from '@core/globals'
import { openWorld } from '@test/world'
import { expect, onTestFinished, test, vi } from 'vitest'
import { listen, type Server } from '../../../../dev/servers.ts'
import { QRPaymentHashSigOrder, QRPaymentHashSigOrderStatus } from './QRPaymentHashSigOrder'

const Address = '0x9858effd232b4033e47d90003d41ec34ecaeda94'
const hash = `0x${'fe'.repeat(32)}`
const [r, s] = ['a'.repeat(64), 'b'.repeat(64)]

test('a signed order is handed in, followed and found again in its wallet', async () => {
  const server = vi
    .fn<Server>(() => ({ code: 200, data: { status: 5 } }))
    .mockReturnValueOnce({ code: 1 })
    .mockReturnValueOnce({ code: 200, data: hash })
  const { url, close } = await listen({ '/orders': server })
  onTestFinished(close)
  await openWorld()
  AppConfig.Settings.orders.hosts = [url]
  const tokenList = [{ Name: 'Ethereum ETH', Address }]
  const wallet = await RedEvave.WalletMgr.createOBWallet({ name: 'Shop', tokenList })
  const source = { OrderID: 'order-1', RawHash: '0x12', BelongToChain: 'Ethereum', WalletID: wallet.WalletID, Time: 5 }
  const order = new QRPaymentHashSigOrder({ ...source, OrderServer: `${url}/orders`, SignRSV: `0x${r}${s}1b` })
  expect(order.Sig).toEqual({ R: `0x${r}`, S: `0x${s}`, V: '0x1b' })
  expect([order.SignerAddress, order.RunInNetwork]).toEqual([Address, wallet.EthNetwork])
  await expect(order.submitOrder()).rejects.toThrow('This order is signed already')
  expect(new QRPaymentHashSigOrder().loadFromDataBase('order-1')).toBe(false)
  expect(await order.submitOrder()).toBe(hash)
  expect(order.OrderStatus).toBe(QRPaymentHashSigOrderStatus.CreateTx)
  wallet.saveSigHashOrder(order)

  await order.updateOrderStatus()
  expect(await order.updateOrderStatus()).toBe(order)
  expect(server).toHaveBeenCalledTimes(3) // the second refresh is answered from memory
  expect(order.updateOrderTransactionByInfo({ Hash: '0xother' })).toBeInstanceOf(Error)

  const again = new QRPaymentHashSigOrder()
  expect(again.loadFromDataBase('order-1')).toBe(true)
  expect(again).toMatchObject({ OrderStatus: 4, TxStatus: BlockchainDef.TX_RECEIPT_STATUS.ACCEPT, Time: 5 })
  expect(QRPaymentHashSigOrder.orderStatusToString(4)).toBe('Payment completed')
  expect(QRPaymentHashSigOrder.orderStatusToString(7)).toBe('7')

  await RedEvave.WalletMgr.deleteWalletAccount(wallet)
  await RedEvave.WalletMgr.sweep()
  expect(new QRPaymentHashSigOrder().loadFromDataBase('order-1')).toBe(false)
})
