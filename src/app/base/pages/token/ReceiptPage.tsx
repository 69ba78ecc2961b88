import { Button } from 'antd-mobile'
import { Copy } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { NavBarPage } from '../../ui/BasePage'
import { Address } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation'
import { QRCode } from '../../ui/qr'
import { receiptCode } from './receipt'

/** Where a coin can be received. */
export class ReceiptPage extends NavBarPage<{ token: BlockChainCoin }> {
  private get address(): string {
    return this.props.token.ShowAddress ?? ''
  }
  generateQRCodeText(amount?: string): string {
    return receiptCode(this.props.token, amount)
  }

  override renderNavigationTitle(): ReactNode {
    return [_t('receiptPage.my'), this.props.token.Symbol, _t('receiptPage.address')].join(' ')
  }
  override renderPage(): ReactNode {
    const { ShowIcon, Symbol } = this.props.token
    return (
      <>
        <div className="card center">
          <QRCode value={this.generateQRCodeText()} logo={ShowIcon} />
          <Address text={this.address} />
        </div>
        <p className="card info">
          {_t('receiptPage.manualMessagePart1')}
          {Symbol}
          {_t('receiptPage.manualMessagePart2')}
        </p>
      </>
    )
  }
  override renderFoot(): ReactNode {
    return (
      <>
        <Button block onClick={() => this.onCopyAddressButtonClicked()}>
          <Copy />
          {_t('receiptPage.copyAddress')}
        </Button>
        {UIMgr.hasPage('QRPaymentReceiptPage') && (
          <Button block color="primary" onClick={() => this.askForAmount()}>
            {_t('receiptPage.setAmount')}
          </Button>
        )}
      </>
    )
  }

  onCopyAddressButtonClicked(): void {
    void this.copy(this.address, _t('receiptPage.copyAddressSuccess'))
  }
  private askForAmount(): void {
    const { token } = this.props
    const wallet = token.BelongToWallet
    if (!wallet) return
    wallet.LastQRPaymentToken = token // that page begins with it
    this.pushPage('QRPaymentReceiptPage', { wallet })
  }
}
