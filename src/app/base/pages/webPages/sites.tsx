import { ExternalLink, Globe } from 'lucide-react'
import { _t, AppConfig } from '@core/globals'
import { Tools } from '@core/tools'
import { EmptyView, IconButton } from '../../ui/controls'
import { CustomizeActionSheetPrompt } from '../../ui/sheets'
import { NKBaseWebPage } from './NKBaseWebPage'

/** One web site of the build's settings, with a way into the system's browser. */
abstract class SitePage extends NKBaseWebPage {
  static defaultProps = { showPopBackButton: false }
  protected override get hasAddressBar() {
    return false
  }

  protected override renderInsteadOfSite() {
    return this.WebSource ? super.renderInsteadOfSite() : <EmptyView icon={Globe} title={_t('webPage.noSite')} />
  }
  override _renderMoreNavButton() {
    if (!this.WebSource) return null
    return <IconButton icon={ExternalLink} label={_t('common.more')} onPress={() => this.navRightButtonClicked()} />
  }
  private navRightButtonClicked() {
    this.showPrompt(
      <CustomizeActionSheetPrompt
        title={this.siteName}
        data={[{ key: 'browser', text: _t('common.openInSafari') }]}
        onCellClicked={() => Tools.openInBrowser(this.state.nowUrl || (this.WebSource ?? ''))}
      />,
    )
  }
}

export class NewsHomePage extends SitePage {
  protected override WebSource = AppConfig.NewsItemsUrl
  protected override get siteName() {
    return _t('tab.news')
  }
}

export class QuotationsHomePage extends SitePage {
  protected override WebSource = AppConfig.QuotationItemsUrl
  protected override get siteName() {
    return _t('tab.quotation')
  }
}

export class ShoppingPage extends SitePage {
  static override defaultProps = { showPopBackButton: true }
  protected override WebSource = AppConfig.Settings.websites.shop
  protected override get siteName() {
    return _t('settingPage.toShopping') + _t('common.csWallet2')
  }
}
