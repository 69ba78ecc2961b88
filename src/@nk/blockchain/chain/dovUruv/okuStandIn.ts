import { bech32m } from '@scure/base'
import type { OKUSignature } from '../../../../platform/okuSignature'

// Where the phone has no library with the chain's own signature schemes, this one answers with another. Its addresses are
// valid nowhere else, so no real coins can be sent to them, and no real address passes here.
const MAIN = 'okusim'
const TEST = 'okusimt'
const KEY_TYPES = [0, 262, 265, 268, 274, 280, 286, 513]

export const addressOfHash = (hash: Uint8Array): string => bech32m.encode(MAIN, bech32m.toWords(hash))
export function hashOfAddress(address: string, prefix = MAIN): Uint8Array | null {
  const decoded = bech32m.decodeUnsafe(address)
  const hash = decoded?.prefix === prefix ? bech32m.fromWordsUnsafe(decoded.words) : null
  return hash?.length === 20 ? hash : null
}

/** What uses keys comes when it is first needed. */
export const loadSigning = () => import('./okuStandInSigning')
const signing = async () => (await loadSigning()).signing

export const standIn: OKUSignature = {
  getSupportedKeyTypes: () => KEY_TYPES,
  validateAddress: (address, isTestnet) => hashOfAddress(address, isTestnet ? TEST : MAIN) !== null,

  createKeyWithSeed: async (...given) => (await signing()).createKeyWithSeed(...given),
  signMessage: async (...given) => (await signing()).signMessage(...given),
  verifySignedMessage: async (...given) => (await signing()).verifySignedMessage(...given),
  selectCoins: async (...given) => (await signing()).selectCoins(...given),
  createTransaction: async (...given) => (await signing()).createTransaction(...given),
  decodeTransaction: async (...given) => (await signing()).decodeTransaction(...given),
}
