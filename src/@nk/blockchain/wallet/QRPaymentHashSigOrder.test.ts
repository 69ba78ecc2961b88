import { BlockchainDef, QRScanMgr, RedEvave } from '@core/globals'
import { openWorld } from '@test/world'
import { expect, test, vi } from 'vitest'
import { type PaymentOrderClient, QRPaymentHashSigOrder, QRPaymentHashSigOrderStatus } from './QRPaymentHashSigOrder'

const Address = '0x9858effd232b4033e47d90003d41ec34ecaeda94'
const [r, s] = ['a'.repeat(64), 'b'.repeat(64)]

test('a signed order is handed in, followed and found again in its wallet', async () => {
  await openWorld()
  const tokenList = [{ Name: 'Ethereum ETH', Address }]
  const wallet = await RedEvave.WalletMgr.createOBWallet({ name: 'Shop', tokenList })
  const source = { OrderID: 'order-1', RawHash: '0x12', BelongToChain: 'Ethereum', WalletID: wallet.WalletID, Time: 5 }
  const order = new QRPaymentHashSigOrder({ ...source, SignRSV: `0x${r}${s}1b` })
  expect(order.Sig).toEqual({ R: `0x${r}`, S: `0x${s}`, V: '0x1b' })
  expect([order.SignerAddress, order.RunInNetwork]).toEqual([Address, wallet.EthNetwork])
  await expect(order.submitOrder()).rejects.toThrow('Mgr network invalid!')

  const client: PaymentOrderClient = {
    checkoutOrder: async () => null,
    submitSignOrder: vi
      .fn<PaymentOrderClient['submitSignOrder']>((_, callback) => callback({ error: false, data: '0xfeed' }))
      .mockImplementationOnce((_, callback) => callback({ error: true, message: 'signed already' })),
    queryOrderStatus: vi.fn((asked: QRPaymentHashSigOrder, callback) => {
      asked.OrderStatus = QRPaymentHashSigOrderStatus.OrderTxRunSuccess
      callback({ error: false, data: {} })
    }),
  }
  Object.assign(QRScanMgr.PaymentQRManager, { NetworkMgr: client })
  await expect(order.submitOrder()).rejects.toThrow('signed already')
  expect(new QRPaymentHashSigOrder().loadFromDataBase('order-1')).toBe(false)
  expect(await order.submitOrder()).toBe('0xfeed')
  expect(order.OrderStatus).toBe(QRPaymentHashSigOrderStatus.CreateTx)
  wallet.saveSigHashOrder(order)

  await order.updateOrderStatus()
  expect(await order.updateOrderStatus()).toBe(order)
  expect(client.queryOrderStatus).toHaveBeenCalledTimes(1)
  expect(order.updateOrderTransactionByInfo({ Hash: '0xother' })).toBeInstanceOf(Error)

  const again = new QRPaymentHashSigOrder()
  expect(again.loadFromDataBase('order-1')).toBe(true)
  expect(again).toMatchObject({ OrderStatus: 4, TxStatus: BlockchainDef.TX_RECEIPT_STATUS.PENDING, Time: 5 })
  expect(QRPaymentHashSigOrder.orderStatusToString(4)).toBe('Payment completed')
  expect(QRPaymentHashSigOrder.orderStatusToString(7)).toBe('7')

  await RedEvave.WalletMgr.deleteWalletAccount(wallet)
  expect(new QRPaymentHashSigOrder().loadFromDataBase('order-1')).toBe(false)
})
