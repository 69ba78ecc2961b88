import { schnorr, secp256k1 } from '@noble/curves/secp256k1.js'

export { cbc, ecb, gcm } from '@noble/ciphers/aes.js'
export { scrypt } from '@noble/hashes/scrypt.js'
export { HDKey } from '@scure/bip32'
export { generateMnemonic, mnemonicToSeed, mnemonicToSeedSync, validateMnemonic } from '@scure/bip39'
export { wordlist as en } from '@scure/bip39/wordlists/english.js'
export { wordlist as ja } from '@scure/bip39/wordlists/japanese.js'
export { wordlist as cn } from '@scure/bip39/wordlists/simplified-chinese.js'

// The usual table of the curve's multiples is faster only after hundreds of keys, but its making freezes a slow phone
secp256k1.Point.BASE.precompute(4)

export { schnorr, secp256k1 }
