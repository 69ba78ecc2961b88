import { Copy, QrCode } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import type { DOVUruvOKU } from '@nk/blockchain/chain/dovUruv/coin/DOVUruvOKU'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { TextKey } from '../../texts'
import { IconButton, TextInputA } from '../../ui/controls'
import { QRCode } from '../../ui/qr'
import { Sheet } from '../../ui/sheets'
import { NfcSignedBasePage, signByWalletKind } from '../payment/signing'
import { FieldButtons, FieldScanner } from '../qr/fieldScanner'
import type { CommonScanResult } from '../qr/QRCodeCommonScannerPage'
import { whyFailed } from '../../ui/whyFailed'
import './signMessage.css'

export interface SignVerifyProps extends CommonScanResult {
  token: DOVUruvOKU
}

interface Field {
  label: string
  placeholder: string
  value: string
  onChange(text: string): void
  /** The opener has given the value. */
  isFixed: boolean
}

/** In bytes: a denser code can't be read from a phone's screen. */
const LONGEST_CODE = 2000

type Failure = 'signMessageFail' | 'verifyMessageFail'
const noticeOf = (failure: Failure, reason: string) =>
  [_t(`MessageSignPage.${failure}`), `${_t(`MessageSignPage.${failure}Msg`)}: ${reason}`] as const

/** What signing a message and verifying one share: long texts that come and go by clipboard and code. */
export class SignVerifyBasePage<P, S> extends NfcSignedBasePage<P & SignVerifyProps, S> {
  private readonly scanner = new FieldScanner(this)

  override componentDidUpdate(before: SignVerifyProps): void {
    this.scanner.update(before, this.props)
  }

  /** Asks for the password of a wallet on this phone. Other wallets have no key here. */
  protected withPassword(
    message: string,
    failure: Failure,
    use: (wallet: HDWallet, password: string) => unknown,
  ): void {
    signByWalletKind(this.props.token.BelongToWallet, {
      HD: async (account) => {
        const wallet = account as HDWallet
        const wrong = noticeOf(failure, _t('common.walletAccountPwIncorrect'))
        const password = await this.passwordOf(wallet, _t('MessageSignPage.inputPassword'), message, ...wrong)
        if (password !== null) use(wallet, password)
      },
    })
  }
  /**
   * Null when the work fails: the user has read why.
   * @param unknown the text for reasons that the app has no sentence for
   */
  protected async attempt<T>(busy: string, failure: Failure, work: () => Promise<T>, unknown?: TextKey) {
    try {
      // Deriving the key stops the screen: the toast must be drawn before
      return await this.waitFor(this.pause(200).then(work), { busy })
    } catch (error) {
      this.showAlert(...noticeOf(failure, whyFailed(error, unknown)))
      return null
    }
  }

  _renderInputView({ label, placeholder, value, onChange, isFixed }: Field): ReactNode {
    if (isFixed) return this._renderShowingView(label, value)
    const take = (text: string) => text && onChange(text)
    const buttons = (
      <span className="text-buttons">
        <FieldButtons label={label} value={value} scanner={this.scanner} onPaste={take} onScan={take} />
        {this.renderCodeButton(label, value)}
      </span>
    )
    return (
      <div className="long-text">
        <TextInputA
          multiline
          label={label}
          placeholder={placeholder}
          value={value}
          onChangeText={onChange}
          end={buttons}
        />
      </div>
    )
  }
  _renderShowingView(label: string, text: string | undefined): ReactNode {
    if (!text) return null
    const copy = () => void this.copy(text, _t('MessageSignPage.copySuccess'), 600)
    return (
      <section className="card shown-text" aria-label={label}>
        <div className="pair">
          <small>{label}</small>
          <span className="text-buttons">
            <IconButton icon={Copy} label={`${_t('common.copy')}: ${label}`} onPress={copy} />
            {this.renderCodeButton(label, text)}
          </span>
        </div>
        <p tabIndex={0}>{text}</p>
      </section>
    )
  }
  private renderCodeButton(label: string, text: string): ReactNode {
    const name = `${_t('MessageSignPage.showCode')}: ${label}`
    return <IconButton icon={QrCode} label={name} disabled={!text} onPress={() => this.showCode(label, text)} />
  }
  private showCode(label: string, text: string): void {
    if (new TextEncoder().encode(text).length > LONGEST_CODE) return this.toastMessage(_t('MessageSignPage.tooLong'))
    this.showPrompt(
      <Sheet title={label}>
        <div className="card center">
          <QRCode value={text} logo="" />
        </div>
      </Sheet>,
    )
  }
}
