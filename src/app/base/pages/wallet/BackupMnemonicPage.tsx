import { Button } from 'antd-mobile'
import { _t, AppConfig } from '@core/globals'
import { copySecret } from '../../ui/copySecret'
import { SECOND_TAP } from '../../ui/navigation/Layer'
import { QRCode } from '../../ui/qr'
import { WordList, WORDS } from './mnemonicParts'
import { SecretPage } from './SecretPage'
import './wallet.css'

interface State {
  isShown: boolean
}

/** Of BIP 39. A wallet that was recovered from a code may have more than twelve words. */
const lengths = [WORDS, 15, 18, 21, 24]

/** The words as a code and as a list. */
export function MnemonicCards({ Mnemonic }: { Mnemonic: string }) {
  const parts = Mnemonic.split(' ')
  const words = lengths.includes(parts.length) ? parts : Array<string>(WORDS).fill('')
  return (
    <>
      <div className="card center">
        <QRCode value={Mnemonic} />
      </div>
      <section className="card text">
        <h2>{_t('backupMnemonicPage.mnemonic')}</h2>
        <WordList words={words} />
      </section>
    </>
  )
}

/** Shows the words of a wallet. The page before has asked for the password. */
export class BackupMnemonicPage extends SecretPage<{ Mnemonic?: string; isOnCard?: boolean }, State> {
  override state = { isShown: false }

  override renderNavigationTitle() {
    return _t('backupMnemonicPage.backupMnemonic')
  }
  override renderPage() {
    const { Mnemonic = '', isOnCard } = this.props
    if (!this.state.isShown && isOnCard)
      return <p className="card info">{_t('createDUDWalletPage.wordsAreNotEnough')}</p>
    if (!this.state.isShown)
      return (
        <>
          <section className="card text">
            <h2>{_t('backupMnemonicPage.mnemonic')}</h2>
            <p>{_t('backupMnemonicPage.whatIsMnemonic')}</p>
          </section>
          <section className="card text">
            <h2>{_t('backupMnemonicPage.qrCode')}</h2>
            <p>
              {_t('backupMnemonicPage.whatIsQRCode')}
              {AppConfig.AppLocalName()}
              {_t('backupMnemonicPage.whatIsQRCode2')}
            </p>
          </section>
        </>
      )
    return <MnemonicCards Mnemonic={Mnemonic} />
  }
  override renderFoot() {
    const { Mnemonic = '' } = this.props
    if (this.state.isShown)
      return (
        <Button block onClick={() => void copySecret(this, Mnemonic)}>
          {_t('backupMnemonicPage.copyMnemonic')}
        </Button>
      )
    // Then another button takes the place of this one: a second tap would copy the words
    const show = () => void this.runDelay(() => this.setState({ isShown: true }), SECOND_TAP)
    return (
      <Button block color="primary" onClick={show}>
        {_t('backupMnemonicPage.showMnemonicPlease')}
      </Button>
    )
  }
}
