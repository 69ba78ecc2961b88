import { Button } from 'antd-mobile'
import { Search, SearchX } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { LIMIT } from '@core/spans'
import { type FoundToken, SHORTEST_SEARCH, TokenSearch } from '@nk/blockchain/facade/TokenSearch'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView, TextInputA } from '../../ui/controls'
import { headTail } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation/navigation'
import { RefreshFooter, RefreshState } from '../../ui/lists/RefreshListView'
import { ForeignIcon } from '../token/NFTImageComp'
import { type TokenStandard, tokenStandards } from './tokenStandards'
import { whyFailed } from '../../ui/whyFailed'

interface State {
  text: string
  /** Null while the search for the text runs. */
  searchResults: readonly FoundToken[] | null
}

const TYPING = 300 // ms of rest before a text is searched

/** Finds a token by its contract or its name, and adds it. The route says of which standard. */
export class SearchTokenPage extends NavBarPage<{ wallet?: WalletAccount | null }, State> {
  override state: State = { text: '', searchResults: [] }
  private made?: TokenSearch
  private typing?: number

  private get standard(): TokenStandard | undefined {
    return tokenStandards().find(({ route }) => route === this._pageSceneKey)
  }
  private get search(): TokenSearch {
    return (this.made ??= new TokenSearch(this.standard!, this.props.wallet))
  }

  override pagePopBack(): void {
    UIMgr.pop({ supportCoinList: this.standard ? this.search.localTokens.map(({ Name }) => Name) : [] })
  }

  private onTextChanged(text: string): void {
    this.cleanDelayTimer(this.typing)
    const searches = text.trim().length >= SHORTEST_SEARCH
    this.setState({ text, searchResults: searches ? null : [] })
    if (searches) this.typing = this.runDelay(() => void this.searchingToken(text), TYPING)
  }
  async searchingToken(text: string): Promise<void> {
    const searchResults = await this.search.searchingToken(text.trim())
    if (text === this.state.text) this.setState({ searchResults })
  }

  async onAddButtonPress(token: FoundToken): Promise<void> {
    const busy = token.Decimal < 0 ? _t('manageHDWalletCoinPage.addingCoin') : undefined
    const refusal = await this.waitFor(this.search._prepareTokenInfo(token), { busy, limit: LIMIT.patient })
      .then((ready) => this.search.addToken(ready))
      .catch((error: unknown) => whyFailed(error))
    if (refusal) this.showAlert(_t('searchERC20Page.addCoinFail'), refusal)
    this.refreshPage()
  }

  override renderNavigationTitle(): ReactNode {
    return _t(this.standard?.title ?? 'settingPage.addToken')
  }
  override renderPage(): ReactNode {
    if (!this.standard) return <EmptyView icon={Search} title={_t('searchERC20Page.notOffered')} />
    return (
      <>
        <TextInputA
          multiline
          label={_t('searchERC20Page.searchFor')}
          placeholder={_t('manageCoinPage.search')}
          value={this.state.text}
          onChangeText={(text) => this.onTextChanged(text.replaceAll('\n', ''))}
        />
        {this.renderResults(this.standard)}
      </>
    )
  }
  private renderResults({ standards }: TokenStandard): ReactNode {
    const { text, searchResults } = this.state
    if (!searchResults) return <RefreshFooter state={RefreshState.Refreshing} />
    const warning = <p className="card info">{_t('searchERC20Page.checkContract')}</p>
    if (text.trim().length < SHORTEST_SEARCH) return warning
    if (searchResults.length === 0)
      return (
        <EmptyView
          icon={SearchX}
          title={_t('searchERC20Page.nothingFound')}
          text={_t('searchERC20Page.nothingFoundMsg')}
        />
      )
    const { hasAdded } = this.search
    return (
      <>
        <div className="card">
          {searchResults.map((token, i) => (
            <TokenListCell
              key={`${i} ${token.ContractAddress}`}
              token={token}
              isStable={token.Contract !== standards[0]}
              hasAddedToWallet={hasAdded(token)}
              onAddButtonPress={() => void this.onAddButtonPress(token)}
            />
          ))}
        </div>
        {warning}
      </>
    )
  }
}

interface CellProps {
  token: FoundToken
  isStable: boolean
  hasAddedToWallet: boolean
  onAddButtonPress(): void
}

function TokenListCell({ token, isStable, hasAddedToWallet, onAddButtonPress }: CellProps) {
  const { IconUrl, Icon, Symbol: symbol, ShowName, ShowContractAddress: contract } = token
  return (
    <div className="row">
      <ForeignIcon url={IconUrl ?? Icon} symbol={symbol} />
      <span className="grow">
        <b>{symbol}</b>
        <small>{isStable ? `${ShowName} (Stable Token)` : ShowName}</small>
        {contract && <small>{headTail(contract, 12, 12)}</small>}
      </span>
      {hasAddedToWallet ? (
        <small>{_t('searchERC20Page.hadAddButton')}</small>
      ) : (
        <Button color="primary" size="small" onClick={onAddButtonPress}>
          {_t('searchERC20Page.addingCoinButton')}
        </Button>
      )}
    </div>
  )
}
