import { Button } from 'antd-mobile'
import { Check, Clock3, Coins, Ellipsis, ListChecks, Trash2, Wallet } from 'lucide-react'
import { createRef, type ReactNode } from 'react'
import { _t, AppSetting } from '@core/globals'
import { Tools } from '@core/tools'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import { forgetSentRecords, refreshSentRecords, type SentRecord, sentRecords } from '@nk/blockchain/wallet/sentRecords'
import { EmptyView, IconButton } from '../../ui/controls'
import { Amount, CoinIcon, headTail } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation'
import { type RefreshList, RefreshFooter, RefreshListView, RefreshState } from '../../ui/RefreshListView'
import { CustomizeActionSheetPrompt } from '../../ui/sheets'
import { StateMark } from '../token/TokenTxListCell'
import { stateOf, txRoute } from '../token/txRow'
import { BasePinCodeMgrPage } from './BasePinCodeMgrPage'
import './walletManagement.css'

/** As the setting `TxListSortType` stores them. */
const [SortTime, SortWallet, SortCoinType] = [0, 1, 2]
const LIMIT = 15_000

interface State {
  /** Null until the histories are read. */
  allTxData: readonly SentRecord[] | null
  /** The keys of the ticked records; null outside delete mode. */
  selected: readonly string[] | null
}
/** A row of the list: a record, or the head of the section that begins with it. */
interface Line {
  readonly record: SentRecord
  readonly isHead?: true
}

/** Sections stand in the order of their first records. */
function linesOf(records: readonly SentRecord[], sortType: number): Line[] {
  if (sortType === SortTime) return records.map((record) => ({ record }))
  const sections = new Map<string, Line[]>()
  for (const record of records) {
    const key = sortType === SortWallet ? record.wallet.WalletID : record.coin.Symbol
    if (!sections.has(key)) sections.set(key, [{ record, isHead: true }])
    sections.get(key)!.push({ record })
  }
  return [...sections.values()].flat()
}

/** What was sent from this phone, whichever wallet and chain it belongs to. */
export class ManageTransactionListPage extends BasePinCodeMgrPage<object, State> {
  override state: State = { allTxData: null, selected: null }
  private readonly list = createRef<RefreshList>()

  override componentDidMount(): void {
    super.componentDidMount()
    void this.buildDataSource()
  }
  async buildDataSource(): Promise<void> {
    this.setState({ allTxData: await sentRecords(), selected: null })
  }

  async refreshTradingList(): Promise<void> {
    const refresh = Promise.all([refreshSentRecords(this.state.allTxData ?? []), this.pause(300)])
    await this.waitFor(refresh, { limit: LIMIT }).catch(() => this.toastMessage(_t('common.updateTimeOut'), 1500))
    this.list.current?.endRefreshing(RefreshState.Idle)
    this.refreshPage()
  }

  onCellClicked({ wallet, coin, transaction }: SentRecord): void {
    const route = txRoute(coin, transaction)
    if (!route) return
    const open = () => this.runInCurrentScene(() => UIMgr.open(route))
    this.behindPin(wallet, open, { showForgetBtn: false }).catch(() => {}) // the user turned back
  }

  private toggle({ key }: SentRecord): void {
    this.setState(({ selected }) => ({
      selected: selected?.includes(key) ? selected.filter((other) => other !== key) : [...(selected ?? []), key],
    }))
  }
  /** With nothing ticked, all records. */
  async onDeleteTxButtonClicked(): Promise<void> {
    const { allTxData, selected } = this.state
    const targets = (allTxData ?? []).filter(({ key }) => !selected?.length || selected.includes(key))
    const waiting = targets.filter(({ transaction }) => transaction.isWaiting)
    if (waiting.length > 0)
      await this.waitFor(refreshSentRecords(waiting), { busy: _t('manageTxListPage.updating'), limit: LIMIT }).catch(
        () => {},
      )
    if (forgetSentRecords(targets).length > 0) this.showAlert(_t('manageTxListPage.waitingStay'))
    await this.buildDataSource()
  }

  override navigationRightButton(): ReactNode {
    if (!this.state.selected)
      return <IconButton icon={Ellipsis} label={_t('common.more')} onPress={() => this.showMenu()} />
    const finish = () => this.setState({ selected: null })
    return <IconButton icon={Check} label={_t('manageTxListPage.finish')} onPress={finish} />
  }
  private showMenu(): void {
    const sorts = [
      [SortTime, 'allTxList', Clock3],
      [SortWallet, 'sortWallet', Wallet],
      [SortCoinType, 'sortCoin', Coins],
    ] as const
    const rows = [...sorts, [null, 'manageList', Trash2] as const]
    const choose = (key: string) => {
      const TxListSortType = sorts.find(([, name]) => name === key)?.[0]
      if (TxListSortType === undefined) return this.setState({ selected: [] })
      AppSetting.setAppSetting({ TxListSortType })
      this.refreshPage()
    }
    this.showPrompt(
      <CustomizeActionSheetPrompt
        title={_t('manageTxListPage.sendRecords')}
        data={rows.map(([type, key, icon]) => ({
          key,
          icon,
          text: _t(`manageTxListPage.${key}`),
          showArrow: false,
          subTitle: type === AppSetting.setting.TxListSortType && <Check size={18} />,
        }))}
        onCellClicked={choose}
      />,
    )
  }

  override renderSubBottomPage(): ReactNode {
    const { allTxData, selected } = this.state
    if (!allTxData) return <RefreshFooter state={RefreshState.Refreshing} />
    const sortType = AppSetting.setting.TxListSortType
    return (
      <RefreshListView
        ref={this.list}
        data={linesOf(allTxData, sortType)}
        keyOf={({ record, isHead }) => (isHead ? `head ${record.key}` : record.key)}
        renderItem={({ record, isHead }) =>
          isHead ? (
            <SectionHead record={record} byWallet={sortType === SortWallet} />
          ) : (
            <TransactionListCell
              record={record}
              sectionType={sortType}
              isPinLocked={this.isPinCodeLocked(record.wallet)}
              isSelected={selected?.includes(record.key)}
              onPress={() => (selected ? this.toggle(record) : this.onCellClicked(record))}
            />
          )
        }
        empty={<EmptyView icon={ListChecks} title={_t('manageTxListPage.noTxRecorder')} />}
        onHeaderRefresh={() => void this.refreshTradingList()}
      />
    )
  }

  override renderFoot(): ReactNode {
    const { selected } = this.state
    if (!selected) return null
    return (
      <Button block color="danger" onClick={() => void this.onDeleteTxButtonClicked()}>
        {_t(selected.length > 0 ? 'manageTxListPage.deleteTx' : 'manageTxListPage.deleteAllTx')}
      </Button>
    )
  }
}

const amountOf = ({ transaction }: SentRecord) =>
  transaction.isNFTTransaction ? '' : transaction.AmountString().defaultUnit
const avatarOf = ({ wallet }: SentRecord) => <img className="avatar" src={wallet.AvatarImage} alt="" />
const iconOf = ({ coin }: SentRecord) => (
  <CoinIcon image={coin.ShowIcon} symbol={coin.Symbol} chain={coin.Contract && imageOfChain(coin.BelongToChain)} />
)

function SectionHead({ record, byWallet }: { record: SentRecord; byWallet: boolean }) {
  return (
    <div className="row band">
      {byWallet ? avatarOf(record) : iconOf(record)}
      <h2 className="grow">{byWallet ? record.wallet.NameForTitle : record.coin.Symbol}</h2>
    </div>
  )
}

interface CellProps {
  record: SentRecord
  sectionType: number
  isPinLocked: boolean
  /** Undefined outside delete mode. */
  isSelected?: boolean
  onPress(): void
}

function TransactionListCell({ record, sectionType, isPinLocked, isSelected, onPress }: CellProps) {
  const { wallet, coin, transaction } = record
  const isMasked = isPinLocked || !transaction.FromAddress
  const [label, address] = isMasked ? ['--', '-------'] : [_t('coinPage.to'), transaction.ShowToAddress]
  const content = (
    <>
      {sectionType === SortCoinType ? avatarOf(record) : iconOf(record)}
      <span className="grow">
        <small>{sectionType === SortWallet ? coin.Symbol : wallet.NameForTitle}</small>
        <span className="pair">
          <span>
            {isMasked ? '--' : _t('manageTxListPage.actionSend')}{' '}
            <b>{isMasked ? '--' : <Amount text={amountOf(record)} />}</b> <span className="symbol">{coin.Symbol}</span>
          </span>
          <StateMark state={stateOf(transaction)} />
        </span>
        <small className="pair">
          <span>{`${label}: ${headTail(address, 8, 8)}`}</span>
          <time>{Tools.formatTimeStamp(transaction.Time)}</time>
        </small>
      </span>
    </>
  )
  if (isSelected === undefined)
    return (
      <button type="button" className="row tx sent" onClick={onPress}>
        {content}
      </button>
    )
  return (
    <label className="row tx sent">
      <input type="checkbox" checked={isSelected} onChange={onPress} />
      {content}
    </label>
  )
}
