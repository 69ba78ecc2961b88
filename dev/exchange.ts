import { createDecipheriv } from 'node:crypto'
import {
  BaseError,
  encodeAbiParameters,
  keccak256,
  parseAbiParameters,
  parseTransaction,
  parseUnits,
  toBytes,
} from 'viem'
import type { Address, Hex } from 'viem'
import { BANK, type Chains, type Desk, desksOf, WRAPPED_OKU } from './exchangeChains.ts'
import { families, type Family, type Message, type Pair, pairs } from './exchangePairs.ts'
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
type Offer = Pair & { from: Desk; to: Desk }

const STATUS = { failed: -5, mismatch: -4, paying: 0, paid: 1, permitted: 4, payingOut: 2, done: 3 }
const PATHS = ['/api', '/rudaApi/RUDAApiService']
const PERMIT_SECONDS = 86_400

interface Order extends Record<'hash' | 'payer' | 'receiver', string> {
  offer: Offer
  message: Message
  paid: bigint
  due: bigint
  status: number
  time: number
  updated: number
  paidBlocks: number
  payoutBlocks: number
  payout?: string
  /** The place of its mint in the claim. */
  mintIndex?: number
  /** What the user has signed for it. */
  claim?: Hex
  permit?: { nonce: string; deadline: number; r: string; s: string; v: string }
}

function refuse(reason: string): never {
  throw new Error(reason)
}
const isSame = (a: unknown, b: unknown) => !!a && !!b && String(a).toLowerCase() === String(b).toLowerCase()
const pageOf = <T>(list: T[], { page = '1', pageSize = '50' }: Fields) =>
  list.slice((Number(page) - 1) * Number(pageSize), Number(page) * Number(pageSize))

/** Null under another key. */
function decipher(text: string | undefined, seed: string): Record<string, string> | null {
  try {
    const cipher = createDecipheriv('aes-256-ecb', keccak256(toBytes(seed)).slice(2, 34), null)
    return JSON.parse(cipher.update(text ?? '', 'base64', 'utf8') + cipher.final('utf8'))
  } catch {
    return null
  }
}

const asksFor = ({ encryptParameter }: Fields, { seed }: Family, type: string) =>
  decipher(encryptParameter, seed)?.map_type === type

async function checkSignature({ offer, message, payer }: Order, text: string, signature: string) {
  const { HDNodeWallet, id, verifyMessage } = await import('ethers') // big: it waits for the first order
  const named = offer.family.signer(message)
  const expected = named ? String(named) : HDNodeWallet.fromSeed(id(payer)).derivePath("m/44'/60'/0'/0/0").address
  const isSigned = () => isSame(verifyMessage(text, `0x${signature}`).slice(-40), expected.slice(-40))
  if (
    !(await Promise.resolve()
      .then(isSigned)
      .catch(() => false))
  )
    refuse('The signature is not that of the payer')
  if (!named && !isSame(message.signAddress, expected)) refuse('The order names another signer')
}

/** What a payment yields, in the smallest units of both sides. */
function yieldOf({ from, to, rate, fee }: Offer, paid: bigint): bigint {
  const share = parseUnits(rate, 18) * (10n ** 18n - parseUnits(fee, 18))
  return (paid * share * 10n ** BigInt(to.decimals)) / 10n ** BigInt(36 + from.decimals)
}

function recordOf({ offer, message, status, time, updated, permit, mintIndex, ...order }: Order) {
  const { names, echoes = {} } = offer.family
  const { lockAddress: _, signAddress: __, ...members } = message
  return {
    ...members,
    ...Object.fromEntries(Object.entries(echoes).map(([name, of]) => [name, message[of]])),
    ...permit,
    tag: offer.tag,
    status,
    time,
    update_time: updated,
    erc20TxIndex: mintIndex,
    [names.paidBlocks]: order.paidBlocks,
    [names.payout]: order.payout,
    [names.payoutBlocks]: order.payoutBlocks,
  }
}

/** Takes orders, watches their payments on the local chains and pays out there. With a block time it also does so unasked. */
export function exchangeServer(chains: Chains, { blockTime = 0 } = {}) {
  const desks = desksOf(chains)
  const offers = pairs.flatMap((pair): Offer[] => {
    const [from, to] = [desks[pair.pays], desks[pair.receives]]
    return from && to ? [{ ...pair, from, to }] : []
  })
  /** Newest first. */
  const orders: Order[] = []
  const state = { enabled: true }
  let clock: NodeJS.Timeout | undefined

  const isClaim = ({ offer }: Order) => offer.family === families.claim
  const move = (order: Order, status: number) => void Object.assign(order, { status, updated: Date.now() })

  async function create({ method, encryptOrder }: Fields) {
    if (!state.enabled) refuse('The exchange is closed')
    const readings = offers.flatMap((offer) => {
      const { order: text, sig = '' } =
        (offer.family.create === method && decipher(encryptOrder, offer.family.seed)) || {}
      const message: Message = JSON.parse(text ?? '{}')
      const isMeant = message.orderType === offer.type && offer.family.names.hash in message
      return isMeant ? [{ offer, message, text: text!, sig }] : []
    })
    const { offer, message, text, sig } = readings[0] ?? refuse('This is no order of ours')
    const member = (name: keyof Family['names']) => String(message[offer.family.names[name]] ?? '')
    const paid = BigInt(member('paid'))
    const order: Order = {
      offer,
      message,
      hash: member('hash'),
      payer: member('payer'),
      receiver: member('receiver'),
      paid,
      due: member('due') ? BigInt(member('due')) : yieldOf(offer, paid),
      status: STATUS.paying,
      time: Date.now(),
      updated: Date.now(),
      paidBlocks: 0,
      payoutBlocks: -1,
    }
    await checkSignature(order, text, sig)
    if (order.due <= 0n || order.due > yieldOf(offer, paid)) refuse('The rate has changed')
    if ('lockAddress' in message && message.lockAddress !== offer.from.lock) refuse('This is not our lock address')

    const known = orders.find(({ hash }) => isSame(hash, order.hash))
    if (known && JSON.stringify(known.message) !== JSON.stringify(message)) refuse('This payment has another order')
    if (!known) orders.unshift(order)
    return recordOf(known ?? order)
  }

  async function watchPayment(order: Order) {
    const { from } = order.offer
    const payment = await from.look(order.hash)
    if (!payment?.confirmations) return
    order.paidBlocks = payment.confirmations
    const isAgreed = payment.transfers.some(
      (one) => isSame(one.from, order.payer) && isSame(one.to, from.lock) && one.amount === order.paid,
    )
    move(order, payment.hasFailed ? STATUS.failed : isAgreed ? STATUS.paid : STATUS.mismatch)
  }

  async function payOut(order: Order) {
    order.payout = await order.offer.to.pay!(order.receiver, order.due)
    move(order, STATUS.payingOut)
  }

  async function permitMint(order: Order) {
    const client = await chains.ethereum!.client()
    const nonce = BigInt(keccak256(toBytes(order.hash)))
    const deadline = Number((await client.getBlock()).timestamp) + PERMIT_SECONDS
    const terms = encodeAbiParameters(parseAbiParameters('address, address, uint256, uint256, uint256'), [
      WRAPPED_OKU,
      order.receiver as Address,
      order.due,
      nonce,
      BigInt(deadline),
    ])
    const signature = await client.signMessage({ account: BANK, message: { raw: keccak256(terms) } })
    const [r, s, v] = [signature.slice(0, 66), `0x${signature.slice(66, 130)}`, signature.slice(130)]
    order.permit = { nonce: String(nonce), deadline, r, s, v }
    move(order, STATUS.permitted)
  }

  /** The chain may have lost the user's call, or another payment has used its nonce: then it can't arrive any more. */
  async function isClaimGone({ claim: serializedTransaction }: Order) {
    if (!serializedTransaction) return false
    const { sendRawTransaction } = await chains.ethereum!.client()
    return sendRawTransaction({ serializedTransaction }).then(
      () => false,
      (error: unknown) => String(error).includes('nonce too low'),
    )
  }
  async function watchPayout(order: Order) {
    const payout = await order.offer.to.look(order.payout!)
    // It may have got its block between the two questions
    if (!payout && (await isClaimGone(order)) && !(await order.offer.to.look(order.payout!))) {
      Object.assign(order, { payout: undefined, mintIndex: undefined })
      return move(order, STATUS.permitted)
    }
    if (!payout?.confirmations) return
    order.payoutBlocks = payout.confirmations
    // The permit of a claim that has failed is still good
    if (payout.hasFailed) Object.assign(order, { payout: undefined, mintIndex: undefined, payoutBlocks: -1 })
    move(order, !payout.hasFailed ? STATUS.done : isClaim(order) ? STATUS.permitted : STATUS.paid)
  }

  async function advanceOrder(order: Order) {
    if (order.status === STATUS.paying) await watchPayment(order)
    if (order.status === STATUS.paid) await (isClaim(order) ? permitMint(order) : payOut(order))
    if (order.status === STATUS.payingOut) await watchPayout(order)
    if (order.status === STATUS.permitted && order.permit!.deadline * 1000 < Date.now()) await permitMint(order)
  }
  /** An order that is stuck holds up no other. */
  async function advance() {
    for (const order of orders) await advanceOrder(order).catch((error: unknown) => console.error(order.hash, error))
  }

  const claimsOf = ({ address, orderType }: Fields) =>
    orders.filter((order) => isClaim(order) && order.offer.type === orderType && isSame(order.receiver, address))

  /** Broadcasts the user's call, whose mints stand in the order of the ids. */
  async function claim(fields: Fields, ids: string[]) {
    const claimable = claimsOf(fields).filter(({ status }) => status === STATUS.permitted)
    const claimed = ids.map((id) => claimable.find(({ hash }) => hash === id) ?? refuse('This order cannot be claimed'))
    const serializedTransaction = `0x${fields.rawtx?.replace(/^0x/, '')}` as Hex
    if (parseTransaction(serializedTransaction).to !== WRAPPED_OKU) refuse('This is no claim')
    const payout = await (await chains.ethereum!.client()).sendRawTransaction({ serializedTransaction })
    for (const [mintIndex, order] of claimed.entries())
      move(Object.assign(order, { payout, mintIndex, claim: serializedTransaction }), STATUS.payingOut)
  }

  function find(hash: string | undefined, mintIndex?: string) {
    const isMint = (order: Order) => !isClaim(order) || String(order.mintIndex) === mintIndex
    const order = orders.find((one) => isSame(one.hash, hash) || (isSame(one.payout, hash) && isMint(one)))
    return recordOf(order ?? refuse('There is no such order'))
  }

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
        orders.filter(({ message }) => isSame(message.wid, fields.wid)),
        fields,
      ).map(recordOf),
    get_history_by_addresses(fields) {
      const addresses: string[] = JSON.parse(fields.addresses ?? '[]')
      const isAsked = ({ payer, receiver }: Order) => addresses.some((one) => one === payer || one === receiver)
      return pageOf(orders.filter(isAsked), fields).map(recordOf)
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
    query_usdt_txhash_status: ({ tx_hash }) => find(tx_hash),
    query_txhash_status: ({ tx_hash }) => find(tx_hash),
    get_order_detail_by_orderId: ({ orderId }) => find(orderId),
    get_tx_status: ({ tx_hash, erc20TxIndex }) => find(tx_hash, erc20TxIndex),

    get_no_mint_order_list: (fields) =>
      claimsOf(fields)
        .filter(({ status }) => status === STATUS.permitted)
        .map(recordOf),
    get_all_incomplete_txs_by_address: (fields) =>
      pageOf(
        claimsOf(fields).filter(({ status }) => status !== STATUS.done),
        fields,
      ).map(recordOf),
    send_single_sign_token_raw: (fields) => claim(fields, [fields.orderId ?? '']),
    send_sign_tokens_raw: (fields) => claim(fields, JSON.parse(fields.orderIds ?? '[]')),
  }

  let last: Promise<unknown> = Promise.resolve()
  /** One after another, so that nothing is paid out twice. */
  function inTurn<T>(work: () => T): Promise<T> {
    const turn = last.then(advance).then(work)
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
  return { handle, state, close: () => clearInterval(clock) }
}
