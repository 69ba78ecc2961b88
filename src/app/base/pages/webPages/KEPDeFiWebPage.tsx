import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { UIMgr } from '../../ui/navigation/navigation'
import { DeFiManager } from './defi/DeFiManager'
import { type BlockChainWebPageProps, NKBaseBlockChainWebPage } from './NKBaseBlockChainWebPage'
import { forwardingScript } from './provider/scripts'
import type { RelatedCoins } from './requests'

interface Props extends BlockChainWebPageProps {
  /** What a wallet must hold for the product. */
  relatedToken?: RelatedCoins
  supportToken?: readonly string[]
}

/** The site of a DeFi product. Whatever else its links lead to doesn't reach the wallet. */
export class KEPDeFiWebPage extends NKBaseBlockChainWebPage<Props> {
  readonly DeFiManager = new DeFiManager(this)
  private readonly productOrigin = URL.parse(this.props.defaultUrl ?? '')?.origin ?? ''

  override componentDidMount(): void {
    super.componentDidMount()
    this.DeFiManager.initDefaultWallet(this.props.relatedToken ?? null)
    this.currentWallet = this.DeFiManager.CurrentWallet
  }
  protected override async scriptToInject(): Promise<string> {
    return this.props.injectedJavaScript ?? forwardingScript
  }

  protected onSiteMessage(text: string, origin: string): void {
    if (origin === this.productOrigin) this.DeFiManager.onReceiveMessage(text)
  }
  override sendDataToWebView(text: string): void {
    super.sendDataToWebView(text, this.productOrigin)
  }
  onReSelectedWallet(wallet: WalletAccount): void {
    this.currentWallet = wallet
  }

  override onPopBackButtonClicked(): void {
    UIMgr.pop()
  }
  protected override get hasAddressBar() {
    return false
  }
}
