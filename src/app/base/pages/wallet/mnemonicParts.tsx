import { type Ref, useId } from 'react'
import { AppConfig, BlockchainDef, _t, RedEvave } from '@core/globals'
import type { MnemonicLanguage } from '@nk/blockchain/wallet/mnemonic'
import type { WalletType } from '@nk/blockchain/chain/registry'
import { isApartFromBrowser, isDeletedWhenUnused, isInTab } from '../../../../platform/storage'
import type { RouteName } from '../../routes'
import { Radio } from '../../ui/choices'
import { UIMgr } from '../../ui/navigation/navigation'
import './wallet.css'

/** Words on their way from screen to screen. They are never stored in this form. */
export interface Mnemonic {
  /** In their order, with single blanks between them. */
  str: string
  language: string
}
export const noMnemonic: Mnemonic = { str: '', language: 'en' }
export const WORDS = 12

/** A card keeps the words of a card wallet; those of all other wallets stay on the phone. */
export interface AimProps {
  aimWalletType?: WalletType
}
export const isForCard = ({ aimWalletType }: AimProps): boolean => aimWalletType === BlockchainDef.WALLET_TYPE.DUD

/** A page that can't be loaded has the app start anew, which forgets the words. */
export function loadAhead(...pages: readonly RouteName[]): void {
  for (const page of pages) UIMgr.load(page).catch(() => {}) // tried again when it is opened
}

/** Where the browser may delete the wallet that is about to be made, or has another one. */
export function LossOfTab() {
  const hasWallet = RedEvave.WalletMgr.WalletAccounts.some(({ WalletType }) => WalletType === 'HD') // one with words
  const isLostSoon = isInTab() && isDeletedWhenUnused()
  const notes = [
    isLostSoon && _t('hdWalletHomePage.toHomeScreenFirst'),
    isLostSoon && hasWallet && _t('hdWalletHomePage.staysInTab'),
    isInTab() && !isLostSoon && _t('hdWalletHomePage.noPrivateTab'),
    isApartFromBrowser() && !hasWallet && _t('hdWalletHomePage.walletInBrowser'),
  ].filter(Boolean)
  return notes.length > 0 && <p className="card info">{notes.join(' ')}</p>
}

/** A Japanese page would draw Chinese words with Japanese signs, and an English voice reads no Chinese. */
export const langOf = (word = '') => (/\p{sc=Han}/u.test(word) ? 'zh-Hans' : /\p{sc=Hira}/u.test(word) ? 'ja' : 'en')

/** A browser that translates the page would show other words, which open no wallet, and send these to a server. */
export const WordList = ({ words, ref }: { words: readonly string[]; ref?: Ref<HTMLOListElement> }) => (
  <ol ref={ref} className="words" translate="no" lang={langOf(words[0])}>
    {words.map((word, i) => (
      <li key={i}>{word}</li>
    ))}
  </ol>
)

const names = { en: 'mnemonicLanguage.EN', cn: 'mnemonicLanguage.CN', ja: 'mnemonicLanguage.JA' } as const

/** Nothing where the build knows one language only. */
export function LanguageChoice({
  languages,
  selected,
  onSelect,
}: {
  languages: readonly MnemonicLanguage[]
  selected: MnemonicLanguage
  onSelect(language: MnemonicLanguage): void
}) {
  const group = useId()
  if (!AppConfig.isSupportMultiMnemonicLanguage) return null
  return (
    <div className="languages" role="radiogroup" aria-label={_t('mnemonicLanguage.title')}>
      {languages.map((language) => (
        <LanguageButton
          key={language}
          group={group}
          text={_t(names[language])}
          language={language}
          isSelected={language === selected}
          onPress={onSelect}
        />
      ))}
    </div>
  )
}

export function LanguageButton<L extends string>({
  group,
  text,
  language,
  onPress,
  isSelected = false,
}: {
  /** The same for all languages of one choice. */
  group: string
  text: string
  language: L
  onPress(language: L): void
  isSelected?: boolean
}) {
  return (
    <Radio group={group} isOn={isSelected} onChange={() => onPress(language)}>
      {text}
    </Radio>
  )
}
