import { Button } from 'antd-mobile'
import { ChevronLeft, ChevronRight, QrCode } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView } from '../../ui/controls'
import { QRCode } from '../../ui/qr'
import './pager.css'

export interface QRCodePageState {
  /** Counted from 0. */
  qrCodeCurrentPage: number
}

/** Shows a message as a row of QR codes, which the user steps through while a device reads them. */
export abstract class BaseQRCodePage<P = object, S extends QRCodePageState = QRCodePageState> extends NavBarPage<P, S> {
  override state = { qrCodeCurrentPage: 0 } as S
  private _qrCodeList: string[] | null = null
  private pager: HTMLElement | null = null
  private restTimer?: number

  /** Makes the texts of the codes: once, since pages of two encodings do not join. */
  protected abstract encode(): string[]

  get qrCodeList(): readonly string[] {
    return (this._qrCodeList ??= this.encode())
  }
  get qrCodeTotalPage(): number {
    return this.qrCodeList.length
  }
  /** For a message that has changed. */
  protected encodeAgain(): void {
    this._qrCodeList = null
    this._moveScrollToPage(0)
    this.refreshPage()
  }

  /** The line under the codes. */
  protected get message(): ReactNode {
    return null
  }
  /** Stands in their place where the message can't be written. */
  protected get nothingToShow(): string {
    return _t('requestSignPage.nothingToShow')
  }
  /** A picture in the middle of each code, in place of the app's own. */
  protected get logo(): string | undefined {
    return undefined
  }

  /** At once: a sliding row that stalls would count as at rest on the page before, and the tap would be lost. */
  protected _moveScrollToPage(page: number): void {
    const qrCodeCurrentPage = Math.max(0, Math.min(Math.round(page), this.qrCodeTotalPage - 1))
    this.setState({ qrCodeCurrentPage })
    this.pager?.scrollTo({ left: qrCodeCurrentPage * this.pager.clientWidth })
  }

  /** The page counts once the row has come to rest. */
  private onScroll = () => {
    this.cleanDelayTimer(this.restTimer)
    this.restTimer = this.runDelay(() => {
      const { scrollLeft, clientWidth } = this.pager!
      this.setState({ qrCodeCurrentPage: Math.round(scrollLeft / clientWidth) })
    }, 100)
  }

  override renderPage(): ReactNode {
    if (this.qrCodeTotalPage === 0) return <EmptyView icon={QrCode} title={this.nothingToShow} />
    return (
      <div className="card center">
        {this.renderPageNumber()}
        {this.renderQRCodeScrollView()}
        {this.message}
      </div>
    )
  }

  protected renderPageNumber(): ReactNode {
    if (this.qrCodeTotalPage < 2) return null
    const [page, total] = [String(this.state.qrCodeCurrentPage + 1), String(this.qrCodeTotalPage)]
    return <small role="status">{_t('syncGasPricesPage.page').replace('{}', page).replace('{}', total)}</small>
  }

  protected renderQRCodeScrollView(): ReactNode {
    return (
      <div
        className="qr-pager"
        tabIndex={this.qrCodeTotalPage > 1 ? 0 : undefined}
        ref={(pager) => void (this.pager = pager)}
        onScroll={this.onScroll}
      >
        {this.qrCodeList.map((text) => (
          <QRCode key={text} value={text} logo={this.logo} />
        ))}
      </div>
    )
  }

  override renderFoot(): ReactNode {
    return this.renderPageController()
  }

  protected renderPageController(): ReactNode {
    if (this.qrCodeTotalPage < 2) return null
    const isLast = this.state.qrCodeCurrentPage === this.qrCodeTotalPage - 1
    return (
      <>
        {this.prePageButton()}
        {isLast ? this.endPageButton() : this.nextPageButton()}
      </>
    )
  }

  protected prePageButton(): ReactNode {
    const { qrCodeCurrentPage: page } = this.state
    return (
      <Button disabled={page === 0} onClick={() => this._moveScrollToPage(page - 1)}>
        <ChevronLeft />
        {_t('syncGasPricesPage.prePage')}
      </Button>
    )
  }

  protected nextPageButton(disabled = false): ReactNode {
    return (
      <Button
        color="primary"
        disabled={disabled}
        onClick={() => this._moveScrollToPage(this.state.qrCodeCurrentPage + 1)}
      >
        {_t('syncGasPricesPage.nextPage')}
        <ChevronRight />
      </Button>
    )
  }

  /** Stands in the next button's place on the last page. */
  protected endPageButton(): ReactNode {
    return this.nextPageButton(true)
  }
}
