import { validateMnemonic } from '@scure/bip39'
import { wordlist as en } from '@scure/bip39/wordlists/english.js'
import { wordlist as ja } from '@scure/bip39/wordlists/japanese.js'
import { wordlist as cn } from '@scure/bip39/wordlists/simplified-chinese.js'

/** In the order in which a mnemonic of unknown language is tried. */
export const wordLists = { en, cn, ja }
export type MnemonicLanguage = keyof typeof wordLists

/** The form that keys are made from: Japanese writers put a wide blank between words. */
export const normalizeMnemonic = (words: string): string => words.normalize('NFKD').trim().split(/\s+/).join(' ')

export const isValidMnemonic = (words: string, language: MnemonicLanguage): boolean =>
  validateMnemonic(normalizeMnemonic(words), wordLists[language])

/** The language whose words these are, or null when they are no mnemonic. */
export const languageOfMnemonic = (words: string): MnemonicLanguage | null =>
  (Object.keys(wordLists) as MnemonicLanguage[]).find((language) => isValidMnemonic(words, language)) ?? null
