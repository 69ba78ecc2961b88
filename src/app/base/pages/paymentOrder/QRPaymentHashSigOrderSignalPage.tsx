import { Button } from 'antd-mobile'
import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { fewWords } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { QRPaymentHashSigOrder } from '@nk/blockchain/wallet/QRPaymentHashSigOrder'
import type { Page } from '../../ui/BasePage'
import { Address } from '../../ui/Address'
import { hostNames } from '../../ui/hostNames'
import { SignHashQRPage } from '../csWallet/SignHashQRPage'
import { NfcSignedBasePage, notSigned, signByWalletKind } from '../payment/signing'
import { hostOf, OrderDescription, type OrderProps } from './parts'
import { whyFailed } from '../../ui/whyFailed'

/** Where every way of signing ends. */
function sendSigned(page: Page, order: QRPaymentHashSigOrder, signature: string): void {
  order.takeSignature(signature)
  page.runDelay(() => page.pushPage('SendHashSigOrderPage', { order }), 200)
}

interface Props extends OrderProps {
  /** Of the server that the scanned code names, and from which the order comes. */
  codeHost: string
}

/** Shows a payment server's order, and signs its hash once the user agrees. */
export class QRPaymentHashSigOrderSignalPage extends NfcSignedBasePage<Props> {
  private isAsking = false

  override componentDidMount(): void {
    super.componentDidMount()
    if (this.props.order.BelongToWallet?.WalletType === 'DUD') this.startNFCAfterCheckSupportAndEnable().catch(() => {}) // the user has read why
  }

  onNextButtonClicked(): void {
    const { order } = this.props
    const { SignerToken: coin, WalletID, BelongToChain, RawHash } = order
    const forCard = { WalletID, BelongToChain: BelongToChain ?? '', RawHash, SignRSV: null }
    signByWalletKind(coin && order.BelongToWallet, {
      HD: (wallet) => this.trySignHashWithHDWallet(wallet as HDWallet, coin!),
      Cold: () => this.pushPage('RequestCSSignHashOrderPage', { order }),
      DUD: (wallet) =>
        this.trySignHashSigOrderWithCardWallet(wallet, forCard, ({ data }) => data && sendSigned(this, order, data)),
    })
  }

  private async trySignHashWithHDWallet(wallet: HDWallet, coin: BlockChainCoin): Promise<void> {
    if (this.isAsking) return
    this.isAsking = true
    const question = [_t('QRPaymentPage.inputPassword'), _t('QRPaymentPage.inputPasswordMsg')] as const
    const password = await this.passwordOf(wallet, ...question, ...notSigned('QRPaymentPage'))
    this.isAsking = false
    if (password === null) return
    const { order } = this.props
    // Deriving the key stops the screen: the toast must be drawn before
    const signing = this.pause(200).then(() => wallet.signMessageHashForToken(coin, order.RawHash!, password))
    try {
      sendSigned(this, order, await this.waitFor(signing, { busy: _t('QRPaymentPage.signingHash') }))
    } catch (error) {
      await this.pause(100)
      const message = `${_t('QRPaymentPage.signFailMsg')}: ${whyFailed(error)}`
      this.showAlert(_t('QRPaymentPage.singFail'), message, { text: _t('common.ok') })
    }
  }

  override renderNavigationTitle(): ReactNode {
    return _t('QRPaymentPage.hashSig')
  }
  override renderPage(): ReactNode {
    const { order, codeHost } = this.props
    const { BelongToWallet: wallet, SignerToken: coin } = order
    return (
      <>
        {/* First: a long description would push it out of sight */}
        <p className="card info order-warning">
          <TriangleAlert />
          {_t('QRPaymentPage.cannotCheck').replace('{}', () => hostNames(codeHost, hostOf(order)))}
        </p>
        <OrderDescription order={order} title={_t('QRPaymentPage.orderDescriptionTitle')} host={codeHost} />
        <div className="card order-facts">
          <div className="pair">
            <span>{_t('QRPaymentPage.signAccount')}</span>
            <span>{wallet && coin && `${fewWords(wallet.Name)} / ${coin.Symbol}`}</span>
          </div>
          <small>{_t('QRPaymentPage.orderIDTitle')}</small>
          <Address text={order.OrderID?.toUpperCase() ?? ''} />
        </div>
      </>
    )
  }
  override renderFoot(): ReactNode {
    return (
      <Button block color="primary" onClick={() => this.onNextButtonClicked()}>
        {_t('QRPaymentPage.confirmAndSig')}
      </Button>
    )
  }
}

/** The same for a cold wallet, whose device signs. */
export class RequestCSSignHashOrderPage extends SignHashQRPage<OrderProps> {
  protected get request() {
    const { order } = this.props
    return {
      coin: order.SignerToken!,
      hash: order.RawHash!,
      onSigned: (signature: string) => sendSigned(this, order, signature),
    }
  }
  override renderNavigationTitle(): ReactNode {
    return _t('QRPaymentPage.signingHash')
  }
}
