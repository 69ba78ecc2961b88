import { randomBytes } from 'node:crypto'
import { ed25519 } from '@noble/curves/ed25519.js'
import { bytesToNumberLE, numberToBytesLE } from '@noble/curves/utils.js'
import { keccak_256 } from '@noble/hashes/sha3.js'
import { base58xmr } from '@scure/base'

const { Point } = ed25519
const G = Point.BASE
/** The generator of amounts in commitments. */
const H = Point.fromHex('8b655970153799af2aeadc9ff1add0ea6c7251d54154cfa92c173a0dd39c1f94')

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex')
const hash = (...parts: (Uint8Array | string)[]) => keccak_256(Buffer.concat(parts.map((part) => Buffer.from(part))))
const reduce = (bytes: Uint8Array) => Point.Fn.create(bytesToNumberLE(bytes))
const bytesOf = (scalar: bigint) => numberToBytesLE(Point.Fn.create(scalar), 32)
const randomScalar = () => reduce(randomBytes(32))
const commit = (mask: bigint, amount: bigint) => G.multiply(mask).add(H.multiplyUnsafe(amount))

export const randomPoint = (): string => G.multiply(randomScalar()).toHex()

/** What it takes to see an account's outputs. */
export interface Viewer {
  readonly view: bigint
  readonly spend: InstanceType<typeof Point>
}

export function viewerOf(address: string, viewKey: string): Viewer {
  const keys = base58xmr.decode(address)
  const view = reduce(Buffer.from(viewKey, 'hex'))
  if (G.multiply(view).toHex() !== hex(keys.subarray(33, 65)))
    throw new Error('the view key is not that of the address')
  return { view, spend: Point.fromBytes(keys.subarray(1, 33)) }
}

/** What sender and receiver share about an output: s = Hs(8·view·R, index). */
const sharedSecret = ({ view }: Viewer, txKey: string, index: number) =>
  reduce(hash(Point.fromHex(txKey).multiply(view).multiply(8n).toBytes(), Uint8Array.of(index)))

/** As a light wallet gets an output: `rct` is the commitment, then mask and amount under the shared secret. */
function describe(viewer: Viewer, tx_pub_key: string, index: number, amount: bigint, mask: bigint) {
  const secret = sharedSecret(viewer, tx_pub_key, index)
  const maskPad = reduce(hash(bytesOf(secret)))
  const amountPad = reduce(hash(bytesOf(maskPad)))
  const rct = commit(mask, amount).toHex() + hex(bytesOf(mask + maskPad)) + hex(bytesOf(amount + amountPad))
  return { amount, public_key: G.multiply(secret).add(viewer.spend).toHex(), index, tx_pub_key, rct }
}
export type Output = ReturnType<typeof describe>

export const newOutput = (viewer: Viewer, amount: bigint): Output =>
  describe(viewer, randomPoint(), 0, amount, randomScalar())

/** What anybody can read in a RingCT transaction with short amounts. */
export function readTransaction(txHex: string) {
  const bytes = Buffer.from(txHex, 'hex')
  let at = 0
  const take = (length: number) => {
    if (at + length > bytes.length) throw new Error('Failed to parse tx')
    return bytes.subarray(at, (at += length))
  }
  const number = (): bigint => {
    const byte = BigInt(take(1)[0]!)
    return byte < 128n ? byte : (byte & 127n) | (number() << 7n)
  }
  const list = <T>(read: () => T) => Array.from({ length: Number(number()) }, read)

  if (number() !== 2n) throw new Error('Failed to parse tx')
  number() // unlock time
  const keyImages = list(() => (take(1), number(), list(number), hex(take(32))))
  const keys = list(() => {
    const hasViewTag = (number(), take(1)[0] === 3)
    return hex(take(hasViewTag ? 33 : 32).subarray(0, 32))
  })
  const extra = take(Number(number()))
  const prefixEnd = at
  const fee = (take(1), number())
  const [amounts, commitments] = [keys.map(() => take(8)), keys.map(() => hex(take(32)))]
  const parts = [bytes.subarray(0, prefixEnd), bytes.subarray(prefixEnd, at), bytes.subarray(at)]
  // The fields of `extra` are sorted, and that of the transaction's key comes first
  const txKey = hex(extra.subarray(1, 33))

  /** The outputs that belong to a viewer. */
  const outputsFor = (viewer: Viewer): Output[] =>
    keys.flatMap((key, index) => {
      const secret = bytesOf(sharedSecret(viewer, txKey, index))
      const amount = amounts[index]!.readBigUInt64LE() ^ bytesToNumberLE(hash('amount', secret).subarray(0, 8))
      const output = describe(viewer, txKey, index, amount, reduce(hash('commitment_mask', secret)))
      return output.public_key === key && output.rct.startsWith(commitments[index]!) ? [output] : []
    })
  return { hash: hex(hash(...parts.map((part) => hash(part)))), fee, keyImages, outputsFor }
}
