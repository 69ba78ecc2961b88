import { concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import {
  generateMnemonic,
  mnemonicToSeed as mnemonicToSeedInSteps,
  mnemonicToSeedSync,
  validateMnemonic,
  wordlists,
} from '@core/keyCode'
import { Tools } from '@core/tools'

export type MnemonicLanguage = keyof typeof wordlists

const wordlist = (language: string) => wordlists[language as MnemonicLanguage] ?? wordlists.en

/** One form for what people type, paste and scan: capitals, line breaks and Japanese blanks make no other wallet. */
export const normalizeMnemonic = (words: string) => words.normalize('NFKD').trim().toLowerCase().split(/\s+/).join(' ')

/** Twelve new words. Null when the phone gives no random numbers. */
export async function generateRandomMnemonic(language = 'en'): Promise<string | null> {
  try {
    return generateMnemonic(wordlist(language), 128)
  } catch {
    console.error('generate mnemonic fail')
    return null
  }
}

export const isValidMnemonic = (mnemonic: string, language: string): boolean =>
  language in wordlists && validateMnemonic(normalizeMnemonic(mnemonic), wordlist(language))

export const isValidMnemonicWord = (word: string, language: string): boolean =>
  language in wordlists && wordlist(language).some((known) => known.normalize('NFKD') === normalizeMnemonic(word))

/** The language of words that a person typed or scanned. */
export const languageOfMnemonic = (mnemonic: string): MnemonicLanguage | null =>
  (['en', 'cn', 'ja'] as const).find((language) => isValidMnemonic(mnemonic, language)) ?? null

export const mnemonicToSeed = (mnemonic: string, passphrase = ''): Uint8Array =>
  mnemonicToSeedSync(normalizeMnemonic(mnemonic), passphrase)
/** The same without a stop of the screen. */
export const mnemonicToSeedAside = (mnemonic: string, passphrase = ''): Promise<Uint8Array> =>
  mnemonicToSeedInSteps(normalizeMnemonic(mnemonic), passphrase)

// At rest everything is enciphered under the wallet password; the password itself is nowhere

export const EncryptMnemonicData = (mnemonic: string, password: string): string =>
  Tools.AESEncrypt(normalizeMnemonic(mnemonic), password)
export const DecryptMnemonicData = (data: string, password: string): string => Tools.AESDecrypt(data, password)

export const EncryptPassphraseData = (passphrase: string, password: string): string =>
  Tools.AESEncrypt(passphrase, password)
export const DecryptPassphraseData = (data: string, password: string): string => Tools.AESDecrypt(data, password)

const CHECK = 'password'
/** To try passwords on it costs as much as on the mnemonic. */
export const EncryptPasswordHash = (password: string): string => Tools.AESEncrypt(CHECK, password)
export const isPasswordOfHash = (hash: string, password: string): boolean => Tools.AESDecrypt(hash, password) === CHECK

/** The same on every phone. It travels to servers, so it is made from the seed, which nobody can guess. */
export const generateUniqueTag = (mnemonic: string, passphrase: string, accountIndex: number): string =>
  Tools.toHash(concatBytes(utf8ToBytes(`wallet tag ${accountIndex}`), mnemonicToSeed(mnemonic, passphrase)))
