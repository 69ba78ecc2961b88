import { Button } from 'antd-mobile'
import { Copy } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { NavBarPage } from '../../ui/BasePage'
import { Address } from '../../ui/Address'
import { QRCode } from '../../ui/qr'
import { AddressCaveat, WhatToSend } from './AddressCaveat'
import { DeviceCaveat } from './DeviceCaveat'
import { payeeOf, receiptCode } from './receipt'
import { whyFailed } from '../../ui/whyFailed'

/** Where a coin can be received. */
export class ReceiptPage extends NavBarPage<{ token: BlockChainCoin }> {
  private get address(): string {
    return this.props.token.ShowAddress ?? ''
  }
  generateQRCodeText(amount?: string): string {
    return receiptCode(this.props.token, amount)
  }

  override renderNavigationTitle(): ReactNode {
    const { Symbol, BelongToWallet: wallet } = this.props.token
    const isOwn = wallet?.WalletType !== 'OB'
    return [isOwn && _t('receiptPage.my'), Symbol, _t('receiptPage.address')].filter(Boolean).join(' ')
  }
  override renderPage(): ReactNode {
    const { token } = this.props
    const { ShowIcon, addressCaveat, BelongToWallet: wallet } = token
    if (!this.address) return <AddressCaveat caveat={addressCaveat} />
    return (
      <>
        <AddressCaveat caveat={addressCaveat} />
        <DeviceCaveat coin={token} />
        <div className="card center">
          <QRCode value={this.generateQRCodeText()} logo={ShowIcon} />
          <Address text={this.address} />
          {wallet && <small>{payeeOf(token, wallet)}</small>}
        </div>
        <WhatToSend coin={token} />
      </>
    )
  }
  override renderFoot(): ReactNode {
    const { addressCaveat, BelongToWallet: wallet } = this.props.token
    if (!this.address)
      return (
        wallet instanceof HDWallet && (
          <Button block color="primary" onClick={() => void this.renewAddress(wallet)}>
            {_t(addressCaveat === 'outdated' ? 'receiptPage.renewAddress' : 'receiptPage.checkAddress')}
          </Button>
        )
      )
    if (addressCaveat === 'uncompared')
      return (
        <Button block color="primary" onClick={() => this.onAddressCompared()}>
          {_t('receiptPage.isRightAddress')}
        </Button>
      )
    return (
      <>
        <Button block onClick={() => this.onCopyAddressButtonClicked()}>
          <Copy />
          {_t('receiptPage.copyAddress')}
        </Button>
        <Button block color="primary" onClick={() => this.askForAmount()}>
          {_t('receiptPage.setAmount')}
        </Button>
      </>
    )
  }

  onCopyAddressButtonClicked(): void {
    void this.copy(this.address, _t('receiptPage.copyAddressSuccess'))
  }
  private onAddressCompared(): void {
    const { Address: own, BelongToWallet } = this.props.token
    BelongToWallet?.trustAddresses(own ? [own] : [])
    this.refreshPage()
  }
  /** The coin gives way to a new one, so its home is left, too. */
  private async renewAddress(wallet: HDWallet): Promise<void> {
    const password = await wallet.verifyWalletAccountPassword().catch(() => null)
    if (password === null) return
    try {
      await this.waitFor(wallet.renewAddresses(password), { busy: _t('common.loading') })
      this.popToPage('tabAssessmentHome')
    } catch (error) {
      this.showAlert(_t('common.error'), whyFailed(error))
    }
  }
  private askForAmount(): void {
    const { token } = this.props
    const wallet = token.BelongToWallet
    if (wallet) this.pushPage('QRPaymentReceiptPage', { wallet, token })
  }
}
