import { createHash, randomBytes } from 'node:crypto'
import type { Transaction } from 'ethers'
import type { Hex } from 'viem'
import { settings } from '../src/app/okuwallet/settings.ts'
import { seal } from '../test/peers/seal.ts'
import type { evmServer } from './evmServer/index.ts'
import { codeRow, page } from './page.ts'
import { failure, found } from './replies.ts'
import type { Server } from './servers.ts'

export const SHOP = '0x5409000000000000000000000000000000005409'
export const PRICE = 50_000_000_000_000_000n
const ETHEREUM = 3
const GAS = { gasPrice: '3000000000', gasLimit: '21000' }

type Fields = Record<string, string>
interface Order {
  transaction?: Transaction
  signer?: string
  sent?: Hex
}

export function checkCode(record: Record<string, unknown>): string {
  const pairs = Object.entries(record).filter(([name]) => name !== 'sign')
  const sorted = pairs.toSorted(([a], [b]) => (a < b ? -1 : 1)).map(([name, value]) => `${name}=${value}`)
  return createHash('md5')
    .update([...sorted, `key=${settings.orders.checkKey}`].join('&'))
    .digest('hex')
}

/** A payment server for Ethereum: it builds each order's transaction, joins the signature and sends it. */
export function orderServer(evm: ReturnType<typeof evmServer>) {
  const orders = new Map<string, Order>()

  function newOrder(): string {
    const id = randomBytes(32).toString('hex')
    orders.set(id, {})
    return id
  }

  const methods: Record<string, (order: Order, fields: Fields) => Promise<unknown>> = {
    async prepare_sign_business_order(order, { order_hash, address, nonce }) {
      if (order.sent) return failure('signed already', 1)
      const [{ Transaction }, client] = await Promise.all([import('ethers'), evm.client()])
      const payment = { to: SHOP, value: PRICE, nonce: Number(nonce), chainId: await client.getChainId() }
      order.transaction = Transaction.from({ type: 0, ...payment, ...GAS })
      order.signer = address!.toLowerCase()
      const record = {
        order_hash,
        rowtx_hash: order.transaction.unsignedHash,
        description: 'Green tea & a pot, for 0.05 ETH',
        chain_type: ETHEREUM,
        business_type: 'sign_hash',
        ...GAS,
      }
      return found({ ...record, sign: checkCode(record).toUpperCase() })
    },

    async signed_business_order(order, { address, r = '', s = '', v }) {
      if (order.sent) return failure('signed already', 1)
      const { transaction, signer } = order
      if (!transaction || address?.toLowerCase() !== signer) return failure('not prepared for this address')
      transaction.signature = { r, s, v: Number(v) }
      if (transaction.from?.toLowerCase() !== signer) return failure('another key has signed')
      const client = await evm.client()
      order.sent = await client.sendRawTransaction({ serializedTransaction: transaction.serialized as Hex })
      return found(order.sent)
    },

    async query_business_order_status({ sent }) {
      if (!sent) return found({ status: 0 })
      const receipt = await (await evm.client()).getTransactionReceipt({ hash: sent }).catch(() => null)
      if (!receipt) return found({ status: 2 })
      return found({
        status: receipt.status === 'success' ? 5 : 6,
        contract_name: 'Tea shop',
        contract_address: SHOP,
      })
    },
  }

  const handle: Server = async (path, fields, { host }) => {
    if (path.length < 2) {
      const callback_url = `http://${host}/orders/api`
      const code = { business_type: 'sign_hash', order_hash: newOrder(), chain_type: ETHEREUM, callback_url }
      return page(
        'A payment server',
        `<ul>${codeRow('A new order', seal(JSON.stringify(code), settings.codes.payment))}</ul>`,
      )
    }
    if (path !== '/api') return undefined
    const { method = '', order_hash = '', sign } = fields
    if (sign?.toLowerCase() !== checkCode(fields)) return failure('wrong check code', 403)
    if (!Object.hasOwn(methods, method)) return failure('unknown method')
    const order = orders.get(order_hash)
    if (!order) return method === 'query_business_order_status' ? found({ status: -1 }) : failure('no such order', 404)
    return methods[method]!(order, fields).catch((error: Error) => failure(error.message))
  }
  return { handle, newOrder }
}
