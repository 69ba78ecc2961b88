import type * as Libraries from './keyLibraries'

// What only keys, signatures and sealed texts need follows the first screen, which shows amounts. Whatever comes after it
// waits for this code

export let cbc: typeof Libraries.cbc
export let ecb: typeof Libraries.ecb
export let gcm: typeof Libraries.gcm
export let scrypt: typeof Libraries.scrypt
export let secp256k1: typeof Libraries.secp256k1
export let schnorr: typeof Libraries.schnorr
export let HDKey: typeof Libraries.HDKey
export let generateMnemonic: typeof Libraries.generateMnemonic
export let mnemonicToSeed: typeof Libraries.mnemonicToSeed
export let mnemonicToSeedSync: typeof Libraries.mnemonicToSeedSync
export let validateMnemonic: typeof Libraries.validateMnemonic
export let wordlists: Readonly<Record<'en' | 'cn' | 'ja', string[]>>

export async function loadKeyCode(): Promise<void> {
  const { en, cn, ja, ...libraries } = await import('./keyLibraries')
  ;({ cbc, ecb, gcm, scrypt, secp256k1, schnorr, HDKey } = libraries)
  ;({ generateMnemonic, mnemonicToSeed, mnemonicToSeedSync, validateMnemonic } = libraries)
  wordlists = { en, cn, ja }
}
