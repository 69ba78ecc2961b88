import { Button } from 'antd-mobile'
import { ScanLine } from 'lucide-react'
import { useMemo, type ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, RedEvave } from '@core/globals'
import { reasonOf, Tools } from '@core/tools'
import { selectCoin, type WalletToBind } from '@coldwallet/qr/bind'
import { NorvikQRCoder, type ParsedMessage } from '@coldwallet/qr/coder'
import type { BindCoin } from '@coldwallet/qr/protocol'
import { chainAddressToHumanAddress, imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView, IconButton, TextInputA, Toggle } from '../../ui/controls'
import { CoinIcon, CoinName } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation'
import { AssetPageCreateReturn } from '../home/popReturn'
import './csWallet.css'

function BindCoinListCell({ row, onSwitch }: { row: BindCoin; onSwitch(on: boolean): void }) {
  const coin = useMemo(() => {
    const made = createCoinWithInfo({ ...row })
    if (!made) console.log('unknown coin: ' + row.Name)
    return made
  }, [row])
  const chain = row.BelongToChain ?? ''
  const symbol = (coin?.Symbol || row.Symbol || '--').toUpperCase()
  const address = row.Address ? Tools.ellipsizeStrMiddle(chainAddressToHumanAddress(chain, row.Address), 14, 6) : '0x'
  return (
    <div className="row">
      <CoinIcon
        image={coin?.ShowIcon ?? imageOfChain('')}
        symbol={symbol}
        chain={row.Contract && imageOfChain(chain)}
      />
      <span className="grow">
        <b>{symbol}</b>
        {coin && (
          <small>
            <CoinName text={coin.ShowName} />
          </small>
        )}
        <small className="bind-address">{address}</small>
      </span>
      <Toggle label={`${symbol} ${coin?.ShowName ?? ''}`} isOn={row.Selected} onSwitch={onSwitch} />
    </div>
  )
}

interface State {
  /** Whether the coins show, or the request to scan. */
  haveWalletData: boolean
  willBindWalletInfo: WalletToBind | null
}

/** Adds the wallet of an offline device, or one to observe, from the code that the other side shows. */
export class BindWalletHomePage extends NavBarPage<{ QRCodeScanData?: ParsedMessage }, State> {
  override state: State = { haveWalletData: !!this.props.QRCodeScanData, willBindWalletInfo: null }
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
      this.setState({ haveWalletData: !!info, willBindWalletInfo: info })
      this.hideActivityToast()
    }, 200)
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
    const tokenList = info.tokenList.filter(({ Selected }) => Selected).map((row) => ({ ...row }))
    try {
      const wallet = await (info.walletType === 'OB'
        ? WalletMgr.createOBWallet({ name: info.walletName, testID: false, tokenList })
        : WalletMgr.importColdStorageWallet({ ...info, walletID: info.walletID ?? null, tokenList }))
      this.sendEvent(APP_EVENT.hadBindWallet, wallet)
      this.runDelay(() => this.popPage(), 200)
    } catch (error) {
      this.isBinding = false
      this.hideActivityToast()
      this.showAlert(_t('bindWalletPage.importErr'), reasonOf(error))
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
    const { haveWalletData, willBindWalletInfo: info } = this.state
    if (!haveWalletData)
      return (
        <EmptyView icon={ScanLine} title={_t('bindWalletPage.scanToBind')} text={_t('bindWalletPage.scanToBindMsg')}>
          <Button color="primary" onClick={this.scan}>
            <ScanLine />
            {_t('bindWalletPage.scanButton')}
          </Button>
        </EmptyView>
      )
    const rows = info?.tokenList ?? []
    const select = (row: BindCoin, on: boolean) => {
      selectCoin(rows, row, on)
      this.refreshPage()
    }
    return (
      <>
        <TextInputA
          label={_t('manageWalletPage.walletName')}
          placeholder={_t('bindWalletPage.namePlaceHolder')}
          value={info?.walletName ?? ''}
          autoComplete="off"
          onChangeText={(walletName) => this.setState({ willBindWalletInfo: info && { ...info, walletName } })}
        />
        {info && rows.length === 0 && <p className="card info">{_t('bindWalletPage.noCoins')}</p>}
        {rows.length > 0 && (
          <div className="card">
            {rows.map((row, i) => (
              <BindCoinListCell key={i} row={row} onSwitch={(on) => select(row, on)} />
            ))}
          </div>
        )}
      </>
    )
  }
  override renderFoot(): ReactNode {
    if (!this.state.haveWalletData) return null
    return (
      <Button block color="primary" disabled={!this.isAllConditionsMeets()} onClick={() => this.onBindButtonClicked()}>
        {_t('bindWalletPage.bindButton')}
      </Button>
    )
  }
}
