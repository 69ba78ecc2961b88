import type * as Libraries from './keyLibraries'

// What only keys and signatures need follows the first screen, which shows amounts. Every other page waits for it

export let secp256k1: typeof Libraries.secp256k1
export let schnorr: typeof Libraries.schnorr
export let HDKey: typeof Libraries.HDKey
export let generateMnemonic: typeof Libraries.generateMnemonic
export let mnemonicToSeedSync: typeof Libraries.mnemonicToSeedSync
export let validateMnemonic: typeof Libraries.validateMnemonic
export let wordlists: Readonly<Record<'en' | 'cn' | 'ja', string[]>>

export async function loadKeyCode(): Promise<void> {
  const { en, cn, ja, ...libraries } = await import('./keyLibraries')
  ;({ secp256k1, schnorr, HDKey, generateMnemonic, mnemonicToSeedSync, validateMnemonic } = libraries)
  wordlists = { en, cn, ja }
}
