import { isFields } from '@core/fields'
import { AppConfig, iOS, RedEvave } from '@core/globals'
import { reasonOf, Tools } from '@core/tools'
import { NKBaseBlockChainWebPage } from './NKBaseBlockChainWebPage'
import { getJavascript, PROVIDER_FILE } from './provider/scripts'
import { CHAIN_ID, readPayment } from './provider/payment'
import { type PanelResult, type SignedPayment, USER_CANCEL } from './requests'

type Reply = (mether: 'requestAccounts' | 'sendRawTransaction' | 'sendError', result: string | string[]) => void

/** A DApp on Ethereum. It finds a provider with the account of the wallet that was current when it opened. */
export class DAppWebPage extends NKBaseBlockChainWebPage {
  static defaultProps = { navTitle: 'DApp View' }
  override currentWallet = RedEvave.CurrentWallet
  private readonly coin = this.currentWallet?.HoldingChainCoinETH ?? null
  /** Sites pay to it, so none that something speaks against. */
  get currentAddress(): string {
    return (!this.coin?.addressCaveat && this.coin?.Address) || ''
  }

  protected override get siteName() {
    return this.props.navTitle
  }

  /** Without its provider the DApp opens all the same. */
  protected override async scriptToInject(): Promise<string | undefined> {
    if (this.props.injectedJavaScript) return this.props.injectedJavaScript
    try {
      const file = await fetch(import.meta.env.BASE_URL + PROVIDER_FILE)
      if (!file.ok) throw new Error(`status ${file.status}`)
      const rpcUrl = AppConfig.Settings.nodes.Ethereum
      return getJavascript(rpcUrl, CHAIN_ID, this.currentAddress, await file.text(), iOS ? 'IOS' : 'Android')
    } catch (error) {
      console.log('the provider could not be read: ', error)
      return undefined
    }
  }

  protected onSiteMessage(text: string, origin: string): void {
    const message = Tools.JSONParse(text)
    if (!isFields(message)) return
    const { postmether, postid, postdata } = message
    const reply: Reply = (mether, result) => this.sendDataToWebView(JSON.stringify({ mether, postid, result }), origin)
    if (postmether === 'requestAccounts') reply('requestAccounts', this.currentAddress ? [this.currentAddress] : [])
    else if (postmether === 'signTransaction') this.createEthTransaction(postdata, reply)
  }

  private createEthTransaction(postdata: unknown, reply: Reply): void {
    const { currentWallet: wallet, coin, visit } = this
    if (!wallet) return reply('sendError', 'No available wallet')
    if (!coin) return reply('sendError', 'No available Eth token')
    const txInfo = readPayment(postdata, coin)
    if (typeof txInfo === 'string') return reply('sendError', txInfo)
    void this.updateBalanceThenAction(
      coin,
      () => this.popEthTxViewIn(wallet, txInfo, (...result) => void this.send(result, visit, reply)),
      (reason) => reply('sendError', failure('Update Eth balance fail: ', reason)),
    )
  }

  private async send([error, message, signed]: PanelResult<SignedPayment>, visit: AbortSignal, reply: Reply) {
    if (error) return reply('sendError', message)
    try {
      await this.sendSignedTransaction(signed.Transaction, visit)
    } catch (reason) {
      return reply('sendError', failure('Send Eth tx fail: ', reason))
    }
    reply('sendRawTransaction', Tools.addHexHeader(signed.Transaction.Hash))
  }
}

/** The provider knows a cancel by its text. */
const failure = (step: string, error: unknown) => (reasonOf(error) === USER_CANCEL ? '' : step) + reasonOf(error)
