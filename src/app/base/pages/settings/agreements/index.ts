import { AppLanguage } from '@core/globals'
import * as en from './en'
import * as ja from './ja'
import * as zhHans from './zhHans'
import * as zhHant from './zhHant'

export interface Agreement {
  /** A paragraph before the sections. */
  illustrate?: string
  protocolText: { title: string; items: readonly (string | false)[] }[]
}

/** Both texts in the user's language. One without texts of its own reads simplified Chinese. */
export function agreements(): { userAgreement: Agreement; privacyPolicy: Agreement } {
  const { CurrentLanguage: language } = AppLanguage
  if (language.includes('ja')) return ja
  if (!language || language.includes('en')) return en
  return language.includes('zh-Hant') ? zhHant : zhHans
}
