import { equalBytes } from '@noble/curves/utils.js'
import { sha512 } from '@noble/hashes/sha2.js'
import { bytesToHex, concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { secp256k1 } from '@core/keyCode'
import { Tools } from '@core/tools'
import { bigEndian } from '../account/bytes'
import { accountIdOf, RippleUtil } from './util'

// The ledger's binary format: https://xrpl.org/docs/references/protocol/binary-format

/** In the ledger's JSON form. Amount and fee are drops. */
export interface Payment {
  readonly TransactionType: 'Payment'
  readonly Account: string
  readonly Fee: string
  readonly Destination: string
  /** A receiver who asks for one takes any, also 0, for its own: without one the field is left out. */
  readonly DestinationTag?: number
  readonly Amount: string
  readonly Sequence: number
}

/** A payment as other signers may write it: with flags, and with tag 0 where it has none. */
type Written = Payment & { readonly Flags?: number }

/** The only flag that changes nothing of a payment. */
const FULLY_CANONICAL = 0x80000000
const ALL_DROPS = 10n ** 17n

export const upperHex = (bytes: Uint8Array): string => bytesToHex(bytes).toUpperCase()
const field = (id: number, value: Uint8Array) => concatBytes(Uint8Array.of(id), value)
const blob = (id: number, value: Uint8Array) => concatBytes(Uint8Array.of(id, value.length), value)
const hashOf = (prefix: string, bytes: Uint8Array) => sha512(concatBytes(utf8ToBytes(prefix), bytes)).subarray(0, 32)

/** Bit 62 says that the amount is positive. A larger number would reach the bit of issued currencies. */
function drops(amount: string): Uint8Array {
  if (BigInt(amount) > ALL_DROPS) throw new RangeError(`${amount} is out of range`)
  return bigEndian(BigInt(amount) | (1n << 62n), 8)
}

const uint32 = (id: number, value?: number) => (value === undefined ? new Uint8Array() : field(id, bigEndian(value, 4)))

/** What stands before the key. */
const numbersOf = (payment: Written) =>
  concatBytes(
    field(0x12, bigEndian(0, 2)),
    uint32(0x22, payment.Flags),
    uint32(0x24, payment.Sequence),
    uint32(0x2e, payment.DestinationTag),
    field(0x61, drops(payment.Amount)),
    field(0x68, drops(payment.Fee)),
  )

/** The fields in the ledger's canonical order. */
function serialize(payment: Written, publicKey: Uint8Array, signature?: Uint8Array): Uint8Array {
  return concatBytes(
    numbersOf(payment),
    blob(0x73, publicKey),
    signature ? blob(0x74, signature) : new Uint8Array(),
    blob(0x81, accountIdOf(payment.Account)),
    blob(0x83, accountIdOf(payment.Destination)),
  )
}

const DER = { prehash: false, format: 'der' } as const
const withHash = (signed: Uint8Array) => ({ hash: upperHex(hashOf('TXN\0', signed)), rawTx: upperHex(signed) })

export function signPayment(payment: Payment, privateKey: Uint8Array) {
  const publicKey = secp256k1.getPublicKey(privateKey)
  const digest = hashOf('STX\0', serialize(payment, publicKey))
  return withHash(serialize(payment, publicKey, secp256k1.sign(digest, privateKey, DER)))
}

/** Throws unless the bytes are this payment, field for field, signed by the account's key. */
export function checkSigned(payment: Payment, txHex: string) {
  const raw = Tools.hexToBytes(txHex)
  const tags = payment.DestinationTag ? [payment.DestinationTag] : [0, undefined]
  const forms = [undefined, 0, FULLY_CANONICAL].flatMap((Flags) =>
    tags.map((DestinationTag): Written => ({ ...payment, Flags, DestinationTag })),
  )
  for (const form of forms) {
    // Key and signature each follow their field's id and their length
    const rest = raw.subarray(numbersOf(form).length)
    const [publicKey, signature] = [rest.subarray(2, 35), rest.subarray(37, 37 + (rest[36] ?? 0))]
    if (!equalBytes(serialize(form, publicKey, signature), raw)) continue
    const isOwn = RippleUtil.addressFromKeypair({ publicKey }) === payment.Account
    if (isOwn && secp256k1.verify(signature, hashOf('STX\0', serialize(form, publicKey)), publicKey, DER))
      return withHash(raw)
    throw new Error('Another key has signed it.')
  }
  throw new Error('It is another transaction.')
}
