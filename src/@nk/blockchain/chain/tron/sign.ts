import { sha256 } from '@noble/hashes/sha2.js'
import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex, concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { secp256k1 } from '../keyCode'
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
