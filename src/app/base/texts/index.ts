import { details } from './details'
import { devices } from './devices'
import { exchange } from './exchange'
import { homes } from './homes'
import type { Text, Texts } from './languages'
import { management } from './management'
import { orders } from './orders'
import { payment } from './payment'
import { shell } from './shell'
import { wallets } from './wallets'
import { walletTab } from './walletTab'

/** Two files may add to one group, but never hold the same text. */
const files = [shell, wallets, homes, payment, details, orders, devices, management, exchange, walletTab] as const
const thisLanguageName: Text = ['English', '简体中文', '繁體中文', '日本語']

type Merged<F> = (F extends unknown ? (file: F) => void : never) extends (all: infer All) => void ? All : never
type Groups = Merged<(typeof files)[number]>
/** Every text that exists: "tab.wallet", "common.cancel" and so on. */
export type TextKey = 'thisLanguageName' | { [G in keyof Groups]: `${G}.${keyof Groups[G] & string}` }[keyof Groups]

/** One table for each language, from a text's key to the text. */
export const packs = { en: pack(0), zh_Hans: pack(1), zh_Hant: pack(2), ja: pack(3) }

function pack(language: 0 | 1 | 2 | 3) {
  const groups = files.flatMap((file) => Object.entries<Texts[string]>(file))
  const texts = groups.flatMap(([group, names]) =>
    Object.entries(names).map(([name, text]) => [`${group}.${name}`, text[language]]),
  )
  return { thisLanguageName: thisLanguageName[language], ...Object.fromEntries(texts) } as Record<TextKey, string>
}
