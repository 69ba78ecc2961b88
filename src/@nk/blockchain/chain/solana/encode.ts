import { ed25519 } from '@noble/curves/ed25519.js'
import { concatBytes } from '@noble/hashes/utils.js'
import { base58, base64 } from '@scure/base'
import { littleEndian } from '../account/bytes'
import { SolanaUtil } from './util'

// Legacy messages: https://solana.com/docs/core/transactions

export const SYSTEM_PROGRAM = '11111111111111111111111111111111'
/** Among the instructions of the system program. */
export const TRANSFER = 2

interface Transfer {
  readonly from: string
  readonly to: string
  readonly lamports: string
  readonly blockhash: string
}

/** A legacy transaction with one transfer, whose sender pays the fee. */
function messageOf({ from, to, lamports, blockhash }: Transfer): Uint8Array {
  if (to === SYSTEM_PROGRAM) throw new Error('invalid address!')
  const accounts = [...new Set([from, to, SYSTEM_PROGRAM])]
  const data = concatBytes(littleEndian(TRANSFER, 4), littleEndian(lamports, 8))
  return concatBytes(
    Uint8Array.of(1, 0, 1, accounts.length), // signers, read-only signers, read-only others
    ...[...accounts, blockhash].map(SolanaUtil.addressToPublicKey),
    Uint8Array.of(1, accounts.indexOf(SYSTEM_PROGRAM), 2, 0, accounts.indexOf(to), data.length),
    data,
  )
}

/** Of a signed transfer in Base64. The keys stand before it, after the signature and the header. */
export function blockhashIn(rawTx: string): string {
  const message = base64.decode(rawTx).subarray(65)
  const start = 4 + 32 * message[3]!
  return base58.encode(message.subarray(start, start + 32))
}

/** Its signature is its id. */
const encode = (message: Uint8Array, signature: Uint8Array) => {
  return { hash: base58.encode(signature), rawTx: base64.encode(concatBytes(Uint8Array.of(1), signature, message)) }
}

export function signTransfer(transfer: Transfer, privateKey: Uint8Array) {
  const message = messageOf(transfer)
  return encode(message, ed25519.sign(message, privateKey))
}

/** Throws unless the Base64 text is this transfer, byte for byte, signed by the sender's key. */
export function checkSigned(transfer: Transfer, rawTx: string) {
  const [message, signature] = [messageOf(transfer), base64.decode(rawTx).subarray(1, 65)]
  const signed = encode(message, signature)
  if (signed.rawTx !== rawTx) throw new Error('It is another transaction.')
  if (!ed25519.verify(signature, message, SolanaUtil.addressToPublicKey(transfer.from), { zip215: false }))
    throw new Error('Another key has signed it.')
  return signed
}
