import { sha256 } from '@noble/hashes/sha2.js'
import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex, concatBytes, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { secp256k1 } from '@core/keyCode'
import { addressFromPublicKey } from './address'
import { contracts, Raw, Transaction, type ValueOf } from './protobuf.ts'

type Contracts = typeof contracts
/** What a transaction does, in TRON's JSON form: addresses of 21 bytes and call data as hexadecimal text. */
export type ContractDescription = {
  [Name in keyof Contracts]: {
    type: Name
    Permission_id?: number
    parameter: { value: Partial<ValueOf<Contracts[Name][1]>> }
  }
}[keyof Contracts]

/** An unsigned transaction, still without reference block and expiration. */
export function contractJsonToProtobuf({ type, Permission_id = 0, parameter }: ContractDescription): Transaction {
  const [number, message] = contracts[type]
  const value = bytesToHex(message.encode(parameter.value))
  const call = { type_url: `type.googleapis.com/protocol.${type}`, value }
  const contract = [{ type: number, parameter: call, Permission_id: BigInt(Permission_id) }]
  return { raw_data: { ...Raw.empty, contract, timestamp: BigInt(Date.now()) }, signature: [] }
}

/** r, s and the recovery number, 0 or 1. */
function signDigest(privateKey: Uint8Array, digest: Uint8Array): Uint8Array {
  const [recovery, ...rs] = secp256k1.sign(digest, privateKey, { prehash: false, format: 'recovered' })
  return Uint8Array.of(...rs, recovery!)
}

export const signBytes = (privateKey: Uint8Array, bytes: Uint8Array) => signDigest(privateKey, sha256(bytes))

/** The address whose key has made a signature of a transaction. Null for whatever is malformed. */
export function verifySignedData(rawTransaction: string | null, signature: string): string | null {
  try {
    const { raw_data } = Transaction.decode(hexToBytes(rawTransaction!))
    const bytes = hexToBytes(signature)
    // Nodes also take a recovery number that is counted from 27, and nothing else
    const recovery = [0, 1, 27, 28].indexOf(bytes[64]!) % 2
    if (bytes.length !== 65 || recovery < 0) return null
    const recovered = Uint8Array.of(recovery, ...bytes.subarray(0, 64))
    return addressFromPublicKey(secp256k1.recoverPublicKey(recovered, sha256(Raw.encode(raw_data)), { prehash: false }))
  } catch {
    return null
  }
}

export function signTransaction(privateKey: Uint8Array, transaction: Transaction) {
  const signature = bytesToHex(signBytes(privateKey, Raw.encode(transaction.raw_data)))
  const signed = {
    ...transaction,
    signature: [...transaction.signature, ...transaction.raw_data.contract.map(() => signature)],
  }
  return { transaction: signed, hex: bytesToHex(Transaction.encode(signed)) }
}

export const messageDigest = (hash: Uint8Array): Uint8Array =>
  keccak_256(concatBytes(utf8ToBytes('\x19TRON Signed Message:\n32'), hash))

/** Signs 32 bytes as a message of TRON's second version; the last byte says 31 or 32, as the partners' wallets expect. */
export function signMessageHash(privateKey: Uint8Array, hash: Uint8Array): Uint8Array {
  const signature = signDigest(privateKey, messageDigest(hash))
  signature[64]! += 31
  return signature
}
