import { BaseError } from 'viem'
import { BANK, type Chains, desksOf } from './exchangeChains.ts'
import { decipher, isSame, type Offer, type Order, OrderBook, recordOf, refuse, STATUS } from './exchangeOrders.ts'
import { families, type Family, pairs } from './exchangePairs.ts'
import type { Server } from './servers.ts'

// The exchange service. Every request is a form whose first field is `method`; every reply is
// {code, error, message, data}, with `error` "NO" after a success. Three methods serve all pairs at once:
//
//   get_exchange_settings                                 {enabled, pairs: [{tag, lockAddress, provideAddress, rate, fee}]}
//   get_history_by_wid        wid, page, pageSize         the wallet's orders, newest first
//   get_history_by_addresses  addresses, page, pageSize   the same for a JSON list of payers and receivers
//
// Pages count from 1. A row of a history is its family's order record with the `tag` of its pair.

type Fields = Parameters<Server>[1]
const PATHS = ['/api', '/rudaApi/RUDAApiService']

const pageOf = <T>(list: T[], { page = '1', pageSize = '50' }: Fields) =>
  list.slice((Number(page) - 1) * Number(pageSize), Number(page) * Number(pageSize))

const asksFor = ({ encryptParameter }: Fields, { seed }: Family, type: string) =>
  decipher(encryptParameter, seed)?.map_type === type

/** With a block time the orders go on unasked. */
export function exchangeServer(chains: Chains, { blockTime = 0 } = {}) {
  const desks = desksOf(chains)
  const offers = pairs.flatMap((pair): Offer[] => {
    const [from, to] = [desks[pair.pays], desks[pair.receives]]
    return from && to ? [{ ...pair, from, to }] : []
  })
  const book = new OrderBook(chains, offers)
  /** While it stands still, no order goes on. */
  const state = { enabled: true, isStill: false }
  let clock: NodeJS.Timeout | undefined

  const create = (fields: Fields) => (state.enabled ? book.create(fields) : refuse('The exchange is closed'))
  const unclaimed = (fields: Fields) => book.claimsOf(fields).filter(({ status }) => status === STATUS.permitted)
  const unfinished = (fields: Fields) => book.claimsOf(fields).filter(({ status }) => status !== STATUS.done)

  const methods: Record<string, (fields: Fields) => unknown> = {
    get_exchange_settings: () => ({
      enabled: state.enabled,
      pairs: offers.map(({ tag, from, to, rate, fee }) => ({
        tag,
        lockAddress: [from.lock],
        provideAddress: [to.payer],
        rate,
        fee,
      })),
    }),
    get_history_by_wid: (fields) =>
      pageOf(
        book.orders.filter(({ message }) => isSame(message.wid, fields.wid)),
        fields,
      ).map(recordOf),
    get_history_by_addresses(fields) {
      const addresses: string[] = JSON.parse(fields.addresses ?? '[]')
      const isAsked = ({ payer, receiver }: Order) => addresses.some((one) => one === payer || one === receiver)
      return pageOf(book.orders.filter(isAsked), fields).map(recordOf)
    },

    get_system_rate: ({ map_type }) =>
      offers
        .filter(({ family }) => family.seed === (map_type === 'oku' ? families.usdtOku : families.ycoin).seed)
        .map(({ type, rate, fee, from, to }) => ({
          order_type: type,
          status: 0,
          from_to_rate: rate,
          fee_rate: fee,
          ...(map_type === 'oku'
            ? { from_price: from.price, to_price: to.price }
            : { usdtPrice: from.price, ycoinPrice: to.price }),
        })),
    get_all_account_list(fields) {
      if (asksFor(fields, families.usdtOku, 'oku')) return [{ oku_address: desks.oku?.payer }]
      return asksFor(fields, families.ycoin, 'ych') ? [{ ych_address: BANK.replace('0x', '0xych') }] : []
    },
    get_collect_account_list(fields) {
      const [btc_address, eth_address, trx_address] = [desks.usdtOmni, desks.usdtErc20, desks.usdtTrc20].map(
        (desk) => desk?.lock,
      )
      return asksFor(fields, families.ycoin, 'ych') ? [{ status: 0, btc_address, eth_address, trx_address }] : []
    },

    ...Object.fromEntries(Object.values(families).map((family) => [family.create, create])),
    query_usdt_txhash_status: ({ tx_hash }) => book.find(tx_hash),
    query_txhash_status: ({ tx_hash }) => book.find(tx_hash),
    get_order_detail_by_orderId: ({ orderId }) => book.find(orderId),
    get_tx_status: ({ tx_hash, erc20TxIndex }) => book.find(tx_hash, erc20TxIndex),

    get_no_mint_order_list: (fields) => unclaimed(fields).map(recordOf),
    get_all_incomplete_txs_by_address: (fields) => pageOf(unfinished(fields), fields).map(recordOf),
    send_single_sign_token_raw: (fields) => book.claim(fields, [fields.orderId ?? '']),
    send_sign_tokens_raw: (fields) => book.claim(fields, JSON.parse(fields.orderIds ?? '[]')),
  }

  let last: Promise<unknown> = Promise.resolve()
  /** One after another, so that nothing is paid out twice. */
  function inTurn<T>(work: () => T): Promise<T> {
    const turn = last.then(() => (state.isStill ? undefined : book.advance())).then(work)
    last = turn.catch(() => undefined)
    return turn
  }

  const handle: Server = async (path, fields) => {
    const method = PATHS.includes(path) && Object.keys(fields)[0] === 'method' ? methods[fields.method!] : undefined
    if (!method) return undefined
    if (blockTime) clock ??= setInterval(() => void inTurn(() => {}), blockTime).unref()
    if (!state.enabled && method === methods.get_system_rate) return { code: 201, message: 'closed' }
    try {
      const data = await inTurn(() => method(fields))
      // The KEP service answers with the bare record
      return method === methods.query_txhash_status ? data : { code: 0, error: 'NO', message: 'success', data }
    } catch (error) {
      const message = error instanceof BaseError ? error.details : (error as Error).message
      return { code: 500, error: 'YES', message, data: null }
    }
  }
  return { handle, state, orders: book.orders, close: () => clearInterval(clock) }
}
