import { ScanLine } from 'lucide-react'
import { APP_EVENT } from '@core/events'
import { _t } from '@core/globals'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { type MnemonicLanguage, normalizeMnemonic } from '@nk/blockchain/wallet/mnemonic'
import { platform } from '@platform'
import { MainButton } from '../../ui/MainButton'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'
import { ToastPosition } from '../../ui/overlay'
import { type AimProps, isForCard, LanguageChoice, loadAhead, LossOfTab, WORDS } from './mnemonicParts'
import { simplified } from './traditionalSigns'
import './wallet.css'

interface Props extends AimProps {
  /** Words from a code that was scanned elsewhere. */
  mnemonicStr?: string
  QRCodeCommonScanData?: string | null
}
interface State {
  inputMnemonic: string[]
  mnemonicLanguage: MnemonicLanguage
}

const LANGUAGES: readonly MnemonicLanguage[] = ['en', 'cn', 'ja']

/** Also those of a numbered list. Chinese has no blanks, and each sign is a word. */
const wordsOf = (text: string) =>
  normalizeMnemonic(
    text.replace(/[\p{N}\p{P}\p{S}\p{Cf}]+/gu, ' ').replace(/\p{Script=Han}/gu, (sign) => `${simplified(sign)} `),
  )

/**
 * Text copied from a picture has the words row by row, though they stand in columns. A date above them or a password
 * below may bring a second word for a number: either may be meant.
 */
function inOrderOfNumbers(text: string): string {
  const numbered = Array.from(
    text.normalize('NFKC').matchAll(/(\d+)[^\p{L}\d]*([\p{L}\p{M}]+)/gu), // ① and １ are numbers, too
    ([, n, word]) => [Number(n), word] as const,
  )
  const order = (pairs: typeof numbered) => {
    const words = new Map(pairs)
    const inOrder = Array.from({ length: WORDS }, (_, i) => words.get(i + 1))
    return words.size === WORDS && !inOrder.includes(undefined) ? inOrder.join(' ') : text
  }
  const orders = [order(numbered), order(numbered.toReversed())]
  const fitting = new Set(orders.filter((one) => HDWallet.languageOfMnemonic(one) !== null))
  return fitting.size > 1 ? text : ([...fitting][0] ?? orders[0]!)
}

const unknownIn = (text: string, language: MnemonicLanguage): string[] =>
  wordsOf(text)
    .split(' ')
    .filter((word) => !HDWallet.isValidMnemonicWord(word, language))

/** Takes the twelve words of a wallet: typed, pasted or scanned. */
export class InputMnemonicPage extends NavBarPage<Props, State> {
  override state: State = { inputMnemonic: Array<string>(WORDS).fill(''), mnemonicLanguage: 'en' }
  private readonly cells: (HTMLInputElement | null)[] = []
  private isFirstFocus = true

  override componentDidMount() {
    super.componentDidMount()
    loadAhead('InputMnemonicPasswordPage')
    this.addEvent(APP_EVENT.scanQRMnemonic, (text) => this._dealTheQRCodeReturn(text))
    if (this.props.mnemonicStr) this._dealTheQRCodeReturn(this.props.mnemonicStr)
  }
  override componentDidUpdate({ QRCodeCommonScanData: before }: Props) {
    const { QRCodeCommonScanData: text } = this.props
    if (text && text !== before) this._dealTheQRCodeReturn(text)
  }

  override renderNavigationTitle() {
    return _t('recoverWalletPage.inputMnemonic')
  }
  override navigationRightButton() {
    const scan = () => this.pushPage('qrCodeScanner', { aimQRCodeType: 'scanMnemonic' })
    return <IconButton icon={ScanLine} label={_t('scanQRCodePage.QRCode')} onPress={scan} />
  }

  override renderPage() {
    const { inputMnemonic, mnemonicLanguage } = this.state
    const language = this.language ?? this.likeliest
    return (
      <>
        {this.props.mnemonicStr && <LossOfTab /> /* a scan leads past the page that says it */}
        <p className="card info">{_t('recoverWalletPage.inputBackupMnemonic')}</p>
        <div className="cells">
          {inputMnemonic.length === WORDS && inputMnemonic.map((word, i) => this.renderCell(word, i, language))}
        </div>
        <LanguageChoice
          languages={LANGUAGES}
          selected={mnemonicLanguage}
          onSelect={(chosen) => this.setState({ mnemonicLanguage: chosen })}
        />
      </>
    )
  }
  private renderCell(word: string, i: number, language: MnemonicLanguage) {
    const isLast = i === WORDS - 1
    const isWrong = word !== '' && unknownIn(word, language).length > 0
    // No spelling help: it may send what is typed to a server
    return (
      <label key={i} className={isWrong ? 'wrong' : undefined}>
        <small>{i + 1}</small>
        <input
          ref={(cell) => void (this.cells[i] = cell)}
          value={word}
          aria-invalid={isWrong}
          autoCapitalize="none"
          autoComplete="off"
          autoCorrect="off"
          spellCheck={false}
          enterKeyHint={isLast ? 'go' : 'next'}
          onFocus={() => void this.firstPasteMnemonic()}
          onChange={(event) => this.onInputMnemonicChanged(event.target.value, i)}
          onPaste={(event) => {
            if (this.take(event.clipboardData.getData('text'), true)) event.preventDefault() // a field would drop line breaks
          }}
          onKeyDown={({ key, nativeEvent }) => {
            if (key !== 'Enter' || nativeEvent.isComposing) return
            if (isLast) this.next()
            else this.cells[i + 1]?.focus()
          }}
        />
      </label>
    )
  }
  override renderFoot() {
    const wrong = this.whatIsWrong()
    const missing = wrong && <span translate="no">{wrong}</span> // it names words, maybe all of another language's list
    return (
      <MainButton isReady={this.isInputMnemonicValid()} missing={missing} onPress={() => this.next()}>
        {_t('common.nextButton')}
      </MainButton>
    )
  }

  onInputMnemonicChanged(text: string, index: number) {
    // A keyboard may paste without saying so. What is typed stays in its field: a last word may begin with a shorter one
    const isPasted = !wordsOf(this.state.inputMnemonic[index] ?? '').includes(' ')
    if (isPasted && this.take(text, true)) return
    // Many keyboards add the blank by themselves, and some people do so once more
    const word = text.trimEnd()
    if (word && word !== text) this.cells[index + 1]?.focus()
    this.setState(({ inputMnemonic }) => ({ inputMnemonic: inputMnemonic.with(index, word) }))
  }

  /** Fills all fields with twelve words. If they don't belong together, only when they came at once from the user. */
  private take(text: string, isPasted = false): boolean {
    const words = wordsOf(inOrderOfNumbers(text))
    const inputMnemonic = words.split(' ')
    if (inputMnemonic.length !== WORDS) return false
    if (this.takeMnemonic(words)) return true
    if (isPasted) this.setState({ inputMnemonic }) // a misspelt word shows in its own field
    return isPasted
  }
  private takeMnemonic(text: string): boolean {
    const mnemonicLanguage = HDWallet.languageOfMnemonic(text)
    if (mnemonicLanguage) this.setState({ inputMnemonic: normalizeMnemonic(text).split(' '), mnemonicLanguage })
    return mnemonicLanguage !== null
  }

  async firstPasteMnemonic() {
    if (!this.isFirstFocus) return
    this.isFirstFocus = false
    const text = await platform.clipboard.peek()
    if (text && this.didMount) this.take(text)
  }

  _dealTheQRCodeReturn(text: string) {
    if (!this.takeMnemonic(text))
      this.toastMessage(_t('recoverWalletPage.scanResultIncorrect'), 1000, ToastPosition.CENTER)
  }

  /** Of all fields: who pastes line by line has several words in some, and none in others. */
  private get str() {
    return wordsOf(this.state.inputMnemonic.join(' '))
  }
  private get language(): MnemonicLanguage | null {
    return HDWallet.languageOfMnemonic(this.str)
  }
  /** Of words that don't fit together yet. */
  private get likeliest(): MnemonicLanguage {
    const unknown = (language: MnemonicLanguage) => unknownIn(this.str, language).length
    const { mnemonicLanguage } = this.state
    return LANGUAGES.reduce((best, one) => (unknown(one) < unknown(best) ? one : best), mnemonicLanguage)
  }
  isInputMnemonicValid(): boolean {
    return this.language !== null
  }

  /** In whichever fields the words are. A pasted note may have a title, too. */
  private whatIsWrong(): string | null {
    const { str } = this
    const { length } = str.split(' ')
    if (length < WORDS) {
      // Of words that were pasted into one field nobody sees how many are missing
      const isPasted = this.state.inputMnemonic.some((text) => text.includes(' '))
      return isPasted ? `${_t('recoverWalletPage.inputMnemonic')}: ${length} / ${WORDS}` : null
    }
    const unknown = unknownIn(str, this.likeliest)
    if (unknown.length > 0) return _t('recoverWalletPage.unknownWords').replace('{}', () => unknown.join(', '))
    return `${_t('recoverWalletPage.invalidMnemonic')}\n${_t('recoverWalletPage.invalidMnemonicMsg')}`
  }
  private next() {
    const { str, language } = this
    if (!language)
      this.showAlert(_t('recoverWalletPage.invalidMnemonic'), _t('recoverWalletPage.invalidMnemonicMsg'), {
        text: _t('recoverWalletPage.cancelToCheck'),
        style: 'cancel',
      })
    else if (isForCard(this.props)) this.pushPage('CreateCardWalletPage', { Mnemonic: str, isRecover: true })
    else this.pushPage('InputMnemonicPasswordPage', { Mnemonic: { str, language } })
  }
}
