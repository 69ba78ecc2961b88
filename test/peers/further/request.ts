import { createHash } from 'node:crypto'
import type { Request, Signed } from '../coldDevice'

export interface Decoy {
  publicKey: string
  globalIndex: string
  rct: string
}
export type OwnOutput = Decoy & { amount: string; index: number; txPubKey: string }

export interface FurtherRequest extends Request {
  lockTime?: number
  // Zcash
  branch?: number
  expiry?: number
  // XRP
  sequence: number
  tag: number
  flags?: number
  // The beacon chain
  chainId: string
  accountNumber: string
  memo: string
  // Solana
  blockhash: string
  // Polkadot
  blockNumber: number
  blockHash: string
  genesisHash: string
  eraPeriod: number
  specVersion: number
  transactionVersion: number
  tip?: number
  // Monero
  feeMask?: number
  unspentOuts: OwnOutput[]
  mixinOuts: Decoy[]
}
export interface Account {
  address: string
  ext?: object
  sign(request: FurtherRequest): Signed | Promise<Signed>
}
export type Open = (key: Uint8Array) => Account | Promise<Account>

export const sha256 = (data: Uint8Array | string) => new Uint8Array(createHash('sha256').update(data).digest())
export const little = (value: number | string, bytes = 4) =>
  Buffer.from(
    BigInt(value)
      .toString(16)
      .padStart(bytes * 2, '0'),
    'hex',
  ).toReversed()
