import { Swiper } from 'antd-mobile'
import { Bell, Landmark } from 'lucide-react'
import type { ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, AdManager, AppConfig, PushNotifyMgr, RedEvave } from '@core/globals'
import { SECOND } from '@core/spans'
import { PROMISE_TIMEOUT } from '@core/tools'
import { NavBarPage } from '../../../ui/BasePage'
import { EmptyView, IconButton } from '../../../ui/controls'
import { UIMgr } from '../../../ui/navigation/navigation'
import { PullRefresh } from '../../../ui/lists/PullRefresh'
import { RefreshFooter, RefreshState } from '../../../ui/lists/RefreshListView'
import { DappListCell } from '../DappListCell'
import { DeFiNetwork, type DeFiWebsite } from './DeFiNetwork'
import { whyFailed } from '../../../ui/whyFailed'
import './defi.css'

const LIST_LIMIT = 16 * SECOND

interface Props {
  /** A product that opens at once. */
  autoOpenDefi?: DeFiWebsite | null
}
interface State {
  /** Absent until the first refresh has ended. Where it has told nothing, why. */
  FinancialListData?: readonly DeFiWebsite[] | string
}

const siteOf = ({ Url: defaultUrl, RelatedToken, SupportToken }: DeFiWebsite) =>
  RelatedToken ? { defaultUrl, relatedToken: RelatedToken } : { defaultUrl, supportToken: SupportToken }

/** The products of the DeFi service, under a banner, and the way to their messages. */
export class DeFiPage extends NavBarPage<Props, State> {
  override state: State = {}
  protected readonly DeFiNetwork = new DeFiNetwork()
  private readonly messages = PushNotifyMgr.DefiMessageMgr

  protected askForProducts(): Promise<DeFiWebsite[]> {
    return this.DeFiNetwork.getDeFiFinancial()
  }
  protected onListFailure(reason: string): void {
    this.showAlert(_t('sendTxPage.err'), reason)
  }
  protected get banner() {
    return AppConfig.showDeFiPageSectionSwiper ? AdManager.DeFiWheelAdMgr : null
  }

  override componentDidMount(): void {
    super.componentDidMount()
    const { autoOpenDefi } = this.props
    this.addEvent(APP_EVENT.getDefiNewPushMessage, () => this.refreshPage())
    void Promise.all([PushNotifyMgr.initDelay(), this.loadWheelAd()]).then(() => this.refreshPage())
    void this._onPageListRefresh()
    if (autoOpenDefi) this.runDelay(() => this.pushPage('KEPDeFiWebView', siteOf(autoOpenDefi)), 380)
  }
  override componentWillUnmount(): void {
    super.componentWillUnmount()
    this.messages.stopPollingMessage()
  }

  private async loadWheelAd(): Promise<void> {
    if (this.banner) await AdManager.loadDeFiWheelAdDataFromStore()
  }

  private async _onPageListRefresh(): Promise<void> {
    const banner = Promise.allSettled([this.banner?.syncRemoteWheelAdData()]).then(() => this.loadWheelAd())
    const messages = AppConfig.isSupportPushNotify && this.messages.getPushMessageList()
    void Promise.allSettled([banner, messages]).then(() => this.refreshPage())

    const show = (FinancialListData: DeFiWebsite[]) => this.setState({ FinancialListData })
    try {
      show(await this.waitFor(this.askForProducts(), { limit: LIST_LIMIT, late: show }))
    } catch (error) {
      const why = whyFailed(error)
      this.setState(({ FinancialListData: known }) => ({ FinancialListData: typeof known === 'object' ? known : why }))
      if (error !== PROMISE_TIMEOUT) this.runInCurrentScene(() => this.onListFailure(why))
    }
  }

  onDEFICellPress(product: DeFiWebsite): void {
    UIMgr.push('KEPDeFiWebPage', siteOf(product))
  }

  override renderNavigationTitle(): ReactNode {
    return _t('tab.defi')
  }
  override navigationRightButton(): ReactNode {
    if (!AppConfig.isSupportPushNotify) return null
    const hasUnread = this.messages.unreadMessageCount > 0
    const label = _t(hasUnread ? 'PushMessagePage.unreadMessages' : 'PushMessagePage.message')
    return (
      <span className="defi-bell">
        <IconButton icon={Bell} label={label} onPress={() => this.pushPage('DefiPushMessageListPage')} />
        {hasUnread && <i className="unread" />}
      </span>
    )
  }
  override renderPage(): ReactNode {
    return (
      <PullRefresh onRefresh={() => this._onPageListRefresh()} refreshingText={_t('manageTxListPage.updating')}>
        {this.renderProducts()}
      </PullRefresh>
    )
  }
  private renderProducts(): ReactNode {
    const { FinancialListData: products } = this.state
    if (products === undefined) return <RefreshFooter state={RefreshState.Refreshing} />
    if (typeof products === 'string')
      return <EmptyView icon={Landmark} title={_t('DEFIPage.notLoaded')} text={products} />
    if (products.length === 0) return <EmptyView icon={Landmark} title={_t('DEFIPage.comingSoon')} />
    return (
      <>
        {this._renderSectionSwiper()}
        <div className="card">
          {products.map((product, i) => (
            <DappListCell
              key={i}
              name={product.Name}
              description={product.Description}
              icon={product.Icon?.uri}
              onPress={() => this.onDEFICellPress(product)}
            />
          ))}
        </div>
      </>
    )
  }
  private _renderSectionSwiper(): ReactNode {
    const images = this.banner?.WheelAd?.Images
    if (!images?.length) return null
    return (
      <Swiper className="defi-banner" loop autoplay autoplayInterval={4000}>
        {images.map((image) => (
          <Swiper.Item key={image}>
            <img src={image} alt="" draggable={false} />
          </Swiper.Item>
        ))}
      </Swiper>
    )
  }
}

/** The same over the power products. */
export class PowerPage extends DeFiPage {
  protected override askForProducts(): Promise<DeFiWebsite[]> {
    return this.DeFiNetwork.getPowerFinancial({ btcAddress: RedEvave.CurrentWallet?.HoldingChainCoinBTC?.Address })
  }
  protected override onListFailure(reason: string): void {
    console.log('power list error: ', reason)
  }
  protected override get banner() {
    return AppConfig.showPowerPageSectionSwiper ? AdManager.PowerWheelAdMgr : null
  }
  override renderNavigationTitle(): ReactNode {
    return _t('tab.power')
  }
}
