import { Copy } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { LIMIT } from '@core/spans'
import { PROMISE_TIMEOUT, reasonOf, Tools } from '@core/tools'
import { CardRefusal, NewCardWallet } from '@nk/blockchain/card/issuing'
import { isGivenUp, NFCManager } from '@nk/blockchain/card/nfcManager'
import { isKey1PasswordValid } from '@nk/blockchain/card/record'
import { generateRandomMnemonic, languageOfMnemonic } from '@nk/blockchain/wallet/mnemonic'
import { platform } from '@platform'
import { CardPage } from './CardPage'
import { CardPasswordField } from './parts'
import { MainButton } from '../../ui/MainButton'
import { whyFailed } from '../../ui/whyFailed'
import './cardWallet.css'

interface Props {
  /** Without them the page makes new words, and shows them in the end. */
  Mnemonic?: string
  /** The words are those of a lost card. */
  isRecover?: boolean
}
interface State {
  newCardWallet: NewCardWallet | null
  inputKey1: string
  /** What the server or the phone said of the last failure. */
  debugMessage: string
}

/** Writes a wallet onto an empty card. Its owner binds it afterwards. */
export class CreateCardWalletPage extends CardPage<Props, State> {
  override state: State = { newCardWallet: null, inputKey1: '', debugMessage: '' }

  override componentDidMount(): void {
    super.componentDidMount()
    platform.clipboard.clear() // the words may have come through it
    void this.prepare()
  }
  private async prepare(): Promise<void> {
    const { Mnemonic, isRecover = false } = this.props
    const words = Mnemonic ?? (await generateRandomMnemonic('en'))
    if (words && languageOfMnemonic(words)) this.setState({ newCardWallet: new NewCardWallet(words, isRecover) })
  }

  private async attempt(wallet: NewCardWallet): Promise<void> {
    this.setState({ debugMessage: '' })
    try {
      const text = await (wallet.registered && !this.props.isRecover
        ? this.findSameCard(wallet)
        : this.register(wallet))
      this.showNFCActivityMessage(_t('createDUDWalletPage.creatingWallet_writingToCard'))
      await NFCManager.writeNDEFText(text)
    } catch (error) {
      return this.createCardError(error)
    }
    await this.showSuccess(_t('createDUDWalletPage.createWalletSuccess'))
    if (this.props.Mnemonic) this.popToPage('ToolsPage')
    else this.pushPage('ShowAutoMnemonicPage', { Mnemonic: wallet.Mnemonic, CardID: wallet.registered?.CardID })
  }

  /** Checks the card and leaves its record with the server. Gives the text to write. */
  private async register(wallet: NewCardWallet): Promise<string> {
    const Key1 = this.state.inputKey1
    if (this.props.isRecover) {
      await this.step(_t('createDUDWalletPage.creatingWallet_createData'))
      await wallet.recoverKey0(Key1)
    }
    const tag = await this.waitForCard()
    if (tag.nfcID === wallet.registered?.NFCID) return wallet.textToRepeat(tag) // it may have been written after all
    this.showNFCActivityMessage(_t('createDUDWalletPage.creatingWallet_checkCard'))
    const CardID = await wallet.checkCard(tag)
    await this.step(_t('createDUDWalletPage.creatingWallet_registeringServer'))
    return wallet.register(tag.nfcID, CardID, Key1)
  }
  private async findSameCard(wallet: NewCardWallet): Promise<string> {
    return wallet.textToRepeat(await this.waitForCard())
  }
  private waitForCard() {
    return Tools.timeoutForPromise(this.readTag(), LIMIT.patient)
  }
  /** Stretching the password stops the screen: the text must be drawn before. */
  private step(text: string): Promise<void> {
    this.showNFCActivityMessage(text)
    return this.pause(100)
  }

  private createCardError(error: unknown): void {
    if (!this.didMount) return
    const reason = error === PROMISE_TIMEOUT ? _t('createDUDWalletPage.waitingTimeOut') : whyFailed(error)
    this.endNFCAction(reason)
    const isTechnical = !(error instanceof CardRefusal || error === PROMISE_TIMEOUT || isGivenUp(error))
    this.setState({ debugMessage: isTechnical ? reasonOf(error) : '' })
    if (error instanceof CardRefusal && error.reason === 'someInfoHadInCard2')
      this.showAlert(_t('createDUDWalletPage.attention'), reason, { text: _t('createDUDWalletPage.cancelCreate') })
    else if (!isGivenUp(error)) this.showAlert(_t('createDUDWalletPage.createFail'), reason)
  }

  override renderNavigationTitle(): ReactNode {
    return _t(this.props.isRecover ? 'settingPage.recoverCardWallet' : 'settingPage.createCardWallet')
  }
  override renderPage(): ReactNode {
    const { newCardWallet, inputKey1, debugMessage } = this.state
    return (
      <>
        <CardPasswordField
          label={_t('createDUDWalletPage.key1Password')}
          value={inputKey1}
          disabled={!!newCardWallet?.registered} // the server has it
          onChange={(digits) => this.setState({ inputKey1: digits })}
        />
        <p className="card info">
          {_t(this.props.isRecover ? 'createDUDWalletPage.recoverGuide' : 'createDUDWalletPage.createGuide')}
        </p>
        {debugMessage && (
          <div className="card quiet card-failure">
            <button type="button" className="link" onClick={() => void this.copy(debugMessage)}>
              <Copy />
              {_t('createDUDWalletPage.copyMessage')}
            </button>
          </div>
        )}
      </>
    )
  }
  override renderFoot(): ReactNode {
    const { newCardWallet, inputKey1 } = this.state
    return (
      <MainButton
        isReady={!!newCardWallet && isKey1PasswordValid(inputKey1)}
        missing={inputKey1 ? null : _t('createDUDWalletPage.passwordErrorMsg')}
        onPress={() => void this.attempt(newCardWallet!)}
      >
        {_t(this.props.isRecover ? 'createDUDWalletPage.recoverButton' : 'createDUDWalletPage.createButton')}
      </MainButton>
    )
  }
}
