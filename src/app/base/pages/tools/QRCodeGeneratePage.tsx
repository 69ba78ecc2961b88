import { X } from 'lucide-react'
import { _t } from '@core/globals'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton, TextInputA } from '../../ui/controls'
import { QRCode } from '../../ui/qr'
import './tools.css'

/** In bytes: the largest QR code, with the least error correction. */
const CAPACITY = 2953

export class QRCodeGeneratePage extends NavBarPage<object, { QRCodeText: string }> {
  override state = { QRCodeText: '' }

  private get isTooLong() {
    return new TextEncoder().encode(this.state.QRCodeText).length > CAPACITY
  }

  override renderNavigationTitle() {
    return _t('settingPage.generateQRCode')
  }
  override navigationLeftButton() {
    return <IconButton icon={X} label={_t('common.close')} onPress={() => this.pagePopBack()} />
  }
  override renderPage() {
    return (
      <div className="generator">
        <TextInputA
          multiline
          label={_t('settingPage.inputTextToQRCode')}
          value={this.state.QRCodeText}
          onChangeText={(text) => this.onInputTextChanged(text)}
          wrong={this.isTooLong && _t('settingPage.textTooLong')}
        />
        {this.renderQRCode()}
      </div>
    )
  }
  renderQRCode() {
    const { QRCodeText } = this.state
    if (!QRCodeText || this.isTooLong) return null
    return (
      <div className="card center">
        <QRCode value={QRCodeText} />
      </div>
    )
  }

  onInputTextChanged(QRCodeText: string) {
    this.setState({ QRCodeText })
  }
}
