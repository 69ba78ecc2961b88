import { ArrowRight, History, TriangleAlert } from 'lucide-react'
import { createRef, type ReactNode } from 'react'
import { _t } from '@core/globals'
import { LIMIT } from '@core/spans'
import { PROMISE_TIMEOUT } from '@core/tools'
import type { NftHistoryRow } from '@nk/blockchain/chain/evm/nft'
import type { NftTransfer } from '@nk/blockchain/chain/evm/nftTx'
import type { NFT } from '@nk/blockchain/wallet/NFTHolder'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView, NotLoadedView } from '../../ui/controls'
import { Address } from '../../ui/Address'
import { formatAmount, shortAddress } from '../../ui/figures'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { type RefreshList, RefreshListView, RefreshState } from '../../ui/lists/RefreshListView'
import { explorerButton, PartyView, RowView } from '../transaction/parts'
import { evmRows } from '../transaction/rows'
import './nftPages.css'

export const historyKey = ({ Hash, TxIndex }: NftHistoryRow, index: number): string => `${Hash} ${TxIndex} ${index}`

export function HistoryHead({ token }: { token: NFT }) {
  return (
    <small className="nft-move">
      <span>{_t('NFTPage.historyFrom')}</span>
      <span />
      <span>{_t('NFTPage.historyTo')}</span>
      {token.isNorvikDAduriRC1155Token && <span>{_t('NFTPage.historyNum')}</span>}
    </small>
  )
}

export function HistoryRow({ token, row, onPress }: { token: NFT; row: NftHistoryRow; onPress(): void }) {
  return (
    <button type="button" className="row plain nft-move" onClick={onPress}>
      <span>{shortAddress(row.From ?? '')}</span>
      <ArrowRight />
      <span>{shortAddress(row.To ?? '')}</span>
      {token.isNorvikDAduriRC1155Token && <b>{row.Value}</b>}
    </button>
  )
}

interface ListState {
  NftHistoryList: readonly NftHistoryRow[]
  hasFailed: boolean
}

/** Every change of hands of an NFT, newest first. */
export class NFTHistoryListPage extends NavBarPage<{ token: NFT }, ListState> {
  override state: ListState = { NftHistoryList: [], hasFailed: false }
  private readonly list = createRef<RefreshList>()

  override componentDidMount(): void {
    super.componentDidMount()
    this.list.current?.beginHeaderRefresh()
  }

  /** An answer that comes after the limit still shows. */
  private async load(page: 'first' | 'next'): Promise<void> {
    const { token } = this.props
    const show = (NftHistoryList: readonly NftHistoryRow[]) => this.setState({ NftHistoryList, hasFailed: false })
    let end: RefreshState = RefreshState.Idle
    try {
      const asked = page === 'first' ? token.getNftTokenHistorysList() : token.getMoreNftTokenHistorysList()
      const rows = await this.waitFor(asked, { limit: LIMIT.patient, late: show })
      if (page === 'next' && rows.length <= this.state.NftHistoryList.length) end = RefreshState.NoMoreData
      show(rows)
    } catch (error) {
      this.setState({ hasFailed: true })
      if (page === 'first' && error !== PROMISE_TIMEOUT) this.toastMessage(_t('NFTPage.historyGetError'))
    }
    this.list.current?.endRefreshing(end)
  }

  override renderNavigationTitle(): ReactNode {
    return _t('NFTPage.historyTitle')
  }
  override renderPage(): ReactNode {
    const { token } = this.props
    const { NftHistoryList: rows, hasFailed } = this.state
    const open = (txInfo: NftHistoryRow) => this.pushPage('NFTTransactionDetailPage', { token, txInfo })
    return (
      <RefreshListView
        ref={this.list}
        data={rows}
        keyOf={historyKey}
        header={rows.length > 0 && <HistoryHead token={token} />}
        renderItem={(row) => <HistoryRow token={token} row={row} onPress={() => open(row)} />}
        empty={
          hasFailed ? (
            <NotLoadedView title={_t('NFTPage.historyGetError')} />
          ) : (
            <EmptyView icon={History} title={_t('NFTPage.noHistory')} />
          )
        }
        onHeaderRefresh={() => void this.load('first')}
        onFooterRefresh={() => void this.load('next')}
      />
    )
  }
}

interface DetailState {
  transaction: NftTransfer | null
  isLoadError: boolean
}

/** One change of hands, as the network tells it now. */
export class NFTTransactionDetailPage extends NavBarPage<{ token: NFT; txInfo: NftHistoryRow }, DetailState> {
  override state: DetailState = { transaction: null, isLoadError: false }

  override componentDidMount(): void {
    super.componentDidMount()
    void this._updateTxInfo()
  }

  async _updateTxInfo(): Promise<void> {
    const { token, txInfo } = this.props
    const show = (transaction: NftTransfer) => this.setState({ transaction, isLoadError: false })
    try {
      show(await this.waitFor(token.getNFTTransactionDetail(txInfo.Hash), { limit: LIMIT.usual, late: show }))
    } catch (error) {
      if (error !== PROMISE_TIMEOUT) this.setState({ transaction: null, isLoadError: true })
      this.toastMessage(_t('NFTPage.historyGetError'))
    }
  }

  override renderNavigationTitle(): ReactNode {
    return _t('txDetailPage_ETH.txDetail')
  }
  override renderPage(): ReactNode {
    const { transaction, isLoadError } = this.state
    return (
      <PullRefresh onRefresh={() => this._updateTxInfo()} refreshingText={_t('txDetailPage_ETH.updating')}>
        {isLoadError && <EmptyView icon={TriangleAlert} title={_t('NFTPage.historyGetError')} />}
        {transaction && this.renderTransfer(transaction)}
      </PullRefresh>
    )
  }
  /** The parties are those of the history's row: the transaction itself goes to a contract. */
  private renderTransfer(transaction: NftTransfer): ReactNode {
    const { token, txInfo } = this.props
    const rows = [
      token.isNorvikDAduriRC1155Token ? { title: _t('NFTPage.historyNum'), value: formatAmount(txInfo.Value) } : null,
      ...evmRows(transaction),
      { title: _t('NFTPage.tokenStandard'), value: transaction.Contract ?? '' },
    ]
    return (
      <>
        <div className="card">
          <small>{_t('txDetailPage_ETH.from')}</small>
          <PartyView address={txInfo.From ?? transaction.ShowFromAddress} />
          <small>{_t('txDetailPage_ETH.to')}</small>
          <PartyView address={txInfo.To ?? transaction.ShowToAddress} />
        </div>
        <div className="card">{rows.map((row) => row && <RowView key={row.title} {...row} />)}</div>
        <div className="card quiet">
          <small>{_t('txDetailPage_ETH.txID')}</small>
          <Address text={transaction.Hash} />
        </div>
      </>
    )
  }
  override renderFoot(): ReactNode {
    return this.state.transaction && explorerButton(this.state.transaction)
  }
}
