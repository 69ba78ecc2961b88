import { Copy, QrCode } from 'lucide-react'
import { _t, Android } from '@core/globals'
import { Tools } from '@core/tools'
import type { CoinKeys } from '@nk/blockchain/wallet/keyBackup'
import { IconButton } from '../../ui/controls'
import { copySecret } from '../../ui/copySecret'
import { QRCode } from '../../ui/qr'
import { AddressCaveat } from '../token/AddressCaveat'
import { SecretPage } from './SecretPage'
import './wallet.css'

const SHOWN_ENDS = 2048 // of a longer public key
const LONGEST_CODE = 999
const LONGEST_COPY = 524288 // Android's clipboard takes no more

/** Shows the keys of one coin. The page before has asked for the password. */
export class BackupPrivateKeyPage extends SecretPage<CoinKeys & { isTestChainOnly?: boolean }> {
  override renderNavigationTitle() {
    return _t('coinInformationPage.backupPrivateKey')
  }
  override renderPage() {
    const { publicKey, privateKey, keyStore, XMRKeys } = this.props
    const gap = '\n...\n...\n...\n'
    return (
      <>
        {this.props.isTestChainOnly && <AddressCaveat caveat="testChainOnly" />}
        <p className="card info">{_t('coinInformationPage.keyWarning')}</p>
        {this.renderKey(_t('coinInformationPage.publicKeyString'), publicKey, {
          shown: Tools.ellipsizeStrMiddle(publicKey ?? '', SHOWN_ENDS, SHOWN_ENDS, gap),
          canCopy: !Android || (publicKey ?? '').length <= LONGEST_COPY,
        })}
        {this.renderKey(_t('coinInformationPage.privateKeyString'), privateKey)}
        {this.renderKey(_t('coinInformationPage.keyStoreString'), keyStore)}
        {this.renderKey(_t('coinInformationPage.publicViewKey'), XMRKeys?.PublicViewKey)}
        {this.renderKey(_t('coinInformationPage.publicSpendKey'), XMRKeys?.PublicSpendKey)}
        {this.renderKey(_t('coinInformationPage.privateViewKey'), XMRKeys?.PrivateViewKey)}
        {this.renderKey(_t('coinInformationPage.privateSpendKey'), XMRKeys?.PrivateSpendKey)}
      </>
    )
  }

  private renderKey(title: string, key: string | null | undefined, { shown = key, canCopy = true } = {}) {
    if (!key) return null
    return (
      <section className="card key">
        <div className="pair">
          <h2>{title}</h2>
          <span>
            {key.length <= LONGEST_CODE && (
              <IconButton icon={QrCode} label={_t('backupMnemonicPage.qrCode')} onPress={() => this.showCode(key)} />
            )}
            {canCopy && (
              <IconButton
                icon={Copy}
                label={_t('coinInformationPage.copy')}
                onPress={() => void copySecret(this, key)}
              />
            )}
          </span>
        </div>
        <pre tabIndex={0} translate="no">
          {shown}
        </pre>
      </section>
    )
  }
  private showCode(key: string) {
    this.showPrompt(
      <button type="button" className="code-layer" aria-label={_t('common.close')} onClick={() => this.dismissPrompt()}>
        <QRCode value={key} />
      </button>,
      innerHeight,
    )
  }
}
