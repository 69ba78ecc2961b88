import { Button } from 'antd-mobile'
import { Check, Clock3, Coins, Ellipsis, Trash2, Wallet } from 'lucide-react'
import { createRef, type ReactNode } from 'react'
import { _t, AppSetting, StoreMgr } from '@core/globals'
import { LIMIT } from '@core/spans'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { Destination } from '../../routes'
import { IconButton } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation/navigation'
import { type RefreshList, RefreshFooter, RefreshListView, RefreshState } from '../../ui/lists/RefreshListView'
import { CustomizeActionSheetPrompt } from '../../ui/sheets'
import { whyFailed } from '../../ui/whyFailed'
import { BasePinCodeMgrPage } from './BasePinCodeMgrPage'
import './walletManagement.css'

/** As the settings store them. */
export const [SortTime, SortWallet, SortCoinType] = [0, 1, 2]

export interface ListedRecord {
  readonly key: string
  readonly wallet: WalletAccount
}
interface State<R> {
  /** Null until they are read. */
  records: readonly R[] | null
  /** The keys of the ticked records; null outside delete mode. */
  selected: readonly string[] | null
}
/** A row of the list: a record, or the head of the section that begins with it. */
interface Line<R> {
  readonly record: R
  readonly isHead?: true
}

/** Records of all wallets, newest first or in sections, that open behind their wallet's PIN and can be removed. */
export abstract class RecordListPage<R extends ListedRecord> extends BasePinCodeMgrPage<object, State<R>> {
  override state: State<R> = { records: null, selected: null }
  private readonly list = createRef<RefreshList>()

  protected abstract readonly sortSetting: 'TxListSortType' | 'HashSigOrderListSortType'
  /** Newest first. */
  protected abstract readRecords(): Promise<readonly R[]>
  protected abstract refreshRecords(records: readonly R[]): Promise<unknown>
  protected abstract deleteRecords(records: readonly R[]): Promise<void>
  protected abstract routeOf(record: R): Destination | null
  /** The title of its section in the third view, and the picture of that. */
  protected abstract coinOf(record: R): { readonly title: string; readonly icon: ReactNode }
  /** What stands beside its picture. */
  protected abstract renderRecord(record: R): ReactNode
  protected abstract renderEmpty(): ReactNode

  protected get sortType(): number {
    return AppSetting.setting[this.sortSetting]
  }

  override componentDidMount(): void {
    super.componentDidMount()
    void this.buildDataSource()
  }
  protected override onFront(): void {
    if (!this.state.selected) void this.refreshList()
  }
  async buildDataSource(): Promise<void> {
    this.setState({ records: await this.readRecords(), selected: null })
  }

  private async refreshList(): Promise<void> {
    const refresh = Promise.all([this.refreshRecords(this.state.records ?? []), this.pause(300)])
    await this.waitFor(refresh, { limit: LIMIT.usual }).catch(() => this.toastMessage(_t('common.updateTimeOut'), 1500))
    this.list.current?.endRefreshing(RefreshState.Idle)
    this.refreshPage()
  }

  onCellClicked(record: R): void {
    const route = this.routeOf(record)
    if (!route) return
    const open = () => this.runInCurrentScene(() => UIMgr.open(route))
    this.behindPin(record.wallet, open, { showForgetBtn: false }).catch(() => {}) // the user turned back
  }

  private toggle({ key }: R): void {
    this.setState(({ selected }) => ({
      selected: selected?.includes(key) ? selected.filter((other) => other !== key) : [...(selected ?? []), key],
    }))
  }
  /** With nothing ticked, all records. */
  async onDeleteTxButtonClicked(): Promise<void> {
    const { records, selected } = this.state
    await this.deleteRecords((records ?? []).filter(({ key }) => !selected?.length || selected.includes(key)))
    // What has left the list must not be back after a kill
    await StoreMgr.flushed().catch((error: unknown) => this.showAlert(_t('common.error'), whyFailed(error)))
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
      const sortType = sorts.find(([, name]) => name === key)?.[0]
      if (sortType === undefined) return this.setState({ selected: [] })
      AppSetting.setAppSetting({ [this.sortSetting]: sortType })
      this.refreshPage()
    }
    this.showPrompt(
      <CustomizeActionSheetPrompt
        title={this.renderNavigationTitle()}
        data={rows.map(([type, key, icon]) => ({
          key,
          icon,
          text: _t(`manageTxListPage.${key}`),
          showArrow: false,
          subTitle: type === this.sortType && <Check size={18} />,
        }))}
        onCellClicked={choose}
      />,
    )
  }

  /** Sections stand in the order of their first records. */
  private linesOf(records: readonly R[]): Line<R>[] {
    if (this.sortType === SortTime) return records.map((record) => ({ record }))
    const sections = new Map<string, Line<R>[]>()
    for (const record of records) {
      const key = this.sortType === SortWallet ? record.wallet.WalletID : this.coinOf(record).title
      if (!sections.has(key)) sections.set(key, [{ record, isHead: true }])
      sections.get(key)!.push({ record })
    }
    return [...sections.values()].flat()
  }

  private renderLine({ record, isHead }: Line<R>): ReactNode {
    const { selected } = this.state
    const coin = this.coinOf(record)
    const avatar = <img className="avatar" src={record.wallet.AvatarImage} alt="" />
    if (isHead)
      return (
        <div className="row band">
          {this.sortType === SortWallet ? avatar : coin.icon}
          <h2 className="grow">
            <bdi>{this.sortType === SortWallet ? record.wallet.NameForTitle : coin.title}</bdi>
          </h2>
        </div>
      )
    const content = (
      <>
        {this.sortType === SortCoinType ? avatar : coin.icon}
        <span className="grow">{this.renderRecord(record)}</span>
      </>
    )
    if (!selected)
      return (
        <button type="button" className="row tx sent" onClick={() => this.onCellClicked(record)}>
          {content}
        </button>
      )
    return (
      <label className="row tx sent">
        <input type="checkbox" checked={selected.includes(record.key)} onChange={() => this.toggle(record)} />
        {content}
      </label>
    )
  }

  override renderSubBottomPage(): ReactNode {
    const { records } = this.state
    if (!records) return <RefreshFooter state={RefreshState.Refreshing} />
    return (
      <RefreshListView
        ref={this.list}
        data={this.linesOf(records)}
        keyOf={({ record, isHead }) => (isHead ? `head ${record.key}` : record.key)}
        renderItem={(line) => this.renderLine(line)}
        empty={this.renderEmpty()}
        onHeaderRefresh={() => void this.refreshList()}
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
