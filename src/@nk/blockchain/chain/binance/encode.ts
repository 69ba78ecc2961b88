import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, concatBytes, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { secp256k1 } from '@core/keyCode'
import { Tools } from '@core/tools'
import { BinanceUtil, decodeAddress } from './util'

// Amino, Tendermint's encoding before protobuf: https://github.com/tendermint/go-amino. What is signed is sorted JSON

export const CHAIN_ID = 'Binance-Chain-Tigris'
const DENOM = 'BNB'
/** Amino names a record's type by four bytes before it. */
const prefixes = { transaction: 'f0625dee', message: '2a2c87fa', publicKey: 'eb5ae98721' }

interface Transfer {
  readonly from: string
  readonly to: string
  readonly amount: bigint
  readonly accountNumber: bigint
  readonly sequence: bigint
  readonly memo: string
}

const varint = (value: bigint): number[] =>
  value < 128n ? [Number(value)] : [Number(value & 127n) | 128, ...varint(value >> 7n)]
const withLength = (bytes: Uint8Array) => concatBytes(Uint8Array.from(varint(BigInt(bytes.length))), bytes)

/** A protobuf record whose fields count from 1. Zero and empty ones are left out. */
function record(prefix: string, ...fields: (Uint8Array | bigint)[]): Uint8Array {
  const written = fields.map((field, i) => {
    const tag = (i + 1) << 3
    if (typeof field === 'bigint') return Uint8Array.from(field ? [tag, ...varint(field)] : [])
    return field.length > 0 ? concatBytes(Uint8Array.of(tag | 2), withLength(field)) : field
  })
  return concatBytes(hexToBytes(prefix), ...written)
}

/** The chain writes its JSON in Go, which escapes these characters as well. */
const quoted = (text: string) =>
  JSON.stringify(text).replace(/[<>&\u2028\u2029]/g, (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`)

/** JSON with sorted keys. Written by hand because the amount is a number that may not fit a double. */
function signedText({ from, to, amount, accountNumber, sequence, memo }: Transfer): string {
  const party = (address: string) => `[{"address":"${address}","coins":[{"amount":${amount},"denom":"${DENOM}"}]}]`
  const head = `"account_number":"${accountNumber}","chain_id":"${CHAIN_ID}","data":null,"memo":${quoted(memo)}`
  return `{${head},"msgs":[{"inputs":${party(from)},"outputs":${party(to)}}],"sequence":"${sequence}","source":"0"}`
}

function encode({ from, to, amount, accountNumber, sequence, memo }: Transfer, key: Uint8Array, signature: Uint8Array) {
  if (amount < 0n || amount >= 2n ** 63n) throw new RangeError(`${amount} is out of range`)
  const party = (address: string) => record('', decodeAddress(address), record('', utf8ToBytes(DENOM), amount))
  const message = record(prefixes.message, party(from), party(to))
  const signer = record('', concatBytes(hexToBytes(prefixes.publicKey), key), signature, accountNumber, sequence)
  const wire = withLength(record(prefixes.transaction, message, signer, utf8ToBytes(memo)))
  return { hash: bytesToHex(sha256(wire)).toUpperCase(), rawTx: bytesToHex(wire) }
}

export function signTransfer(transfer: Transfer, privateKey: Uint8Array) {
  const signature = secp256k1.sign(utf8ToBytes(signedText(transfer)), privateKey)
  return encode(transfer, secp256k1.getPublicKey(privateKey), signature)
}

/** The key, then the field of 64 bytes. */
const SIGNER = new RegExp(`${prefixes.publicKey}(.{66})1240(.{128})`)

/** Throws unless the bytes are this transfer, field for field, signed by the sender's key. */
export function checkSigned(transfer: Transfer, txHex: string) {
  const rawTx = bytesToHex(Tools.hexToBytes(txHex))
  const [publicKey, signature] = SIGNER.exec(rawTx)?.slice(1).map(hexToBytes) ?? []
  if (!publicKey || !signature) throw new Error('It is not signed.')
  const signed = encode(transfer, publicKey, signature)
  if (signed.rawTx !== rawTx) throw new Error('It is another transaction.')
  const isOwn = BinanceUtil.addressFromKeypair({ publicKey }) === transfer.from
  if (!isOwn || !secp256k1.verify(signature, utf8ToBytes(signedText(transfer)), publicKey))
    throw new Error('Another key has signed it.')
  return signed
}
