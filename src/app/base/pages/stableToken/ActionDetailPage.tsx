import { Button } from 'antd-mobile'
import { ExternalLink } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { type NSTAdminAction, NSTAdminActionTools } from '@nk/blockchain/chain/evm/adminAction'
import type { TransactionStableTokenAdminAction } from '@nk/blockchain/chain/evm/stableToken'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'
import { Address } from '../../ui/figures'
import { SystemBack, UIMgr } from '../../ui/navigation'
import { PullRefresh } from '../../ui/PullRefresh'
import { RowView } from '../transaction/parts'
import { layouts } from '../transaction/rows'
import { ActionFields, nextStep, text } from './actions'
import { ActionStage } from './ActionStage'
import { refreshFromChain } from './AdminHomePage'

/** One admin action of a stable token, with its transactions. */
export class ActionDetailPage extends NavBarPage<{ action: NSTAdminAction }, { hasHistories: boolean }> {
  override state = { hasHistories: false }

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
    const { action } = this.props
    return (
      <PullRefresh
        onRefresh={() => refreshFromChain(this, action.updateActionState())}
        refreshingText={text('updating')}
      >
        <SystemBack to={() => this.pagePopBack()} />
        <div className="card admin-action">
          <h2>{NSTAdminActionTools.actionTypeToString(action.ActionType)}</h2>
          <ActionFields action={action} />
          <div className="action-field">
            <small>{text('createTime')}</small>
            {Tools.formatTimeStamp(action.CreateTime)}
          </div>
          <div className="action-field">
            <small>{text('actionStage')}</small>
            <ActionStage action={action} />
          </div>
        </div>
        {this.state.hasHistories && this._renderTxDetail(action.ApplicationTx, text('applicationTx'))}
        {this.state.hasHistories && this._renderTxDetail(action.ConfirmTx, text('confirmTx'))}
      </PullRefresh>
    )
  }
  private _renderTxDetail(transaction: TransactionStableTokenAdminAction | null, title: string): ReactNode {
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
  override renderFoot(): ReactNode {
    const step = nextStep(this, this.props.action)
    if (!step) return null
    return (
      <Button block color="primary" onClick={() => void step.run()}>
        {step.title}
      </Button>
    )
  }
}
