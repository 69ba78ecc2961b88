import { createDecipheriv } from 'node:crypto'
import { encodeAbiParameters, keccak256, parseAbiParameters, parseTransaction, parseUnits, toBytes } from 'viem'
import type { Address, Hex } from 'viem'
import { BANK, type Chains, type Desk, WRAPPED_OKU } from './exchangeChains.ts'
import { families, type Family, type Message, type Pair } from './exchangePairs.ts'
import type { Server } from './servers.ts'

// The orders of the exchange service, from the user's signature to the payout

type Fields = Parameters<Server>[1]
export type Offer = Pair & { from: Desk; to: Desk }

export const STATUS = { failed: -5, mismatch: -4, paying: 0, paid: 1, permitted: 4, payingOut: 2, done: 3 }
const PERMIT_SECONDS = 86_400

export interface Order extends Record<'hash' | 'payer' | 'receiver', string> {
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

export function refuse(reason: string): never {
  throw new Error(reason)
}
export const isSame = (a: unknown, b: unknown) => !!a && !!b && String(a).toLowerCase() === String(b).toLowerCase()
/** Null under another key. */
export function decipher(text: string | undefined, seed: string): Record<string, string> | null {
  try {
    const cipher = createDecipheriv('aes-256-ecb', keccak256(toBytes(seed)).slice(2, 34), null)
    return JSON.parse(cipher.update(text ?? '', 'base64', 'utf8') + cipher.final('utf8'))
  } catch {
    return null
  }
}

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

export function recordOf({ offer, message, status, time, updated, permit, mintIndex, ...order }: Order) {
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

/** The signed order in a request, for the pair that it means. */
async function readOrder(offers: readonly Offer[], { method, encryptOrder }: Fields): Promise<Order> {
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
  return order
}

const isClaim = ({ offer }: Order) => offer.family === families.claim
const move = (order: Order, status: number) => void Object.assign(order, { status, updated: Date.now() })

/** Takes orders, watches their payments on the local chains and pays out there. */
export class OrderBook {
  /** Newest first. */
  readonly orders: Order[] = []

  constructor(
    private readonly chains: Chains,
    private readonly offers: readonly Offer[],
  ) {}

  async create(fields: Fields) {
    const order = await readOrder(this.offers, fields)
    const known = this.orders.find(({ hash }) => isSame(hash, order.hash))
    if (known && JSON.stringify(known.message) !== JSON.stringify(order.message))
      refuse('This payment has another order')
    if (!known) this.orders.unshift(order)
    return recordOf(known ?? order)
  }

  private async watchPayment(order: Order) {
    const { from } = order.offer
    const payment = await from.look(order.hash)
    if (!payment?.confirmations) return
    order.paidBlocks = payment.confirmations
    const isAgreed = payment.transfers.some(
      (one) => isSame(one.from, order.payer) && isSame(one.to, from.lock) && one.amount === order.paid,
    )
    move(order, payment.hasFailed ? STATUS.failed : isAgreed ? STATUS.paid : STATUS.mismatch)
  }

  private async payOut(order: Order) {
    order.payout = await order.offer.to.pay!(order.receiver, order.due)
    move(order, STATUS.payingOut)
  }

  private async permitMint(order: Order) {
    const client = await this.chains.ethereum!.client()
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
  private async isClaimGone({ claim: serializedTransaction }: Order) {
    if (!serializedTransaction) return false
    const { sendRawTransaction } = await this.chains.ethereum!.client()
    return sendRawTransaction({ serializedTransaction }).then(
      () => false,
      (error: unknown) => String(error).includes('nonce too low'),
    )
  }
  private async watchPayout(order: Order) {
    const payout = await order.offer.to.look(order.payout!)
    // It may have got its block between the two questions
    if (!payout && (await this.isClaimGone(order)) && !(await order.offer.to.look(order.payout!))) {
      Object.assign(order, { payout: undefined, mintIndex: undefined })
      return move(order, STATUS.permitted)
    }
    if (!payout?.confirmations) return
    order.payoutBlocks = payout.confirmations
    // The permit of a claim that has failed is still good
    if (payout.hasFailed) Object.assign(order, { payout: undefined, mintIndex: undefined, payoutBlocks: -1 })
    move(order, !payout.hasFailed ? STATUS.done : isClaim(order) ? STATUS.permitted : STATUS.paid)
  }

  private async advanceOrder(order: Order) {
    if (order.status === STATUS.paying) await this.watchPayment(order)
    if (order.status === STATUS.paid) await (isClaim(order) ? this.permitMint(order) : this.payOut(order))
    if (order.status === STATUS.payingOut) await this.watchPayout(order)
    if (order.status === STATUS.permitted && order.permit!.deadline * 1000 < Date.now()) await this.permitMint(order)
  }
  /** An order that is stuck holds up no other. */
  async advance() {
    for (const order of this.orders)
      await this.advanceOrder(order).catch((error: unknown) => console.error(order.hash, error))
  }

  claimsOf({ address, orderType }: Fields): Order[] {
    const isMeant = ({ offer, receiver }: Order) => offer.type === orderType && isSame(receiver, address)
    return this.orders.filter((order) => isClaim(order) && isMeant(order))
  }

  /** Broadcasts the user's call, whose mints stand in the order of the ids. */
  async claim(fields: Fields, ids: string[]) {
    const claimable = this.claimsOf(fields).filter(({ status }) => status === STATUS.permitted)
    const claimed = ids.map((id) => claimable.find(({ hash }) => hash === id) ?? refuse('This order cannot be claimed'))
    const serializedTransaction = `0x${fields.rawtx?.replace(/^0x/, '')}` as Hex
    if (parseTransaction(serializedTransaction).to !== WRAPPED_OKU) refuse('This is no claim')
    const payout = await (await this.chains.ethereum!.client()).sendRawTransaction({ serializedTransaction })
    for (const [mintIndex, order] of claimed.entries())
      move(Object.assign(order, { payout, mintIndex, claim: serializedTransaction }), STATUS.payingOut)
  }

  find(hash: string | undefined, mintIndex?: string) {
    const isMint = (order: Order) => !isClaim(order) || String(order.mintIndex) === mintIndex
    const order = this.orders.find((one) => isSame(one.hash, hash) || (isSame(one.payout, hash) && isMint(one)))
    return recordOf(order ?? refuse('There is no such order'))
  }
}
