import { ctr } from '@noble/ciphers/aes.js'
import { pbkdf2Async } from '@noble/hashes/pbkdf2.js'
import { scryptAsync } from '@noble/hashes/scrypt.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex, concatBytes, randomBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { HDKey, secp256k1 } from './keyCode'
import { registered } from './registry'
import { encodeWif, publicKeyToAddress } from './utxo/address'

export interface KeyPair {
  readonly privateKey: Uint8Array
  readonly publicKey: Uint8Array
}
/** The key of one coin, derived from a wallet's seed. Lives only while one operation runs. */
export interface KeyNode extends KeyPair {
  /** Name of the main coin of the chain that the key belongs to. */
  readonly nodeName: string
  readonly KeyType?: number
}
export interface KeyOwner {
  readonly BelongToChain: string | null
  readonly AddressIndex: number
  readonly KeyType?: number
}

type Later<T> = T | Promise<T>
/** Where a chain's keys come from, and the forms in which it writes them. */
export interface ChainKeys<Public = unknown, Private = unknown> {
  /** Fixed for ever: every signature derives the stored address again. */
  path(owner: KeyOwner): string
  /** For a chain whose keys aren't BIP-32 over secp256k1. */
  derive?(seed: Uint8Array, path: string): KeyPair
  /** Null while the chain can't make addresses here. */
  address(node: KeyNode): Later<string | null>
  publicKey(node: KeyNode): Later<Public>
  privateKey(node: KeyNode): Later<Private>
  /** What a new coin keeps of its key besides the address. */
  keptByCoin?(node: KeyNode): object
}

export const bip44 = (coinType: number) => (owner: KeyOwner) => `m/44'/${coinType}'/0'/0/${owner.AddressIndex}`

/** Legacy addresses of the compressed key, and WIF. */
export const utxoKeys = (coinType: number, p2pkh: readonly number[], wif: number): ChainKeys<string, string> => ({
  path: bip44(coinType),
  address: (node) => publicKeyToAddress(node.publicKey, p2pkh),
  publicKey: (node) => bytesToHex(node.publicKey),
  privateKey: (node) => encodeWif(node.privateKey, wif),
})

/** All EVM chains share one path, so a wallet has one address on them. */
export const evmKeys: ChainKeys<string, string> = {
  path: bip44(60),
  address: (node) => evmAddress(node.publicKey),
  publicKey: (node) => `0x${bytesToHex(node.publicKey)}`,
  privateKey: (node) => `0x${bytesToHex(node.privateKey)}`,
}
export const evmAddress = (publicKey: Uint8Array): string =>
  `0x${bytesToHex(keccak_256(uncompressed(publicKey)).subarray(12))}`
export const hasEvmKey = (chain: string): boolean => registered.get(chain)?.keys === evmKeys
const uncompressed = (publicKey: Uint8Array) => secp256k1.Point.fromBytes(publicKey).toBytes(false).subarray(1)

const mainCoinName = ({ names }: { names: { COIN_NAME: Readonly<Record<string, string>> } }) =>
  Object.values(names.COIN_NAME)[0]!
const keysOfNode = (node: KeyNode | null) =>
  node && [...registered.values()].find((chain) => mainCoinName(chain) === node.nodeName)?.keys

export function HDNodeForToken(seed: Uint8Array, owner: KeyOwner): KeyNode | null {
  const chain = registered.get(owner.BelongToChain ?? '')
  if (!chain) return null
  const path = chain.keys.path(owner)
  const { privateKey, publicKey } = chain.keys.derive?.(seed, path) ?? HDKey.fromMasterSeed(seed).derive(path)
  const node = { nodeName: mainCoinName(chain), privateKey: privateKey!, publicKey: publicKey! }
  return owner.KeyType === undefined ? node : { ...node, KeyType: owner.KeyType }
}

export const addressOfHDNode = (node: KeyNode | null) => (node && keysOfNode(node)?.address(node)) ?? null
export const publicKeyOfHDNode = (node: KeyNode | null) => (node && keysOfNode(node)?.publicKey(node)) ?? null
export const privateKeyOfHDNode = (node: KeyNode | null) => (node && keysOfNode(node)?.privateKey(node)) ?? null

interface V3Options {
  salt?: Uint8Array
  iv?: Uint8Array
  uuid?: Uint8Array
  kdf?: string
  dklen?: number
  cipher?: string
  n?: number
  r?: number
  p?: number
  c?: number
}

/** The coins whose keys the backup screen offers as a keystore. */
const withKeystore = ['Ethereum ETH', 'KEPChain RUDA', 'VEZavov JXC', 'YChain YCoin']

export async function ethV3KeystoreOfHDNode(node: KeyNode | null, password: string, options?: V3Options) {
  const address = node && withKeystore.includes(node.nodeName) ? await addressOfHDNode(node) : null
  return node && address ? toV3(node.privateKey, password, address, options) : null
}

/** The keystore record, version 3, that other Ethereum wallets read. */
export async function toV3(privateKey: Uint8Array, password: string, address: string, options: V3Options = {}) {
  const { kdf = 'scrypt', dklen = 32, cipher = 'aes-128-ctr', n = 262144, r = 8, p = 1, c = 262144 } = options
  const { salt = randomBytes(32), iv = randomBytes(16), uuid = randomBytes(16) } = options
  if (kdf !== 'scrypt' && kdf !== 'pbkdf2') throw new Error('Unsupported kdf')
  if (cipher !== 'aes-128-ctr') throw new Error('Unsupported cipher')

  const secret = utf8ToBytes(password)
  const derived =
    kdf === 'scrypt'
      ? await scryptAsync(secret, salt, { N: n, r, p, dkLen: dklen, maxmem: 2 ** 30 })
      : await pbkdf2Async(sha256, secret, salt, { c, dkLen: dklen })
  const ciphertext = ctr(derived.slice(0, 16), iv).encrypt(privateKey)
  return {
    version: 3,
    id: uuidText(uuid),
    address: address.replace(/^0x/, ''),
    crypto: {
      ciphertext: bytesToHex(ciphertext),
      cipherparams: { iv: bytesToHex(iv) },
      cipher,
      kdf,
      kdfparams: { dklen, salt: bytesToHex(salt), ...(kdf === 'scrypt' ? { n, r, p } : { c, prf: 'hmac-sha256' }) },
      mac: bytesToHex(keccak_256(concatBytes(derived.slice(16, 32), ciphertext))),
    },
  }
}

function uuidText(random: Uint8Array): string {
  const bytes = Uint8Array.from(random)
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  return bytesToHex(bytes).replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5')
}
