import { ed25519 } from '@noble/curves/ed25519.js'
import { concatBytes } from '@noble/hashes/utils.js'
import { base58, base64 } from '@scure/base'
import { littleEndian } from '../account/bytes'
import { SolanaUtil } from './util'

export const SYSTEM_PROGRAM = '11111111111111111111111111111111'
/** Among the instructions of the system program. */
export const TRANSFER = 2

interface Transfer {
  readonly from: string
  readonly to: string
  readonly lamports: string
  readonly blockhash: string
}

/** A legacy transaction with one transfer, whose sender pays the fee. Its signature is its id. */
export function signTransfer({ from, to, lamports, blockhash }: Transfer, privateKey: Uint8Array) {
  if (to === SYSTEM_PROGRAM) throw new Error('invalid address!')
  const accounts = [...new Set([from, to, SYSTEM_PROGRAM])]
  const data = concatBytes(littleEndian(TRANSFER, 4), littleEndian(lamports, 8))
  const message = concatBytes(
    Uint8Array.of(1, 0, 1, accounts.length), // signers, read-only signers, read-only others
    ...[...accounts, blockhash].map(SolanaUtil.addressToPublicKey),
    Uint8Array.of(1, accounts.indexOf(SYSTEM_PROGRAM), 2, 0, accounts.indexOf(to), data.length),
    data,
  )
  const signature = ed25519.sign(message, privateKey)
  return { hash: base58.encode(signature), rawTx: base64.encode(concatBytes(Uint8Array.of(1), signature, message)) }
}
