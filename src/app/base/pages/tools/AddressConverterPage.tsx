import { Copy, ScanLine } from 'lucide-react'
import { APP_EVENT } from '@core/events'
import { _t } from '@core/globals'
import { withoutBlanks } from '@core/plainAddress'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton, TextInputA } from '../../ui/controls'
import { ToastPosition } from '../../ui/overlay'
import { type CashChain, type Conversion, convertAddress } from './addressConverter'
import './tools.css'

/** Shows an address in its other written form, as it is typed. */
abstract class AddressConverterPage extends NavBarPage<object, { inputAddress: string }> {
  protected abstract readonly chain: CashChain
  override state = { inputAddress: '' }

  override componentDidMount() {
    super.componentDidMount()
    this.addEvent(APP_EVENT.scanQRCodeString, (text) => this._dealReceiptQRCode(text))
  }

  override renderNavigationTitle() {
    return _t(`settingPage.changeTo${this.chain}Address`)
  }
  override renderPage() {
    const { inputAddress } = this.state
    const conversion = convertAddress(this.chain, inputAddress)
    const scan = () => this.onScanAddressButtonClicked()
    return (
      <>
        {/* It grows with its text, so the whole address is always in sight */}
        <TextInputA
          multiline
          label={_t(`${this.chain}AddressConvertPage.inputAddress`)}
          value={inputAddress}
          onChangeText={(text) => this.onInputAddressChanged(text)}
          end={<IconButton icon={ScanLine} label={_t('scanQRCodePage.QRCode')} onPress={scan} />}
        />
        {conversion && this.renderResult(conversion)}
      </>
    )
  }
  private renderResult({ from, address }: Conversion) {
    const note = from === 'legacy' ? 'inputBtcAddressMsg' : 'inputBchAddressMsg'
    return (
      <div className="card converted">
        <small>{_t(`${this.chain}AddressConvertPage.${note}`)}</small>
        <div className="pair">
          <output>{address}</output>
          <IconButton icon={Copy} label={_t('common.copy')} onPress={() => void this.copy(address)} />
        </div>
      </div>
    )
  }

  onInputAddressChanged(text: string) {
    const inputAddress = withoutBlanks(text)
    if (/^[A-Za-z0-9:]*$/.test(inputAddress)) this.setState({ inputAddress })
  }
  onScanAddressButtonClicked() {
    this.pushPage('qrCodeScanner', { aimQRCodeType: 'scanString' })
  }
  _dealReceiptQRCode(inputAddress: string) {
    if (!convertAddress(this.chain, inputAddress))
      return this.showAlert(_t('paymentBTCPage.scanUnknownQRCode'), _t('paymentBTCPage.scanUnknownQRCodeMsg'))
    this.setState({ inputAddress })
    this.toastMessage(_t('paymentBTCPage.scanGetAddress'), 1000, ToastPosition.CENTER)
  }
}

export class BCHAddressConverterPage extends AddressConverterPage {
  protected readonly chain = 'BCH'
}
export class BSVAddressConverterPage extends AddressConverterPage {
  protected readonly chain = 'BSV'
}
