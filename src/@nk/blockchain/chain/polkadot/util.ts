import { blake2b } from '@noble/hashes/blake2.js'
import { bytesToHex, concatBytes, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { base58, base64 } from '@scure/base'
import { BigNumber } from '@core/bigNumber'
import { reasonOf, Tools } from '@core/tools'
import { decoded, oneAddressForm } from '../account/bytes'
import { NorvikDAduriUtil } from '../evm/util'
import { hexText } from '../hexText'
import type { KeyNode } from '../keys'
import { unitsOf, valueFormatter } from '../units'

const unitMap = { plancks: '1', dot: '10000000000' }
/** In plancks. What has to stay: the deposit of the relay chain, and a fee. */
const RESERVE = 10_154_000_000
/** The key ring's PKCS #8 frame: before the secret, and between it and the public key. */
const FRAME = ['3053020101300506032b657004220420', 'a123032100'] as const

export const formatDOTValue = valueFormatter(unitMap, ['plancks', 'dot'])

/** SS58 with the prefix 0, that of the Polkadot network. */
function encodeAddress(publicKey: Uint8Array): string {
  const body = concatBytes(Uint8Array.of(0), publicKey)
  const checksum = blake2b(concatBytes(utf8ToBytes('SS58PRE'), body)).subarray(0, 2)
  return base58.encode(concatBytes(body, checksum))
}
const isValidatdAduriAddress = (address: string): boolean =>
  decoded(() => encodeAddress(base58.decode(address).subarray(1, 33))) === address &&
  base58.decode(address).length === 35

/** The sr25519 pair of a 32-byte seed. The curve loads when a key is first needed. */
async function keypairFromPrivateKey(seed: Uint8Array) {
  const { getPublicKey, secretFromSeed, sign } = await import('@scure/sr25519')
  const secret = secretFromSeed(seed)
  return { secret, publicKey: getPublicKey(secret), sign: (message: Uint8Array) => sign(secret, message) }
}

/** `KeyStore` is the account file that other Polkadot wallets import. It has no password. */
async function dotKeysOfNode({ privateKey }: KeyNode) {
  const { secret, publicKey } = await keypairFromPrivateKey(privateKey).catch((cause: unknown) =>
    Promise.reject(new Error(`dot node to address err: ${reasonOf(cause)}`, { cause })),
  )
  const address = encodeAddress(publicKey)
  const encoded = base64.encode(concatBytes(hexToBytes(FRAME[0]), secret, hexToBytes(FRAME[1]), publicKey))
  const encoding = { content: ['pkcs8', 'sr25519'], type: ['none'], version: '3' }
  const keys = {
    KeyStore: JSON.stringify({ encoded, encoding, address, meta: {} }),
    PublicKey: `0x${bytesToHex(publicKey)}`,
    PrivateKey: `0x${bytesToHex(privateKey)}`,
  }
  return { address, keys }
}

export interface Receiver {
  readonly toAddress: string
  /** In plancks. */
  readonly amount: string
}
/** What a payment has as `ToAddress`. A plain address, as an offline device gives it, is one receiver. */
export function receiversIn(text: string, amount = '0'): Receiver[] {
  const list = Tools.JSONParse<Receiver[]>(text)
  return Array.isArray(list) ? list : [{ toAddress: text, amount: text ? amount : '0' }]
}

const { bufferToHex, unsignRawTx, format_fields } = NorvikDAduriUtil

export const PolkadotUtil = {
  ...unitsOf(unitMap, { coin: 'dot', toSmallest: 'toSatoshi', toCoin: 'toDOT', fromFiat: 'fiatToSatoshi' }),
  /** Whether a transfer leaves more than the reserve. Both in plancks. */
  isBalanceEnough: (balance: BigNumber.Value, amount: BigNumber.Value): boolean =>
    BigNumber(balance).minus(RESERVE).gt(amount),

  ...oneAddressForm,
  toChecksumAddress: oneAddressForm.toHumanAddress,
  /** Also of a payment's `ToAddress`: of several, the first. */
  toHumanAddress: (text: string): string => receiversIn(text)[0]?.toAddress ?? '',
  isValidatdAduriAddress,
  encodeDotAddress: (publicKey: string): string => encodeAddress(Tools.hexToBytes(publicKey)),
  keypairFromPrivateKey,
  dotKeysOfNode,
  /** The hash of an extrinsic. */
  toHash: (extrinsic: string): string => bufferToHex(blake2b(Tools.hexToBytes(extrinsic), { dkLen: 32 })),

  ...hexText,
  bufferToHex,
  unsignRawTx,
  format_fields,
}
