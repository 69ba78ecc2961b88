import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { agrees } from '@core/agrees'
import { _t } from '@core/globals'
import type { SiteOrder } from '@function_module/dcExchange/codec'
import { KepDCExchangeMgr } from '@function_module/dcExchange/KepDCExchangeMgr'
import { UncertainError } from '@nk/blockchain/model'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { Destination } from '../../routes'
import type { TextKey } from '../../texts'
import { hostNames } from '../../ui/hostNames'
import { UIMgr } from '../../ui/navigation/navigation'
import { NfcSignedBasePage, notSigned, signByWalletKind } from '../payment/signing'
import { whyFailed } from '../../ui/whyFailed'
import './dcExchange.css'

/** How each kind of wallet signs all entries of an order. */
export interface Signing<Result> {
  /** Stands over the password. */
  readonly whatIsSigned: string
  withPassword(wallet: HDWallet, password: string): readonly Promise<Result>[]
  /** Calls back only once the card has signed. */
  withCard(done: (results: readonly (Result | Promise<Result>)[]) => void): Promise<void>
  /** One page for each entry: a device signs one at a time. */
  readonly onDevice: readonly ((navTitle: string, done: (result: Result) => void) => Destination)[]
}

export const Warning = ({ text }: { text: string }) => (
  <p className="site-warning">
    <TriangleAlert />
    {text}
  </p>
)

/** An order of an exchange site: all its entries are signed in one go, and the results handed to the site. */
export abstract class SiteOrderPage<P, Result, S = object> extends NfcSignedBasePage<P, S> {
  protected readonly site = new KepDCExchangeMgr()
  protected isDone = false
  private isAsking = false
  /** What the site may have, whatever it has answered. Signed anew, a payment could spend other outputs: both would hold. */
  private handedOver: readonly Result[] | null = null
  /** The same from an earlier visit. */
  protected unanswered: string | null = null

  protected abstract get wallet(): WalletAccount
  protected abstract get order(): SiteOrder
  /** Null, and the user knows why, when the order can't be signed. */
  protected abstract prepare(): Promise<Signing<Result> | null>
  /** Shown while it is unknown whether the site has the results: after "failed" the user would sign once more. */
  protected abstract readonly unclear: TextKey
  /** False keeps what is signed from the site: the user knows why, and may sign anew. */
  protected async mayLeave(_results: readonly Result[]): Promise<boolean> {
    return true
  }
  protected abstract feedback(url: string, orderID: string, results: readonly Result[]): Promise<unknown>

  override componentDidMount(): void {
    super.componentDidMount()
    void this.findUnanswered()
    if (this.wallet.WalletType === 'DUD') this.startNFCAfterCheckSupportAndEnable().catch(() => {}) // the user has read why
  }

  private async findUnanswered(): Promise<void> {
    const { Url, OrderID } = this.order.Callback
    this.unanswered = await this.site.unansweredFor(Url, OrderID)
    this.refreshPage()
  }

  protected async sign(): Promise<void> {
    if (this.isAsking || this.isDone) return
    if (this.handedOver) return this.deliver(this.handedOver)
    const { Url, OrderID } = this.order.Callback
    if (this.unanswered) return this.showOutcome(this.site.handIn(Url, OrderID, this.unanswered))
    this.isAsking = true
    const signing = await this.prepare()
    this.isAsking = false
    if (!signing) return
    signByWalletKind(this.wallet, {
      HD: (wallet) => this.signWithPassword(wallet as HDWallet, signing),
      DUD: () => this.signWithCard(signing),
      Cold: () => this.signOnDevice(signing),
      OB: () =>
        this.showAlert(_t('qrPaymentReceiptPage.obWalletNotSupport'), _t('qrPaymentReceiptPage.obWalletNotSupportMsg')),
    })
  }

  private async signWithPassword(wallet: HDWallet, signing: Signing<Result>): Promise<void> {
    this.isAsking = true
    const question = [_t('paymentETHPage.inputPassword'), signing.whatIsSigned] as const
    const password = await this.passwordOf(wallet, ...question, ...notSigned())
    this.isAsking = false
    if (password === null) return
    this.showActivityToast(_t('paymentETHPage.signingTx'))
    await this.pause(200) // deriving the key stops the screen: the toast must be drawn before
    await this.deliver(signing.withPassword(wallet, password))
  }

  /** Not all of an order fits on the screen, and a card's password is asked for without a word of it. */
  private async signWithCard({ whatIsSigned, withCard }: Signing<Result>): Promise<void> {
    if (await agrees(_t('common.dudWallet'), whatIsSigned, _t('common.ok'), _t('common.cancel')))
      await withCard((results) => void this.deliver(results))
  }

  /** The way back from one of the pages cancels all signatures: the site gets all or none. */
  private async signOnDevice({ onDevice }: Signing<Result>): Promise<void> {
    const results: Result[] = []
    for (const [i, destination] of onDevice.entries()) {
      const title = `${_t('requestSignPage.requestSign')} (${i + 1}/${onDevice.length})`
      results.push(await new Promise<Result>((done) => UIMgr.open(destination(title, done))))
      UIMgr.pop()
    }
    await this.deliver(results)
  }

  private async deliver(signings: readonly (Result | Promise<Result>)[]): Promise<void> {
    const { Url, OrderID } = this.order.Callback
    const results = await Promise.all(signings).catch((error: unknown) => this.alertFailure(whyFailed(error)))
    if (!results || !(this.handedOver || (await this.mayLeave(results))) || !this.didMount) return
    this.handedOver = results
    await this.showOutcome(this.feedback(Url, OrderID, results))
  }
  private async showOutcome(answer: Promise<unknown>): Promise<void> {
    try {
      await this.waitFor(answer, { busy: _t('SignOrder.sendResultToServer') })
    } catch (error) {
      if (error instanceof UncertainError) this.showAlert(_t('sendTxPage.unclear'), _t(this.unclear))
      else this.showAlert(_t('SignOrder.refused'), whyFailed(error))
      return
    }
    this.isDone = true
    this.refreshPage()
    const close = { text: 'OK', onPress: () => this.popPage() }
    this.runDelay(
      () => this.showAlert(_t('SignOrder.signOrderSuccess'), _t('SignOrder.signOrderSuccessMsg'), close),
      200,
    )
  }
  private alertFailure(reason: string): void {
    this.hideActivityToast()
    const message = `${_t('paymentETHPage.signFailMsg')}: ${reason}`
    this.runDelay(() => this.showAlert(_t('paymentETHPage.singFail'), message, { text: _t('common.ok') }), 100)
  }

  /** Who asks, and whose keys sign. */
  protected renderOrderHead(walletTitle: string, warning?: TextKey | false): ReactNode {
    const { host } = new URL(this.order.Callback.Url)
    const hosts = hostNames(this.order.CodeHost ?? host, host)
    return (
      <div className="card site-entry">
        <div className="pair">
          <span>{_t('DCExchange.site')}</span>
          <b>{hosts}</b>
        </div>
        <div className="pair">
          <span>{walletTitle}</span>
          <span>
            <bdi>{this.wallet.Name}</bdi>
          </span>
        </div>
        {warning && <Warning text={_t(warning).replace('{}', () => hosts)} />}
        {this.unanswered && <Warning text={_t(this.unclear)} />}
      </div>
    )
  }
  /** What the site says of it. Last: a long one would push out of sight what is signed. */
  protected renderDescription(): ReactNode {
    const { Description } = this.order
    if (!Description) return null
    return (
      <div className="card site-entry">
        <small>{_t('DCExchange.paymentDescription')}</small>
        <p>{Description}</p>
      </div>
    )
  }
}
