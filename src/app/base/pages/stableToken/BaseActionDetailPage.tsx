import { ExternalLink } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'
import { Address } from '../../ui/Address'
import { SystemBack, UIMgr } from '../../ui/navigation/navigation'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { RowView } from '../transaction/parts'
import { layouts } from '../transaction/rows'
import { ActionCard, ActionStage, type ActionView, text } from './parts'
import { refreshFromChain } from './refresh'

/** One admin action of a stable token, with its transactions. */
export abstract class BaseActionDetailPage<Action extends { updateActionState(): Promise<unknown> }> extends NavBarPage<
  { action: Action },
  { hasHistories: boolean }
> {
  override state = { hasHistories: false }

  protected abstract get view(): ActionView
  protected abstract renderTransactions(): ReactNode

  override componentDidMount(): void {
    super.componentDidMount()
    void StoreMgr.readHistories().then(() => this.setState({ hasHistories: true }))
  }
  /** The stage may have moved on here. */
  override pagePopBack(): void {
    UIMgr.pop({ forceUpdateNumber: Date.now() })
  }

  override renderNavigationTitle(): ReactNode {
    return text('actionDetail')
  }
  override renderPage(): ReactNode {
    const { view } = this
    return (
      <PullRefresh
        onRefresh={() => refreshFromChain(this, this.props.action.updateActionState())}
        refreshingText={text('updating')}
      >
        <SystemBack to={() => this.pagePopBack()} />
        <ActionCard
          name={view.name}
          fields={[...view.fields, { label: 'createTime', value: Tools.formatTimeStamp(view.createTime) }]}
        >
          <div className="action-field">
            <small>{text('actionStage')}</small>
            <ActionStage {...view} />
          </div>
        </ActionCard>
        {this.state.hasHistories && this.renderTransactions()}
      </PullRefresh>
    )
  }
  protected _renderTxDetail(transaction: NorvikDAduriTransaction<object> | null, title: string): ReactNode {
    if (!transaction) return null
    const layout = transaction.Coin?.isTronChainToken ? layouts.TransactionDetailPageTRX : layouts.transactionDetailETH
    const url = transaction.RunInNetwork?.Network?.urlToBrowserTransaction?.(transaction.Hash)
    const label = `${title}: ${_t('txDetailPage_ETH.openInBrowser')}`
    return (
      <>
        <div className="section">
          <h2>{title}</h2>
          {url && <IconButton icon={ExternalLink} label={label} onPress={() => Tools.openInBrowser(url)} />}
        </div>
        <div className="card quiet">
          {layout!.rows(transaction).map((row) => row && <RowView key={row.title} {...row} />)}
          <small>{_t('txDetailPage_ETH.txID')}</small>
          <Address text={transaction.Hash} />
        </div>
      </>
    )
  }
}
