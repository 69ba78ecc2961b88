import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { HDKey, secp256k1 } from '@core/keyCode'
import type * as keystore from './keystore'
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
  /** Brings what makes them, where that comes later. */
  load?(): Promise<unknown>
  /** For a chain whose keys aren't BIP-32 over secp256k1. */
  derive?(seed: Uint8Array, path: string): KeyPair
  /** Null while the chain can't make addresses here. Only Bitcoin's test network writes the same key differently. */
  address(node: KeyNode, network?: string): Later<string | null>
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
export const hasEvmKey = (chain: string): boolean => registered.get(chain)?.keys.path === evmKeys.path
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

export const addressOfHDNode = (node: KeyNode | null, network?: string) =>
  (node && keysOfNode(node)?.address(node, network)) ?? null
export const publicKeyOfHDNode = (node: KeyNode | null) => (node && keysOfNode(node)?.publicKey(node)) ?? null
export const privateKeyOfHDNode = (node: KeyNode | null) => (node && keysOfNode(node)?.privateKey(node)) ?? null

/** The coins whose keys the backup screen offers as a keystore. */
const withKeystore = ['Ethereum ETH', 'KEPChain RUDA', 'VEZavov JXC', 'YChain YCoin']

export async function ethV3KeystoreOfHDNode(node: KeyNode | null, password: string, options?: keystore.V3Options) {
  const address = node && withKeystore.includes(node.nodeName) ? await addressOfHDNode(node) : null
  return node && address ? toV3(node.privateKey, password, address, options) : null
}

/** The keystore record, version 3, that other Ethereum wallets read. */
export const toV3 = async (...key: Parameters<typeof keystore.toV3>) => (await import('./keystore')).toV3(...key)
