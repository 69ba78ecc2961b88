import { Button } from 'antd-mobile'
import { createRef } from 'react'
import { _t, AppConfig } from '@core/globals'
import { Tools } from '@core/tools'
import { NavBarPage } from '../../ui/BasePage'
import { focusFirst } from '../../ui/navigation/layers'
import { ToastPosition } from '../../ui/overlay'
import { type AimProps, isForCard, langOf, type Mnemonic, noMnemonic, WORDS } from './mnemonicParts'
import './wallet.css'

/** A word and its place: the two copies of a word that occurs twice are two entries. */
interface keepWord {
  index: number
  str: string
}
const wordsOf = (list: readonly keepWord[]) => list.map(({ str }) => str).join()
const isSame = (a: keepWord, b: keepWord) => a.index === b.index && a.str === b.str

interface WordButtonProps {
  keepWord: keepWord
  onPress(word: keepWord): void
}
function MnemonicListButton({ keepWord, onPress, isSelected = false }: WordButtonProps & { isSelected?: boolean }) {
  return (
    <button type="button" className="chip" disabled={isSelected} onClick={() => onPress(keepWord)}>
      {keepWord.str}
    </button>
  )
}
function MnemonicSelectedButton({ keepWord, onPress }: WordButtonProps) {
  return (
    <button type="button" onClick={() => onPress(keepWord)}>
      {keepWord.str}
    </button>
  )
}

interface State {
  selectedWords: keepWord[]
}

/** The user proves to have the words by picking them in their order. */
export class ConfirmMnemonicPage extends NavBarPage<AimProps & { Mnemonic?: Mnemonic }, State> {
  override state: State = { selectedWords: [] }
  private readonly Mnemonic = this.props.Mnemonic ?? noMnemonic
  private readonly allMnemonicWords = this.Mnemonic.str.split(' ').map((str, index) => ({ index, str }))

  private readonly picks = createRef<HTMLDivElement>()

  /** The button that was pressed is disabled, and all have moved. */
  override componentDidUpdate(_: unknown, { selectedWords }: State) {
    if (selectedWords === this.state.selectedWords) return
    focusFirst(this.picks.current?.querySelector('button:enabled'), this.picks.current)
  }

  override renderNavigationTitle() {
    return _t('createWalletPage.checkMnemonic')
  }
  override navigationRightButton() {
    if (!AppConfig.canSkipMnemonicCheck) return null
    return (
      <button type="button" className="link" onClick={() => this.next()}>
        {_t('createWalletPage.skipCheck')}
      </button>
    )
  }

  override renderPage() {
    const { selectedWords } = this.state
    const lang = langOf(this.allMnemonicWords[0]?.str)
    return (
      <>
        <div className="card center">
          <small>{_t('createWalletPage.checkMnemonicTips')}</small>
          <ol className="chosen" translate="no" lang={lang}>
            {selectedWords.map((word) => (
              <li key={word.index}>
                <MnemonicSelectedButton keepWord={word} onPress={this.remove} />
              </li>
            ))}
          </ol>
        </div>
        <div ref={this.picks} className="picks" tabIndex={-1} translate="no" lang={lang}>
          {Tools.shuffle(this.allMnemonicWords).map((word) => (
            <MnemonicListButton
              key={word.index}
              keepWord={word}
              isSelected={selectedWords.some((selected) => isSame(selected, word))}
              onPress={this.select}
            />
          ))}
        </div>
      </>
    )
  }
  override renderFoot() {
    const isComplete = this.state.selectedWords.length === WORDS
    return (
      <Button block color="primary" disabled={!isComplete} onClick={() => this.check()}>
        {_t('createWalletPage.checkMnemonicButton')}
      </Button>
    )
  }

  private select = (word: keepWord) =>
    this.setState(({ selectedWords }) => ({ selectedWords: [...selectedWords, word] }))
  private remove = (word: keepWord) =>
    this.setState(({ selectedWords }) => ({
      selectedWords: selectedWords.filter((selected) => !isSame(selected, word)),
    }))

  /** Only the words count: either copy of a word may stand at either place. */
  private check() {
    if (wordsOf(this.state.selectedWords) !== wordsOf(this.allMnemonicWords))
      return this.showAlert(_t('createWalletPage.checkMnemonicFail'), _t('createWalletPage.checkMnemonicFailMsg'))
    this.toastMessage(_t('createWalletPage.checkMnemonicSuccess'), 2000, ToastPosition.CENTER)
    this.runDelay(() => this.next(), 2200)
  }
  private next() {
    const { Mnemonic } = this
    if (isForCard(this.props)) this.pushPage('CreateCardWalletPage', { Mnemonic: Mnemonic.str })
    else this.pushPage('SetMnemonicPasswordPage', { Mnemonic })
  }
}
