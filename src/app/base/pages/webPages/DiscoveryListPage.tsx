import { Compass } from 'lucide-react'
import { _t, AppConfig, BlockchainIcon, RedEvave } from '@core/globals'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView } from '../../ui/controls'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { DappListCell } from './DappListCell'

interface Entry {
  id: string
  name: string
  description: string
  url: string
  icon?: string
}

function explorer(tag: string): Entry {
  const { explorers } = AppConfig.Settings
  const ethereum = ['ethBlockBrowser', 'Ethereum', explorers.ETH, BlockchainIcon.Ethereum?.ETH] as const
  const known: Record<string, readonly [id: string, name: string, url: string, icon?: string]> = {
    JXBrowser: ['jxcBlockBrowser', 'JXC', explorers.JX, BlockchainIcon.VEZavov?.JXC],
    KEPBrowser: ['rudaBlockBrowser', 'RUDA', explorers.RUDA, BlockchainIcon.DARUViduv?.RUDA],
    BTCBrowser: ['btcBlockBrowser', 'BTC', explorers.BTC, BlockchainIcon.Bitcoin?.BTC],
    BCHBrowser: ['bchBlockBrowser', 'BCH', explorers.BCH, BlockchainIcon.BitcoinCash?.BCH],
    LTCBrowser: ['ltcBlockBrowser', 'Litecoin', explorers.LTC, BlockchainIcon.Litecoin?.LTC],
  }
  const [id, name, url, icon] = known[tag] ?? ethereum
  const description = `The ${id === 'jxcBlockBrowser' ? 'VEZavov' : name} browser`
  return { id, name: `${name} Browser`, description, url, icon }
}

const dapps: Record<string, Entry> = {
  DApp_Uniswap: { id: '5', name: 'UNI', description: 'Uniswap', url: 'https://app.uniswap.org/swap' },
  DApp_SUSHI: { id: '6', name: 'SUSHI', description: 'SushiSwap', url: 'https://www.sushi.com/ethereum/swap' },
  DApp_YFI: { id: '7', name: 'YFI', description: 'Yearn Finance', url: 'https://yearn.fi' },
  DApp_COMP: { id: '8', name: 'COMP', description: 'Compound', url: 'https://app.compound.finance' },
}

/** The explorers and DApps that the build names. */
export class DiscoveryListPage extends NavBarPage {
  private browsers = AppConfig.supportBrowser.map(explorer)
  private dapps = [...AppConfig.supportDApps.flatMap((tag) => dapps[tag] ?? []), ...AppConfig.furtherDApps]

  override renderNavigationTitle() {
    return _t('tab.discovery')
  }
  override renderPage() {
    if (this.browsers.length + this.dapps.length === 0)
      return <EmptyView icon={Compass} title={_t('DEFIPage.comingSoon')} />
    const refresh = () => new Promise<void>((resolve) => this.runDelay(resolve, 2000))
    return (
      <PullRefresh onRefresh={refresh}>
        {this.renderSection(_t('DEFIPage.blockBrowser'), this.browsers, (entry) => this.onBrowserCellPress(entry))}
        {this.renderSection(_t('DEFIPage.popular'), this.dapps, (entry) => this.onDappCellPress(entry))}
      </PullRefresh>
    )
  }

  private renderSection(title: string, entries: Entry[], onPress: (entry: Entry) => void) {
    if (entries.length === 0) return null
    return (
      <>
        <div className="section">
          <h2>{title}</h2>
        </div>
        <div className="card">
          {entries.map((entry) => (
            <DappListCell key={entry.id} {...entry} onPress={() => onPress(entry)} />
          ))}
        </div>
      </>
    )
  }

  onBrowserCellPress({ url }: Entry) {
    this.pushPage('CommonBrowserPage', { defaultUrl: url })
  }
  onDappCellPress({ url }: Entry) {
    if (RedEvave.CurrentWallet) this.pushPage('DAppWebPage', { defaultUrl: url })
    else this.showAlert(_t('common.tips'), _t('assetHomePage.clickToCreate'))
  }
}
