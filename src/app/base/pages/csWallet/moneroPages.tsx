/*
 * Holds two exchanges of QR codes with an offline Monero device. In the first, the device asks for
 * a number of decoy outputs, the page fetches them from the network and shows them as codes. In
 * the second, the page shows the coin's outputs, and the device answers with key images that the
 * token takes in. Both supply encode to a shared base page, and both read the device's messages
 * through readDeviceCode.
 */
import { Button } from 'antd-mobile'
import { RefreshCw, Shuffle, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t } from '@core/globals'
import { NorvikQRCodeAction, type ParsedMessage } from '@coldwallet/qr/coder'
import { codeVersionOf, csWalletQRCoder } from '@coldwallet/qr/cold'
import type { MoneroXMR } from '@nk/blockchain/chain/monero/coin/MoneroXMR'
import { fetchDecoys } from '@nk/blockchain/chain/monero/coin/TransactionXMR'
import { type MixinUtxo, toMixinUtxo } from '@nk/blockchain/chain/monero/MoneroUTXO'
import { MoneroNetwork } from '@nk/blockchain/chain/monero/network'
import { EmptyView, IconButton } from '../../ui/controls'
import { AnswerQRPage } from '../qr/AnswerQRPage'
import { BaseQRCodePage, type QRCodePageState } from '../qr/BaseQRCodePage'
import { awaitDeviceCode, type DeviceCodeProps, readDeviceCode, ScanButton, ScanIcon } from './deviceCodes'

/** Enough for the rings of a hundred inputs, and some 450 pages. */
const MOST_DECOYS = 1600

const CloseButton = ({ onPress }: { onPress(): void }) => (
  <IconButton icon={X} label={_t('common.close')} onPress={onPress} />
)

/**
 * The two fields mark the stages: no request shows the scan prompt, a request alone the fetch
 * button, and both together the codes.
 */
interface DecoyState extends QRCodePageState {
  /** What the device has asked for. */
  request?: { MixinNumber: number; qrCodeVersion: number }
  MixinUtxo?: MixinUtxo[]
}

/** Fetches for an offline device the outputs among which it hides those that it spends. */
export class SyncXMRMixinUtxoPage extends BaseQRCodePage<DeviceCodeProps, DecoyState> {
  private readonly MoneroNetwork = this.initMoneroNetwork()
  private fetchTimer?: number

  /**
   * Null if no network is configured. GetXmrMixinUtxo then reports a failed fetch, so the page
   * still opens.
   */
  private initMoneroNetwork() {
    const [line] = MoneroNetwork.networkConfigList()
    return line ? new MoneroNetwork(line).Network : null
  }

  override componentDidMount(): void {
    super.componentDidMount()
    const take = (code: ParsedMessage) => void this.analysisQRCodeToGenXmrMixinUtxo(code)
    awaitDeviceCode(this, NorvikQRCodeAction.ReqXmrMixinUtxo, 'getXMRMixinUtxo.notMixinQRCode', take)
    const { inputQRData } = this.props
    // A code from the props waits for the user to press the fetch button, while one scanned here
    // fetches by itself after 500 ms.
    if (inputQRData) this.runDelay(() => void this.analysisQRCodeToGenXmrMixinUtxo(inputQRData, false), 300)
  }

  async analysisQRCodeToGenXmrMixinUtxo(code: ParsedMessage, fetchesAtOnce = true): Promise<void> {
    const read = await readDeviceCode(code, 'MixinNumber')
    const count = read?.MixinNumber ?? 0
    // The count comes from a scanned code, so it is limited before it reaches the network: 1 and
    // 1600 pass, while 0, 2.5 and 1601 are refused. An unreadable code counts as 0 and ends in the
    // same message.
    const request = read && Number.isInteger(count) && count > 0 && count <= MOST_DECOYS ? read : undefined
    this.setState({ request, MixinUtxo: undefined })
    if (!request) this.toastMessage(_t('getXMRMixinUtxo.invalidQRCode'), 1000)
    else if (fetchesAtOnce) this.fetchTimer = this.runDelay(() => void this.GetXmrMixinUtxo(count), 500)
  }

  async GetXmrMixinUtxo(count: number): Promise<void> {
    const client = this.MoneroNetwork
    // Stops the delayed fetch if the user has pressed the button first, so the same request isn't
    // sent twice.
    this.cleanDelayTimer(this.fetchTimer)
    const busy = _t('getXMRMixinUtxo.gettingMixinUtxo')
    // A missing network and a failed fetch both give null and so the same alert. The request stays
    // in the state, and the button can try again.
    const decoys = client && (await this.waitFor(fetchDecoys(client, 1, count), { busy }).catch(() => null))
    if (!this.didMount) return
    // encode reads the decoys from the state, so the codes are made in the callback, once the new
    // state is in place.
    if (decoys) this.setState({ MixinUtxo: decoys.map(toMixinUtxo) }, () => this.encodeAgain())
    else this.showAlert(_t('getXMRMixinUtxo.getMixinUtxoFail'))
  }
  getMoreMixinUtxo(): void {
    this.setState({ MixinUtxo: undefined })
    // The request is surely set, as the link that calls this is drawn only when request and decoys
    // are both there. Clearing the decoys leaves it untouched.
    void this.GetXmrMixinUtxo(this.state.request!.MixinNumber)
  }

  onScanHwWalletQRCodeButtonClicked(): void {
    this.setState({ request: undefined, MixinUtxo: undefined })
    this.pushPage('qrCodeScanner')
  }
  private get scan() {
    return { label: _t('getXMRMixinUtxo.scanButton'), onPress: () => this.onScanHwWalletQRCodeButtonClicked() }
  }

  protected override encode(): string[] {
    const { request, MixinUtxo: decoys } = this.state
    // An empty list stands for nothing to show yet, so this can be called before the device has
    // asked or the network has answered.
    return request && decoys ? csWalletQRCoder.encodeXMRMixinUtxo(request.qrCodeVersion, decoys) : []
  }

  override renderNavigationTitle(): ReactNode {
    return _t('getXMRMixinUtxo.getXMRMixinUtxo')
  }
  override navigationLeftButton(): ReactNode {
    return <CloseButton onPress={() => this.pagePopBack()} />
  }
  override navigationRightButton(): ReactNode {
    return this.state.MixinUtxo && <ScanIcon {...this.scan} />
  }
  protected override get message(): ReactNode {
    return <p>{_t('getXMRMixinUtxo.scanCodeToSync')}</p>
  }

  override renderPage(): ReactNode {
    const { request, MixinUtxo: decoys } = this.state
    if (!request)
      return (
        <EmptyView icon={Shuffle} title={_t('getXMRMixinUtxo.scanTitle')} text={_t('getXMRMixinUtxo.scanQRManual')}>
          <ScanButton {...this.scan} />
        </EmptyView>
      )
    if (!decoys)
      return (
        <EmptyView icon={Shuffle} title={`${_t('getXMRMixinUtxo.needNumber')}: ${request.MixinNumber}`}>
          <Button color="primary" onClick={() => void this.GetXmrMixinUtxo(request.MixinNumber)}>
            {_t('getXMRMixinUtxo.gettingMixinUtxo')}
          </Button>
        </EmptyView>
      )
    return (
      <>
        {super.renderPage()}
        <button type="button" className="link alone" onClick={() => this.getMoreMixinUtxo()}>
          <RefreshCw />
          {_t('getXMRMixinUtxo.gettingMoreMixinUtxo')}
        </button>
      </>
    )
  }
  override renderFoot(): ReactNode {
    return this.state.MixinUtxo && super.renderFoot()
  }
}

/** Asks an offline device for the key images of the coin's outputs: only they tell which of these are spent. */
export class RequestColdWalletSignXMRUtxoPage extends AnswerQRPage<{ token: MoneroXMR }> {
  protected override encode(): string[] {
    const { BelongToWallet, WalletID, UnspentCrystal } = this.props.token
    return csWalletQRCoder.encodeXMRUtxos(codeVersionOf(BelongToWallet), WalletID ?? '', UnspentCrystal)
  }

  protected override async _dealTheQRCodeReturn(answer: ParsedMessage): Promise<void> {
    // Messages with another action are passed over in silence; the alerts below are for answers of
    // the right kind that can't be used.
    if (answer.action !== NorvikQRCodeAction.ResXmrUtxoKeyImage) return
    const read = await readDeviceCode(answer, 'Utxos')
    // takeKeyImages changes the token itself, so by the time the page closes the outputs sent with
    // the event come from the updated token.
    if (read && this.props.token.takeKeyImages(read.Utxos))
      return void this.runDelay(() => this._popBackPageWithSuccess(), 500)
    // A code that couldn't be read gives incorrectQRCodeType, and one whose key images the token
    // turned down gives noEnoughKeyImage. The const assertion keeps the literal type, so both text
    // keys are checked by the compiler.
    const problem = `csWalletSignXMRUtxo.${read ? 'noEnoughKeyImage' : 'incorrectQRCodeType'}` as const
    this.showAlert(_t(problem), _t(`${problem}Msg`))
  }
  _popBackPageWithSuccess(): void {
    this.sendEvent(APP_EVENT.getCSWalletSignXmrUtxoKeyImage, this.props.token.UnspentCrystal)
    this.popPage()
  }

  override renderNavigationTitle(): ReactNode {
    return _t('csWalletSignXMRUtxo.signUtxo')
  }
  override navigationLeftButton(): ReactNode {
    return <CloseButton onPress={() => this.pagePopBack()} />
  }
  protected override get message(): ReactNode {
    return <p>{_t('csWalletSignXMRUtxo.scanThisQRCode')}</p>
  }
}
