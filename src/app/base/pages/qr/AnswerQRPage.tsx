import { Button } from 'antd-mobile'
import { ScanLine } from 'lucide-react'
import type { ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { fieldsOf, textOf } from '@core/fields'
import { _t } from '@core/globals'
import { NorvikQRCoder, NorvikQRCodeAction, type ParsedMessage } from '@coldwallet/qr/coder'
import type { Signature } from '@nk/blockchain/chain/evm/codec'
import { BaseQRCodePage, type QRCodePageState } from './BaseQRCodePage'
import './pager.css'

/** Shows a request as QR codes and, from the last of them, scans the answer. */
export abstract class AnswerQRPage<P = object, S extends QRCodePageState = QRCodePageState> extends BaseQRCodePage<
  P,
  S
> {
  /** Gets each message that is scanned from this page and can be read. It need not answer this request. */
  protected abstract _dealTheQRCodeReturn(answer: ParsedMessage): void | Promise<void>

  override componentDidMount(): void {
    super.componentDidMount()
    this.addEvents([APP_EVENT.scanNorvikFormatQRCode, APP_EVENT.scanHDWalletMultiSign], (message) => {
      const answer = NorvikQRCoder.parseData(message)
      if (answer) this.runInCurrentScene(() => void this._dealTheQRCodeReturn(answer))
    })
  }

  protected refuseAnswer(of: 'notThisTxResponse' | 'notThisOrderResponse'): void {
    const ok = { text: _t('common.ok'), style: 'cancel' } as const
    this.showAlert(_t(`requestSignPage.${of}`), _t(`requestSignPage.${of}Msg`), ok)
  }

  toScanSignedResultButtonClicked(): void {
    this.pushPage('qrCodeScanner')
  }

  override renderNavigationTitle(): ReactNode {
    return this.props.navTitle ?? _t('requestSignPage.requestSign')
  }
  protected override get message(): ReactNode {
    return <p>{_t('requestSignPage.scanThisQRCode')}</p>
  }
  protected get scanTitle(): string {
    return _t('requestSignPage.scanCSHardwareQRCode')
  }
  protected override renderPageController(): ReactNode {
    return this.qrCodeTotalPage === 1 ? this.endPageButton() : super.renderPageController()
  }
  protected override endPageButton(): ReactNode {
    return (
      <Button color="primary" className="scan-answer" onClick={() => this.toScanSignedResultButtonClicked()}>
        <ScanLine />
        {this.scanTitle}
      </Button>
    )
  }
}

/** The signature in a device's answer to `encodeMessageSignRequest`. Null unless it names this very text as its hash. */
export function signatureOfHash({ action, data }: ParsedMessage, hash: string | null): Signature | null {
  const answer = fieldsOf(data)
  if (action !== NorvikQRCodeAction.MessageSignHash || !hash || answer.hash !== hash) return null
  const sign = fieldsOf(answer.sign)
  const signature = { r: textOf(sign.r), s: textOf(sign.s), v: textOf(sign.v) }
  return Object.values(signature).every((part) => /^(0x)?[0-9a-f]{1,64}$/i.test(part)) ? signature : null
}
