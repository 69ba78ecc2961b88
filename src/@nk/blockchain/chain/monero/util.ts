import { ed25519 } from '@noble/curves/ed25519.js'
import { bytesToNumberLE } from '@noble/curves/utils.js'
import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex, concatBytes } from '@noble/hashes/utils.js'
import { base58xmr } from '@scure/base'
import { littleEndian, oneAddressForm } from '../account/bytes'
import type { KeyNode } from '../keys'
import { unitsOf, valueFormatter } from '../units'

export type MoneroKeys = Readonly<
  Record<'PublicViewKey' | 'PublicSpendKey' | 'PrivateViewKey' | 'PrivateSpendKey', string>
>

const PICONERO = '1000000000000'
/** The first byte of a standard address on the main network. */
const MAINNET = 18

export const formatXMRValue = valueFormatter({ piconero: 1, xmr: PICONERO }, ['piconero', 'xmr'])

function keyPair(bytes: Uint8Array) {
  const scalar = bytesToNumberLE(bytes) % ed25519.Point.Fn.ORDER
  return { secret: littleEndian(scalar, 32), point: ed25519.Point.BASE.multiply(scalar).toBytes() }
}

/**
 * The node's key is the seed of the spend key, and the hash of that the seed of the view key, as in every Monero wallet.
 * The core gives the same, but a new wallet shouldn't wait for its megabytes.
 */
function accountOf({ privateKey }: KeyNode) {
  const spend = keyPair(privateKey)
  return { spend, view: keyPair(keccak_256(spend.secret)) }
}
function keysOfNode(node: KeyNode): MoneroKeys {
  const { spend, view } = accountOf(node)
  return {
    PublicViewKey: bytesToHex(view.point),
    PublicSpendKey: bytesToHex(spend.point),
    PrivateViewKey: bytesToHex(view.secret),
    PrivateSpendKey: bytesToHex(spend.secret),
  }
}
function addressOfNode(node: KeyNode): string {
  const { spend, view } = accountOf(node)
  const body = concatBytes(Uint8Array.of(MAINNET), spend.point, view.point)
  return base58xmr.encode(concatBytes(body, keccak_256(body).subarray(0, 4)))
}

export const MoneroUtil = {
  ...unitsOf(
    { piconero: '1', monero: PICONERO },
    { coin: 'monero', alias: 'xmr', toSmallest: 'toPiconero', toCoin: 'toMonero', fromFiat: 'fiatToPiconero' },
  ),
  ...oneAddressForm,
  /** The outline of a standard address. Its checksum is tested by the core, when a payment is built. */
  isValidatdAduriAddress: (address: string): boolean => /^4[\dAB].{93}$/.test(address),
  keysOfNode,
  addressOfNode,
}
