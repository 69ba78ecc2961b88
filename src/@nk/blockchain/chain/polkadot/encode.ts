import { bytesToHex, concatBytes } from '@noble/hashes/utils.js'
import { getDynamicBuilder, getLookupFn } from '@polkadot-api/metadata-builders'
import { decAnyMetadata, unifyMetadata } from '@polkadot-api/substrate-bindings'
import { getPjsTxHelper } from '@polkadot-api/tx-utils'
import { base58 } from '@scure/base'
import { verify } from '@scure/sr25519'
import { Tools } from '@core/tools'
import { littleEndian } from '../account/bytes'
import type { RPCInfo } from './client'

/** Blocks for which a transfer stays valid. */
export const ERA_PERIOD = 64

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

const hex = (bytes: Uint8Array) => `0x${bytesToHex(bytes)}` as const
const hexNumber = (value: number | string) => `0x${BigInt(value).toString(16)}` as const

/** A mortal era: the place of its first block in the period, above the period's logarithm less one. */
const era = (block: number) => hex(littleEndian(((block % ERA_PERIOD) << 4) | (Math.log2(ERA_PERIOD) - 1), 2))

/** The signed extrinsic of a transfer that keeps the sender's account alive, without a tip. */
export async function signTransfer({ from, to, amount, nonce }: Transfer, chain: RPCInfo, signer: Signer) {
  const builder = getDynamicBuilder(getLookupFn(unifyMetadata(decAnyMetadata(chain.metadataRpc))))
  const { codec, location } = builder.buildCall('Balances', 'transfer_keep_alive')
  const call = concatBytes(Uint8Array.from(location), codec.enc({ dest: { type: 'Id', value: to }, value: amount }))
  const unsigned = getPjsTxHelper(chain.metadataRpc)({
    address: from,
    method: hex(call),
    nonce: hexNumber(nonce),
    tip: '0x0',
    era: era(Number(chain.blockNumber)),
    blockNumber: hexNumber(chain.blockNumber),
    blockHash: chain.blockHash,
    genesisHash: chain.genesisiHash,
    version: 4,
    // The library takes these three from the metadata, whatever stands here
    specVersion: hexNumber(chain.specVersion),
    transactionVersion: hexNumber(chain.transactionVersion),
    signedExtensions: [],
  })
  return hex(await unsigned.createTx(signer.publicKey, 'Sr25519', signer.sign))
}

/** Before it stand the length (2 bytes), the version, the kind of the address, the key and the kind of the signature. */
const SIGNATURE_AT = 37

/** Rejects unless the bytes are this transfer, byte for byte, signed by the sender's key for this chain and block. */
export async function checkSigned(transfer: Transfer, chain: RPCInfo, txHex: string) {
  const raw = Tools.hexToBytes(txHex)
  const signature = raw.subarray(SIGNATURE_AT, SIGNATURE_AT + 64)
  const publicKey = base58.decode(transfer.from).subarray(1, 33)
  const sign = (message: Uint8Array) => {
    if (!verify(message, signature, publicKey)) throw new Error('The sender has not signed this transfer.')
    return signature
  }
  const extrinsic = await signTransfer(transfer, chain, { publicKey, sign })
  if (extrinsic !== hex(raw)) throw new Error('It is another transaction.')
  return extrinsic
}
