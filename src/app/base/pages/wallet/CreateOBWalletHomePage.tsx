import { ChevronDown, ScanLine } from 'lucide-react'
import { useState } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, AppConfig, BlockchainDef, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { plainAddress } from '@core/plainAddress'
import {
  chainOfMainTokenSymbol,
  imageOfChain,
  isValidatdAduriAddress,
  mainTokenNameOfChain,
} from '@nk/blockchain/chain/blockchainTools'
import { defaultTokenInfos } from '@nk/blockchain/chain/supportedCoins'
import { MainButton } from '../../ui/MainButton'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton, TextInputA } from '../../ui/controls'
import { CoinIcon } from '../../ui/figures'
import { Wheel, WheelSheet } from '../../ui/Wheel'
import { addressInCode, readAccountCode } from './accountCode'
import { makeWallet } from './makeWallet'
import { WalletNameField } from './WalletNameField'
import './wallet.css'

interface State {
  inputName: string
  selectCoinType: string
  inputAddress: string
  addressInputInvalid: boolean
}

/** Makes a wallet without keys, which watches one address. */
export class CreateOBWalletHomePage extends NavBarPage<object, State> {
  private readonly defaultName = RedEvave.WalletMgr.freeName(_t('createOBWalletPage.defaultName'))
  private readonly coinTypes = AppConfig.supportMainTokenOfOBWallet
  override state: State = {
    inputName: this.defaultName,
    selectCoinType: BlockchainDef.COIN_SYMBOL.BTC ?? this.coinTypes[0] ?? '', // another phone's code has that one
    inputAddress: '',
    addressInputInvalid: false,
  }
  private isWaitingAddressScanResult = false

  override componentDidMount() {
    super.componentDidMount()
    this.addEvent(APP_EVENT.scanQRCodeString, (text) => this._dealTheQRCodeReturn(text))
  }
  override renderNavigationTitle() {
    return _t('createOBWalletPage.title')
  }

  private isAddress(address: string, coinType = this.state.selectCoinType): boolean {
    return isValidatdAduriAddress(chainOfMainTokenSymbol(coinType) || '', address)
  }
  private markAddress = () =>
    this.setState(({ inputAddress, selectCoinType }) => ({
      addressInputInvalid: inputAddress !== '' && !this.isAddress(inputAddress, selectCoinType),
    }))

  override renderPage() {
    const { inputName, inputAddress, selectCoinType, addressInputInvalid } = this.state
    return (
      <>
        <WalletNameField
          label={_t('createOBWalletPage.walletNameTips')}
          suggested={this.defaultName}
          value={inputName}
          onChange={(name) => this.setState({ inputName: name })}
        />
        <div className="card">
          <button
            type="button"
            className="row plain"
            aria-haspopup="dialog"
            onClick={() => this.onSelectCoinTypeButtonClicked()}
          >
            <span className="grow">{_t('createOBWalletPage.coinType')}</span>
            <span className="chip">
              <CoinIcon image={imageOfChain(chainOfMainTokenSymbol(selectCoinType) || '')} symbol={selectCoinType} />
              {selectCoinType}
              <ChevronDown />
            </span>
          </button>
        </div>
        <div onBlur={this.markAddress}>
          <TextInputA
            multiline
            label={_t('createOBWalletPage.coinAddress')}
            placeholder={_t('createOBWalletPage.coinAddress')}
            value={inputAddress}
            wrong={addressInputInvalid && _t('createOBWalletPage.invalidAddress')}
            onChangeText={(text) => this.setState({ inputAddress: plainAddress(text), addressInputInvalid: false })}
            end={<IconButton icon={ScanLine} label={_t('scanQRCodePage.QRCode')} onPress={() => this.scan()} />}
          />
        </div>
        <p className="card info">{_t('createOBWalletPage.whatIsIt')}</p>
      </>
    )
  }
  override renderFoot() {
    return (
      <MainButton
        isReady={this.isAddress(this.state.inputAddress)}
        missing={_t('createOBWalletPage.enterAddress')}
        onPress={() => this.create()}
      >
        {_t('createOBWalletPage.createButton')}
      </MainButton>
    )
  }

  onSelectCoinTypeButtonClicked() {
    const select = (symbol: string) => this.setState({ selectCoinType: symbol }, this.markAddress)
    this.showPrompt(<CoinTypeSheet coinTypes={this.coinTypes} selected={this.state.selectCoinType} onSelect={select} />)
  }

  // Scanning. A text that this page didn't ask for is not its business

  private scan() {
    this.isWaitingAddressScanResult = true
    this.pushPage('qrCodeScanner', { aimQRCodeType: 'scanString' })
  }
  _dealTheQRCodeReturn(text: string) {
    if (!this.isWaitingAddressScanResult) return
    this.isWaitingAddressScanResult = false
    const inputAddress = plainAddress(text)
    if (Tools.isJsonString(text)) this._dealOBWalletAccountQRCodeReturn(text)
    else if (this.isAddress(inputAddress)) this.setState({ inputAddress }, this.markAddress)
    else this.refuseCode()
  }
  _dealOBWalletAccountQRCodeReturn(text: string) {
    const code = readAccountCode(text)
    if (!code) return this.refuseCode()
    const address = addressInCode(code, this.state.selectCoinType)
    if (typeof address !== 'string' || !this.isAddress(address)) return
    const { customName } = code
    const name = typeof customName === 'string' ? customName : ''
    this.setState({ inputName: name || this.defaultName, inputAddress: address }, this.markAddress)
  }
  private refuseCode() {
    this.showAlert(_t('createOBWalletPage.unknownCode'), _t('createOBWalletPage.unknownCodeMsg'))
  }

  private create() {
    const { inputName, inputAddress: Address, selectCoinType } = this.state
    if (!this.isAddress(Address))
      return this.showAlert(_t('createOBWalletPage.invalidAddress'), _t('createOBWalletPage.invalidAddressMsg'), {
        text: _t('common.ok'),
        style: 'cancel',
      })
    const BelongToChain = chainOfMainTokenSymbol(selectCoinType) || ''
    const coin = { Name: mainTokenNameOfChain(BelongToChain), BelongToChain, Address }
    const tokens = defaultTokenInfos(BelongToChain).map((info) => ({ ...info, Address }))
    const name = inputName || this.defaultName
    makeWallet(this, () => RedEvave.WalletMgr.createOBWallet({ name, testID: false, tokenList: [coin, ...tokens] }), {
      busy: 'createOBWalletPage.creatingWallet',
      failure: 'createOBWalletPage.createError',
    })
  }
}

interface SheetProps {
  coinTypes: readonly string[]
  selected: string
  /** While the wheel turns, too: closing it without a choice keeps the coin that it last showed. */
  onSelect(symbol: string): void
}
function CoinTypeSheet({ coinTypes, selected, onSelect }: SheetProps) {
  const [shown, setShown] = useState(selected)
  const turn = (symbol: string) => {
    setShown(symbol)
    onSelect(symbol)
  }
  return (
    <WheelSheet title={_t('createOBWalletPage.pickerTitle')}>
      <Wheel label={_t('createOBWalletPage.coinType')} options={coinTypes} value={shown} onChange={turn} />
    </WheelSheet>
  )
}
