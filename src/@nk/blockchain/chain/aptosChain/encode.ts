import { ed25519 } from '@noble/curves/ed25519.js'
import { sha3_256 } from '@noble/hashes/sha3.js'
import { bytesToHex, concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { bigEndian, littleEndian } from '../account/bytes'

// BCS, Binary Canonical Serialization: https://github.com/diem/bcs

/** Amount and gas price are octas. */
interface Transfer {
  readonly from: string
  readonly to: string
  readonly amount: string
  readonly sequence: number
  readonly maxGas: string
  readonly gasPrice: string
  /** In seconds since the epoch. */
  readonly expiry: number
  readonly chainId: number
}

const ENTRY_FUNCTION = 2

const u64 = (value: string | number) => littleEndian(value, 8)
const address = (text: string) => bigEndian(text, 32)
/** All lengths here are below 128, so one byte holds each. */
const sized = (bytes: Uint8Array) => concatBytes(Uint8Array.of(bytes.length), bytes)
const salt = (type: string) => sha3_256(utf8ToBytes(`APTOS::${type}`))

/** A call of 0x1::aptos_account::transfer in BCS. It also opens the receiver's account. */
export function signTransfer(transfer: Transfer, privateKey: Uint8Array) {
  const raw = concatBytes(
    address(transfer.from),
    u64(transfer.sequence),
    Uint8Array.of(ENTRY_FUNCTION),
    address('0x1'),
    sized(utf8ToBytes('aptos_account')),
    sized(utf8ToBytes('transfer')),
    Uint8Array.of(0, 2), // type arguments, arguments
    sized(address(transfer.to)),
    sized(u64(transfer.amount)),
    u64(transfer.maxGas),
    u64(transfer.gasPrice),
    u64(transfer.expiry),
    littleEndian(transfer.chainId, 1),
  )
  const signature = ed25519.sign(concatBytes(salt('RawTransaction'), raw), privateKey)
  const signed = concatBytes(raw, Uint8Array.of(0), sized(ed25519.getPublicKey(privateKey)), sized(signature))
  const hash = sha3_256(concatBytes(salt('Transaction'), Uint8Array.of(0), signed))
  return { hash: `0x${bytesToHex(hash)}`, rawTx: bytesToHex(signed) }
}
