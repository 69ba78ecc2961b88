import { Button } from 'antd-mobile'
import { ScanLine } from 'lucide-react'
import type { ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, RedEvave } from '@core/globals'
import type { WalletToBind } from '@coldwallet/qr/bind'
import { NorvikQRCoder, type ParsedMessage } from '@coldwallet/qr/coder'
import { CSWallet } from '@nk/blockchain/wallet/CSWallet'
import { MainButton } from '../../ui/MainButton'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView, IconButton, TextInputA } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation/navigation'
import { AssetPageCreateReturn } from '../../ui/navigation/popReturn'
import { BindCoinList } from './BindCoinList'
import { whyFailed } from '../../ui/whyFailed'

interface State {
  /** Whether the coins show, or the request to scan. */
  haveWalletData: boolean
  willBindWalletInfo: WalletToBind | null
  warning: Warning | null
}
interface Warning {
  readonly text: string
  /** A device that honestly offers more coins than before looks the same. */
  readonly isMild: boolean
}

const chosenRows = ({ tokenList }: WalletToBind) =>
  tokenList.filter(({ Selected }) => Selected).map((row) => ({ ...row }))

/** One code of a device shows its wallet's id: a thief could use that in a code with other addresses. */
export async function warningOf(info: WalletToBind | null): Promise<Warning | null> {
  if (!info || info.walletType === 'OB') return null
  const known = RedEvave.walletWithID(info.walletID ?? null)
  if (!(known instanceof CSWallet)) return null
  const { moved, added } = await known.coinsChangedBy(chosenRows(info))
  const isMild = moved.length === 0
  const symbols = new Set((isMild ? added : moved).map(({ Symbol }) => Symbol))
  if (symbols.size === 0) return null
  const words = { '{wallet}': known.Name, '{coins}': [...symbols].join(', ') }
  const text = _t(isMild ? 'bindWalletPage.addsCoins' : 'bindWalletPage.replacesAddresses')
  return { text: text.replace(/{\w+}/g, (key) => words[key as keyof typeof words]), isMild }
}

/** Adds the wallet of an offline device, or one to observe, from the code that the other side shows. */
export class BindWalletHomePage extends NavBarPage<{ QRCodeScanData?: ParsedMessage }, State> {
  override state: State = { haveWalletData: !!this.props.QRCodeScanData, willBindWalletInfo: null, warning: null }
  private isBinding = false

  override componentDidMount(): void {
    super.componentDidMount()
    const { QRCodeScanData } = this.props
    if (QRCodeScanData) this.runDelay(() => this.analyse(QRCodeScanData), 300)
    this.addEvent(APP_EVENT.scanNorvikFormatQRCode, (message) => this.analyse(NorvikQRCoder.parseData(message)))
  }

  private analyse(code: ParsedMessage | null): void {
    this.showActivityToast(_t('bindWalletPage.importingWallet'))
    this.runDelay(async () => {
      const result = await NorvikQRCoder.localizationCSWalletQRCode(code).catch(() => null)
      const info = result && 'tokenList' in result ? result : null
      this.setState({ haveWalletData: !!info, willBindWalletInfo: info, warning: await warningOf(info) })
      this.hideActivityToast()
    }, 200)
  }

  private async onCoinSwitched(info: WalletToBind): Promise<void> {
    this.refreshPage()
    this.setState({ warning: await warningOf(info) })
  }

  isAllConditionsMeets(): boolean {
    const info = this.state.willBindWalletInfo
    if (!info?.walletName || !info.tokenList.some(({ Selected }) => Selected)) return false
    return info.walletType === 'OB' || !!info.walletID
  }

  private onBindButtonClicked(): void {
    const info = this.state.willBindWalletInfo
    if (!info || !this.isAllConditionsMeets() || this.isBinding) return
    this.isBinding = true
    this.showActivityToast(_t('bindWalletPage.importingWallet'))
    this.runDelay(() => void this.bind(info), 200)
  }
  private async bind(info: WalletToBind): Promise<void> {
    const { WalletMgr } = RedEvave
    const tokenList = chosenRows(info)
    try {
      const wallet = await (info.walletType === 'OB'
        ? WalletMgr.createOBWallet({ name: info.walletName, testID: false, tokenList })
        : WalletMgr.importColdStorageWallet({ ...info, walletID: info.walletID ?? null, tokenList }))
      this.sendEvent(APP_EVENT.hadBindWallet, wallet)
      this.runDelay(() => this.popPage(), 200)
    } catch (error) {
      this.isBinding = false
      this.hideActivityToast()
      this.showAlert(_t('bindWalletPage.importErr'), whyFailed(error))
    }
  }

  override pagePopBack(): void {
    UIMgr.pop(AssetPageCreateReturn())
  }
  private scan = () => this.pushPage('qrCodeScanner')

  override renderNavigationTitle(): ReactNode {
    return _t('bindWalletPage.bindCSWallet')
  }
  override navigationRightButton(): ReactNode {
    return (
      this.state.haveWalletData && (
        <IconButton icon={ScanLine} label={_t('bindWalletPage.scanButton')} onPress={this.scan} />
      )
    )
  }
  override renderPage(): ReactNode {
    const { haveWalletData, willBindWalletInfo: info, warning } = this.state
    if (!haveWalletData)
      return (
        <EmptyView icon={ScanLine} title={_t('bindWalletPage.scanToBind')} text={_t('bindWalletPage.scanToBindMsg')}>
          <Button color="primary" onClick={this.scan}>
            <ScanLine />
            {_t('bindWalletPage.scanButton')}
          </Button>
        </EmptyView>
      )
    return (
      <>
        {warning ? (
          <div className={warning.isMild ? 'card info' : 'card wrong'}>
            <p role="alert">{warning.text}</p>
          </div>
        ) : (
          <p className="card info">{_t('bindWalletPage.whoseAddresses')}</p>
        )}
        <TextInputA
          label={_t('manageWalletPage.walletName')}
          placeholder={_t('bindWalletPage.namePlaceHolder')}
          value={info?.walletName ?? ''}
          autoComplete="off"
          onChangeText={(walletName) => this.setState({ willBindWalletInfo: info && { ...info, walletName } })}
        />
        {info && <BindCoinList rows={info.tokenList} onChange={() => void this.onCoinSwitched(info)} />}
      </>
    )
  }
  override renderFoot(): ReactNode {
    if (!this.state.haveWalletData) return null
    return (
      <MainButton
        isReady={this.isAllConditionsMeets()}
        missing={_t('bindWalletPage.chooseCoins')}
        onPress={() => this.onBindButtonClicked()}
      >
        {_t('bindWalletPage.bindButton')}
      </MainButton>
    )
  }
}
