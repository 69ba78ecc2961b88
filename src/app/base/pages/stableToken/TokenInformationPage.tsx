import type { ReactNode } from 'react'
import { _t, AppConfig, AppSetting } from '@core/globals'
import { Tools } from '@core/tools'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isStableTokenV1 } from '@nk/blockchain/coin/kinds'
import { NavBarPage } from '../../ui/BasePage'
import { Amount, CoinIcon } from '../../ui/figures'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { RefreshFooter, RefreshState } from '../../ui/lists/RefreshListView'
import { CoinSymbolCell, LinkCell } from './cells'
import { contractLink, officeLink } from './links'
import { refreshFromChain } from './refresh'
import { type SectionProps, sections } from './sections'
import './stableToken.css'

/** What there is to know of a coin or token, and the ways to what only its kind has. */
export class TokenInformationPage<P = object> extends NavBarPage<SectionProps & P> {
  /** The contracts are asked for the first time: a pull has a spinner of its own. */
  private isOpening = true

  override componentDidMount(): void {
    super.componentDidMount()
    void this.refreshTokenInfo()
  }

  async refreshTokenInfo(): Promise<void> {
    this.props.token.updateMarketPrice().then(
      () => this.refreshPage(),
      (error: unknown) => console.log('update price fail: ', error),
    )
    await refreshFromChain(this, this._refreshStableTokenInfo())
    this.isOpening = false
    this.refreshPage()
  }
  protected async _refreshStableTokenInfo(): Promise<void> {
    const { token } = this.props
    if (isStableTokenV1(token)) await token.checkLayers(() => this.refreshPage())
  }

  override renderNavigationTitle(): ReactNode {
    return this.props.navTitle ?? _t('coinInformationPage.pageTitle')
  }
  override renderPage(): ReactNode {
    const { token } = this.props
    return (
      <PullRefresh onRefresh={() => this.refreshTokenInfo()} refreshingText={_t('stableTokenInfoPage.updating')}>
        {this._renderCoinTitleView()}
        {this._renderCoinInfoView()}
        {this.renderSections()}
        {this.isOpening && token.isNorvikDAduriStableToken && <RefreshFooter state={RefreshState.Refreshing} />}
      </PullRefresh>
    )
  }
  protected renderSections(): ReactNode {
    const { token, wallet } = this.props
    return sections.map((Section, i) => <Section key={i} token={token} wallet={wallet} />)
  }

  protected _renderCoinTitleView(): ReactNode {
    const { token } = this.props
    const { ShowIcon, Symbol, Contract, BelongToChain } = token
    return (
      <div className="card center coin-title">
        <CoinIcon big image={ShowIcon} symbol={Symbol} chain={Contract && imageOfChain(BelongToChain)} />
        <CoinSymbolCell coin={token} />
        <small>{token.ShowName}</small>
        {AppConfig.isShowCoinPriceInfo && this._renderCoinValue()}
      </div>
    )
  }
  private _renderCoinValue(): ReactNode {
    const currency = AppSetting.ShowCoinValue
    const price = Reflect.get(this.props.token.MarketPrice ?? {}, currency) as string | number | undefined
    if (!price) return null
    return (
      <p>
        <small>{_t('coinInformationPage.price')} </small>
        <Amount text={Tools.toFixWithoutZero(price, 8, 2)} unit={currency} />
      </p>
    )
  }

  protected _renderCoinInfoView(): ReactNode {
    const { token } = this.props
    const links = [officeLink(token), contractLink(token)].filter((link) => link !== null)
    const total = this._renderTotalAmount(token)
    if (links.length === 0 && !total) return null
    return (
      <>
        <h2 className="section">{_t('coinInformationPage.coinInfoTitle')}</h2>
        <div className="card">
          {links.map((link) => (
            <LinkCell key={link.label} {...link} />
          ))}
          {total}
        </div>
      </>
    )
  }
  private _renderTotalAmount(token: BlockChainCoin & { readonly TokenTotalAmount?: string | null }): ReactNode {
    if (!token.TokenTotalAmount) return null
    return (
      <div className="row plain">
        <span className="grow">
          <small>{_t('stableTokenInfoPage.totalAmount')}</small>
          <Amount text={token.formatValue(token.TokenTotalAmount).defaultUnit} unit={token.Symbol} />
        </span>
      </div>
    )
  }
}
