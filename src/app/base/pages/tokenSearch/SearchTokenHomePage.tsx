import { Search } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView, ListCell } from '../../ui/controls'
import { offeredStandards } from './tokenStandards'

/** The standards whose tokens can be added to the catalogue, for all wallets. */
export class SearchTokenHomePage extends NavBarPage {
  override renderNavigationTitle(): ReactNode {
    return _t('settingPage.addToken')
  }
  override renderPage(): ReactNode {
    const standards = offeredStandards()
      .filter(({ onHome }) => onHome)
      .toSorted((a, b) => a.onHome! - b.onHome!)
    if (standards.length === 0) return <EmptyView icon={Search} title={_t('searchERC20Page.notOffered')} />
    return (
      <div className="card">
        {standards.map(({ route, title }) => (
          <ListCell key={route} icon={Search} title={_t(title)} onPress={() => this.pushPage(route)} />
        ))}
      </div>
    )
  }
}
