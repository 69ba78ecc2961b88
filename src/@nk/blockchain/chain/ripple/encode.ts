import { sha512 } from '@noble/hashes/sha2.js'
import { bytesToHex, concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { bigEndian } from '../account/bytes'
import { secp256k1 } from '../keyCode'
import { accountIdOf } from './util'

/** In the ledger's JSON form. Amount and fee are drops. */
export interface Payment {
  readonly TransactionType: 'Payment'
  readonly Account: string
  readonly Fee: string
  readonly Destination: string
  readonly DestinationTag: number
  readonly Amount: string
  readonly Sequence: number
}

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

/** The fields in the ledger's canonical order. */
function serialize(payment: Payment, publicKey: Uint8Array, signature?: Uint8Array): Uint8Array {
  return concatBytes(
    field(0x12, bigEndian(0, 2)),
    field(0x24, bigEndian(payment.Sequence, 4)),
    field(0x2e, bigEndian(payment.DestinationTag, 4)),
    field(0x61, drops(payment.Amount)),
    field(0x68, drops(payment.Fee)),
    blob(0x73, publicKey),
    signature ? blob(0x74, signature) : new Uint8Array(),
    blob(0x81, accountIdOf(payment.Account)),
    blob(0x83, accountIdOf(payment.Destination)),
  )
}

export function signPayment(payment: Payment, privateKey: Uint8Array) {
  const publicKey = secp256k1.getPublicKey(privateKey)
  const digest = hashOf('STX\0', serialize(payment, publicKey))
  const signed = serialize(payment, publicKey, secp256k1.sign(digest, privateKey, { prehash: false, format: 'der' }))
  return { hash: upperHex(hashOf('TXN\0', signed)), rawTx: upperHex(signed) }
}
