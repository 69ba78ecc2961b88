import { equalBytes } from '@noble/curves/utils.js'
import { bytesToHex, concatBytes } from '@noble/hashes/utils.js'
import { base58 } from '@scure/base'
import { verify } from '@scure/sr25519'
import { Tools } from '@core/tools'
import { bigEndian, littleEndian } from '../account/bytes'
import { type ChainState, polkadotChains } from './client'

// SCALE and extrinsics of version 4: https://spec.polkadot.network

/** Blocks for which a transfer stays valid. */
export const ERA_PERIOD = 64
/** The call of the pallet `Balances`, and the kind of an address that is a plain key. */
const TRANSFER_KEEP_ALIVE = 3
const PLAIN_KEY = 0
/** Of an extrinsic: version 4 with a signature, and the kind of that signature. */
const SIGNED_V4 = 0x84
const SR25519 = 1

interface Transfer {
  readonly from: string
  readonly to: string
  readonly amount: bigint
  readonly nonce: number
}
interface Signer {
  readonly publicKey: Uint8Array
  sign(message: Uint8Array): Uint8Array
}

/** SCALE's compact form: the two lowest bits tell the length. */
function compact(value: bigint | number): Uint8Array {
  const number = BigInt(value)
  if (number < 1n << 6n) return littleEndian(number << 2n, 1)
  if (number < 1n << 14n) return littleEndian((number << 2n) | 1n, 2)
  if (number < 1n << 30n) return littleEndian((number << 2n) | 2n, 4)
  const length = Math.ceil(number.toString(16).length / 2)
  return concatBytes(Uint8Array.of(((length - 4) << 2) | 3), littleEndian(number, length))
}

const publicKeyOf = (address: string) => base58.decode(address).subarray(1, 33)
const u32 = (value: number) => littleEndian(value, 4)

/** A mortal era: the place of its first block in the period, above the period's logarithm less one. */
const era = (block: number) => littleEndian(((block % ERA_PERIOD) << 4) | (Math.log2(ERA_PERIOD) - 1), 2)

/**
 * The signed extrinsic of a transfer that keeps the sender's account alive, without a tip. Its layout stands here: what a
 * server tells of the chain fills fields of a fixed length, and wrong ones only make the network refuse the transfer.
 */
export function signTransfer({ to, amount, nonce }: Transfer, chain: ChainState, signer: Signer): string {
  const { balances, extras } = polkadotChains[chain.genesisHash]
  const call = concatBytes(Uint8Array.of(balances, TRANSFER_KEEP_ALIVE, PLAIN_KEY), publicKeyOf(to), compact(amount))
  const extensions = concatBytes(era(chain.blockNumber), compact(nonce), new Uint8Array(extras))
  const signature = signer.sign(
    concatBytes(
      call,
      extensions,
      u32(chain.specVersion),
      u32(chain.transactionVersion),
      bigEndian(chain.genesisHash, 32),
      bigEndian(chain.blockHash, 32),
      Uint8Array.of(0),
    ),
  )
  const head = concatBytes(Uint8Array.of(SIGNED_V4, PLAIN_KEY), signer.publicKey, Uint8Array.of(SR25519), signature)
  const extrinsic = concatBytes(head, extensions, call)
  return `0x${bytesToHex(concatBytes(compact(extrinsic.length), extrinsic))}`
}

/** Before it stand the length (2 bytes), the version, the kind of the address, the key and the kind of the signature. */
const SIGNATURE_AT = 37

/** Throws unless the bytes are this transfer, byte for byte, signed by the sender's key for this chain and block. */
export function checkSigned(transfer: Transfer, chain: ChainState, txHex: string): string {
  const raw = Tools.hexToBytes(txHex)
  const signature = raw.subarray(SIGNATURE_AT, SIGNATURE_AT + 64)
  const publicKey = publicKeyOf(transfer.from)
  const sign = (message: Uint8Array) => {
    if (!verify(message, signature, publicKey)) throw new Error('The sender has not signed this transfer.')
    return signature
  }
  const extrinsic = signTransfer(transfer, chain, { publicKey, sign })
  if (!equalBytes(Tools.hexToBytes(extrinsic), raw)) throw new Error('It is another transaction.')
  return extrinsic
}
