import { ed25519 } from '@noble/curves/ed25519.js'
import { bytesToNumberLE, equalBytes } from '@noble/curves/utils.js'
import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex, concatBytes, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { base58xmr } from '@scure/base'
import { Tools } from '@core/tools'
import { littleEndian } from '../account/bytes'
import { MoneroUTXO } from './MoneroUTXO'

// A Monero transaction hides its receiver, and its ring signatures are left to the network. What can be checked: the
// inputs, the fee, and with the view key the change, which settles how much leaves the account

interface Wanted {
  readonly from: string
  readonly amount: bigint
  readonly feeRate: bigint
  readonly feeMask: bigint
  /** The outputs that the device was offered. */
  readonly offered: readonly MoneroUTXO[]
  readonly viewKey: string | null
}

const { Point } = ed25519
/** The generator of amounts in commitments. */
const H = Point.fromHex('8b655970153799af2aeadc9ff1add0ea6c7251d54154cfa92c173a0dd39c1f94')
const TAG = { inputToKey: 2, outputWithViewTag: 3, transactionKey: 1, bulletproofsPlus: 6 }
/** Bytes of the range proof of two amounts, with the count of proofs before it. */
const RANGE_PROOF = 643
/** Bytes. A signer settles the fee before it knows the size, by an estimate that errs on the high side with each input. */
const SIZE_MARGIN = { once: 200, input: 20 }

const hash = (...parts: Uint8Array[]) => keccak_256(concatBytes(...parts))
const scalarOf = (...parts: Uint8Array[]) => Point.Fn.create(bytesToNumberLE(hash(...parts)))
const sum = (numbers: readonly bigint[]) => numbers.reduce((total, number) => total + number, 0n)

/** A RingCT transaction with a payment and its change, as the chain takes them since its rings have 16 members. */
function decode(raw: Uint8Array) {
  let at = 0
  const take = (length: number) => {
    if (at + length > raw.length) throw new Error('It is cut short.')
    return raw.subarray(at, (at += length))
  }
  const number = (): bigint => {
    const byte = BigInt(take(1)[0]!)
    return byte < 128n ? byte : (byte & 127n) | (number() << 7n)
  }
  const expect = (...wanted: number[]) => {
    if (wanted.some((value) => number() !== BigInt(value))) throw new Error('It is locked, or of another form.')
  }
  const list = <T>(read: () => T) => Array.from({ length: Math.min(Number(number()), raw.length) }, read)

  expect(2, 0) // version, unlock time
  const inputs = list(() => {
    expect(TAG.inputToKey, 0)
    let index = 0n
    return { ring: list(() => String((index += number()))), keyImage: bytesToHex(take(32)) }
  })
  const keys = list(() => (expect(0, TAG.outputWithViewTag), take(33).subarray(0, 32)))
  const extra = take(Number(number()))
  if (keys.length !== 2 || extra[0] !== TAG.transactionKey) throw new Error('It has other outputs.')
  const prefixEnd = at

  expect(TAG.bulletproofsPlus)
  const fee = number()
  const amounts = keys.map(() => bytesToNumberLE(take(8)))
  const outputs = keys.map((key, n) => ({ key, amount: amounts[n]!, commitment: take(32) }))
  const parts = [raw.subarray(0, prefixEnd), raw.subarray(prefixEnd, at), raw.subarray(at)]

  // Each input has a scalar for each member of its ring, two more of the signature, and its own commitment
  take(inputs.reduce((length, { ring }) => length + 32 * (ring.length + 3), RANGE_PROOF))
  if (at !== raw.length) throw new Error('Something follows its signatures.')
  return {
    id: bytesToHex(hash(...parts.map((part) => hash(part)))),
    inputs,
    outputs,
    txKey: extra.subarray(1, 33),
    fee,
  }
}
type Decoded = ReturnType<typeof decode>

/** The offered output behind an input. Where the phone has lost its key images in a restart, the device's word counts. */
function spentBy({ ring, keyImage }: Decoded['inputs'][number], { offered }: Wanted, reported: readonly MoneroUTXO[]) {
  const imageOf = ({ SpendKeyImage, PublicKey }: MoneroUTXO) =>
    (SpendKeyImage ?? reported.find((output) => output.PublicKey === PublicKey)?.SpendKeyImage)?.toLowerCase()
  const own = offered.filter(({ GlobalIndex }) => ring.includes(String(GlobalIndex)))
  const [spent, another] = own.some((output) => imageOf(output) === keyImage)
    ? own.filter((output) => imageOf(output) === keyImage)
    : own.filter((output) => !imageOf(output))
  if (!spent || another) throw new Error('It has other inputs.')
  return new MoneroUTXO({ ...spent, SpendKeyImage: keyImage })
}

/** What each output gives the account: 0 for somebody else's. */
function receivedBy(address: string, viewKey: string, { outputs, txKey }: Decoded): bigint[] {
  const spendKey = Point.fromBytes(base58xmr.decode(address).subarray(1, 33))
  const view = Point.Fn.create(bytesToNumberLE(hexToBytes(viewKey)))
  const shared = Point.fromBytes(txKey).multiply(view).clearCofactor().toBytes()
  return outputs.map(({ key, amount: hidden, commitment }, index) => {
    const scalar = scalarOf(shared, Uint8Array.of(index))
    if (!equalBytes(Point.BASE.multiply(scalar).add(spendKey).toBytes(), key)) return 0n
    const secret = littleEndian(scalar, 32)
    const amount = hidden ^ bytesToNumberLE(hash(utf8ToBytes('amount'), secret).subarray(0, 8))
    const mask = scalarOf(utf8ToBytes('commitment_mask'), secret)
    return equalBytes(Point.BASE.multiply(mask).add(H.multiplyUnsafe(amount)).toBytes(), commitment) ? amount : 0n
  })
}

/**
 * Throws unless the bytes spend offered outputs, at no more than the wanted rate, and all but the amount comes back.
 * @param reported the outputs that the device says it has spent
 */
export function checkSigned(wanted: Wanted, txHex: string, reported: readonly MoneroUTXO[]) {
  const raw = Tools.hexToBytes(txHex)
  const signed = decode(raw)
  const { fee } = signed
  const inputs = signed.inputs.map((input) => spentBy(input, wanted, reported))
  if (new Set(inputs.map(({ PublicKey }) => PublicKey)).size < inputs.length) throw new Error('It has other inputs.')
  const size = raw.length + SIZE_MARGIN.once + SIZE_MARGIN.input * inputs.length
  if (fee > wanted.feeRate * BigInt(size) + wanted.feeMask) throw new Error('Its fee is higher.')

  const change = sum(inputs.map(({ Piconero }) => BigInt(Piconero))) - wanted.amount - fee
  const received = wanted.viewKey ? receivedBy(wanted.from, wanted.viewKey, signed) : [0n, change]
  if (change < 0n || sum(received) !== change) throw new Error('It pays another amount.')
  return { hash: signed.id, rawTx: bytesToHex(raw), inputs, fee, change }
}
