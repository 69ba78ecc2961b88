import { type Fields, fieldsOf, isFields, textOf } from '@core/fields'
import { _t, AppConfig, BlockchainDef } from '@core/globals'
import { type HttpReply, HttpRequestBase } from '@core/httpRequest'
import { Tools } from '@core/tools'
import { UncertainError } from '@nk/blockchain/model'
import {
  QRPaymentHashSigOrder,
  QRPaymentHashSigOrderStatus as STATUS,
} from '@nk/blockchain/wallet/QRPaymentHashSigOrder'
import { QRPaymentCodec } from './payment'

interface OrderReference {
  readonly OrderID: string | null
  readonly BelongToChain: string | null
  readonly OrderServer?: string | null
}

const [SUCCESS, HAD_SIGNED] = [200, 1]

/** By the server's number. Any other, and a number written as text, means that it knows no such order. */
const statuses = new Map<unknown, number>([
  [0, STATUS.NotSig],
  [1, STATUS.HadSig],
  [2, STATUS.CreateTx],
  [3, STATUS.CreateTx], // carried out, not yet confirmed
  [4, STATUS.InvalidTxHash],
  [5, STATUS.OrderTxRunSuccess],
  [6, STATUS.OrderTxRunFail],
])

/**
 * Where all calls of an order go: to the server that it names, else to its chain's. Null unless the deployment names it too:
 * nobody can tell what a bare hash does, so a stranger's could take all that its signer has.
 */
export function orderServerOf({ OrderServer, BelongToChain }: OrderReference): URL | null {
  const { servers, hosts } = AppConfig.Settings.orders
  const { RUDA, JX, YChain } = servers
  const { CHAIN_NAME } = BlockchainDef
  const defaults = new Map<string | null, string>([
    [CHAIN_NAME.DARUViduv, RUDA && `https://${RUDA}:886/rudaBrowserApi/rudaBrowserApi`],
    [CHAIN_NAME.VEZavov, JX && `https://${JX}/jxcBrowserApi/jxcBrowserApi`],
    [CHAIN_NAME.YChain, YChain && `http://${YChain}:8080/ychBrowserApi/api`],
  ])
  const url = URL.parse(OrderServer || defaults.get(BelongToChain) || '')
  const known = [...hosts, ...defaults.values()].map((server) => URL.parse(server)?.origin)
  // All other schemes share the origin "null"
  return url && /^https?:$/.test(url.protocol) && known.includes(url.origin) ? url : null
}

/** Made of the plain values, whatever the body's encoding does to them. */
function checkCodeOfNetworkInfo(record: Fields): string {
  const names = Object.keys(record).filter((name) => name !== 'sign')
  const pairs = names.toSorted().map((name) => `${name}=${String(record[name])}&`)
  return Tools.MD5(`${pairs.join('')}key=${AppConfig.Settings.orders.checkKey}`)
}
const verifyNetworkInfo = (record: Fields) =>
  Tools.compareIgnoreCase(textOf(record.sign), checkCodeOfNetworkInfo(record))

const INVALID = 'get invalid data from server.'
function invalid(): never {
  throw new Error(INVALID)
}
const whole = (value: unknown) =>
  value && (/^(\d{1,40}|0x[0-9a-f]{1,32})$/i.test(String(value)) ? BigInt(String(value)).toString() : invalid())

/** Null when the record is no order to sign a hash. */
function decodePaymentServerOrderData(record: Fields, asked: OrderReference): QRPaymentHashSigOrder | null {
  if (record.business_type !== 'sign_hash') return null
  const order = new QRPaymentHashSigOrder({
    OrderID: textOf(record.order_hash),
    RawHash: textOf(record.rowtx_hash),
    Descript: textOf(record.description),
    BelongToChain: QRPaymentCodec.chainNameOfChainTypeCode(record.chain_type) ?? '',
    GasPrice: String(whole(record.gasPrice) || ''),
    GasLimit: String(whole(record.gasLimit) || ''),
    OrderServer: textOf(record.callback_url) || asked.OrderServer,
  })
  if (!orderServerOf(order)) throw new Error(_t('QRPaymentPage.unknownServer'))
  return /^(0x)?[0-9a-f]{64}$/i.test(order.RawHash ?? '') ? order : invalid()
}

/** The client of servers that build a transaction, have its hash signed, and send it. */
export class QRPaymentNetwork extends HttpRequestBase {
  /** Only listed servers get a signature. */
  protected override readonly redirect = 'error'

  private async call(order: OrderReference, method: string, further: Fields) {
    const url = orderServerOf(order)?.href
    if (!url) throw new Error('get no order server')
    const fields = { method, order_hash: order.OrderID, ...further }
    const data = { ...fields, sign: checkCodeOfNetworkInfo(fields) }
    const reply = await new Promise<HttpReply>((callback) => this.pushRequest({ model: 'POST', url, data, callback }))
    if (reply.error) throw new (reply.isUncertain ? UncertainError : Error)(reply.msg)
    const answer = fieldsOf(reply.data)
    if (typeof answer.code !== 'number') throw new UncertainError(INVALID)
    return { code: answer.code, message: textOf(answer.message), data: answer.data }
  }

  /** What the signer is to sign; null when the order asks for something else. */
  async checkoutOrder(order: OrderReference, signer: { readonly Address: string | null; readonly Nonce?: number }) {
    const fields = { address: signer.Address, nonce: signer.Nonce ?? 0 }
    const { code, message, data } = await this.call(order, 'prepare_sign_business_order', fields)
    if (code === HAD_SIGNED) throw new Error(_t('QRPaymentPage.orderHadSigned'))
    if (code !== SUCCESS) throw new Error(message ? `error: ${message} (code:${code})` : `error code: ${code})`)
    if (!isFields(data) || !verifyNetworkInfo(data)) invalid()
    if (data.order_hash !== order.OrderID) throw new Error('get different order data from server.')
    const found = decodePaymentServerOrderData(data, order)
    if (found) found.Nonce = signer.Nonce
    return found
  }

  /** Resolves with the hash of the order's transaction. */
  async submitSignOrder(order: QRPaymentHashSigOrder): Promise<string> {
    const { SignerAddress: address, Sig } = order
    if (!address || !Sig) throw new Error(_t('QRPaymentPage.orderStatus_noSig'))
    const { code, data } = await this.call(order, 'signed_business_order', { address, r: Sig.R, s: Sig.S, v: Sig.V })
    if (code === HAD_SIGNED) throw new Error(_t('QRPaymentPage.orderHadSigned'))
    if (code !== SUCCESS) throw new Error(`server error code: ${code}`)
    // The server has the signature, whatever else it says: the order must be followed
    return /^(0x)?[0-9a-f]{64}$/i.test(textOf(data)) ? textOf(data) : ''
  }

  /** Sets the order's status; storing it is the caller's. */
  async queryOrderStatus(order: QRPaymentHashSigOrder): Promise<object> {
    const { code, message, data } = await this.call(order, 'query_business_order_status', { type: 1 })
    if (code !== SUCCESS) throw new Error(`Error: ${message} (code${code})`)
    if (!isFields(data)) invalid()
    const status = statuses.get(data.status)
    // Servers forget old orders. One with a transaction would read as if nothing had been paid
    if (status === undefined && order.TxHash) return data
    const { ACCEPT, PENDING } = BlockchainDef.TX_RECEIPT_STATUS
    order.OrderStatus = status ?? STATUS.HaveNoOrderHash
    order.TxStatus = order.isFinished ? ACCEPT : PENDING
    order.ExtraData = data
    return data
  }
}
