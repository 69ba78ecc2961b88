import { ReceiptText } from 'lucide-react'
import { useEffect, useImperativeHandle, useRef, useState, type Ref, type RefObject } from 'react'
import { APP_EVENT, type AppEvent } from '@core/events'
import { _t, AppConfig, BlockchainDef, RedEvave, StoreMgr } from '@core/globals'
import { LIMIT } from '@core/spans'
import { pause } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { isStableTokenV1 } from '@nk/blockchain/coin/kinds'
import { SOON, useAppEvent, useDelay } from '../../ui/BasePage'
import { EmptyView, NotLoadedView } from '../../ui/controls'
import { RefreshListView, type RefreshList } from '../../ui/lists/RefreshListView'
import { RowBoundary } from '../../ui/lists/RowBoundary'
import { useListLoad } from '../../ui/lists/useListLoad'
import { TokenTxListCell } from './TokenTxListCell'
import { asFarAsRead, receiptStateOf } from './txRow'
import { Spinner } from '../../ui/Spinner'

export const FIRST_ROWS = 12
/** How far down payments that wait for their block are looked for. */
const RECENT_ROWS = 30

export interface TxList {
  /** What the phone has, before anybody is asked. */
  showNewest(): void
  patch_refreshListView(): void
  refreshQuietly(): void
  scrollToOffset(offset: number): void
}

interface Props {
  token: BlockChainCoin
  /** What the owner of the list refreshes along with it. */
  requestRefreshTokenInfos?(): void
  ref?: Ref<TxList>
}

const newest = (token: BlockChainCoin) => token.newestTransactions(FIRST_ROWS)

/** The history of a coin. It starts no load by itself. */
export function TokenTxList(props: Props) {
  return <HistoryList {...props} firstRowsOf={newest} rowsOf={(token) => token.AllTransactions} />
}

/** What an account of several keys has begun and its partners haven't signed yet. */
export function UnfinishedTxList({ changed, ...props }: Props & { changed: AppEvent }) {
  return <HistoryList {...props} rowsOf={(token) => token.UnTransactions} changed={changed} />
}

interface ListProps extends Props {
  rowsOf(token: BlockChainCoin): readonly BlockchainTransaction[]
  /** Enough to fill the screen, until the first refresh. */
  firstRowsOf?(token: BlockChainCoin): readonly BlockchainTransaction[]
  /** After this event the rows are other ones. */
  changed?: AppEvent
}

function HistoryList(props: ListProps) {
  const { token, requestRefreshTokenInfos, ref, rowsOf, firstRowsOf = rowsOf } = props
  const [rows, setRows] = useState(() => asFarAsRead(() => firstRowsOf(token)))
  const [isRead, setRead] = useState(rows.length > 0)
  const list = useRef<RefreshList>(null)

  const takeRows = () => {
    setRows([...asFarAsRead(() => rowsOf(token))])
    setRead(true)
  }
  const readOlder = () => {
    if (!token.hasOlderTransactions) return
    token.readOlder()
    takeRows()
  }
  useAppEvent(props.changed ?? APP_EVENT.hadSendTransaction, takeRows)
  const { isLoading, hasFailed, isRunning, run, runNext, endRefresh } = useListLoad(list, {
    limit: LIMIT.long,
    takeRows,
  })

  /** The balance beside the list came from memory: what the list tells may be newer. */
  const isRemembered = useRef(false)
  /** The newest page anew: behind a row that a server has made up no other one lists anything. */
  const load = () => token.getTransactionList(true)
  const getTransactionList = () => {
    if (!RedEvave.CurrentWallet) return endRefresh()
    isRemembered.current = token.hasNewBalance
    if (isStableTokenV1(token))
      token
        .updateStableTokenAdminActionTransactionInfo()
        .catch((error: unknown) => console.log('updateStableTokenAdminActionTransactionInfo fail: ', error))
    void run(load, 'update tx list fail: ').then(askForPending)
  }
  /** The list gives only newer rows: what became of those that still wait must be asked. */
  const askForPending = () =>
    token
      .updateLocalSendTransactionInfo()
      .then(takeRows, (error: unknown) => console.log('update pending tx fail: ', error))
  const refresh = async () => {
    await StoreMgr.readHistories().catch(() => {}) // a pull may come before them
    requestRefreshTokenInfos?.()
    getTransactionList()
  }
  const askForBalance = () => {
    token.expectNewBalance()
    requestRefreshTokenInfos?.()
  }
  const askForReason = () => void runNext(load, 'update tx list fail: ')
  const onSettled = useNews(token, rows, { refresh, askForBalance, askForReason, isRemembered })

  const getMoreTransactionList = () => {
    if (!RedEvave.CurrentWallet) return endRefresh()
    if (asFarAsRead(() => token.AllTransactions).length === 0) return void refresh()
    if (token.hasOlderTransactions) return endRefresh() // they come by themselves
    if (!token.couldGetMoreTransactionList) return isRunning() ? undefined : endRefresh()
    void runNext(() => olderPage(token), 'load tx list fail: ')
  }

  useImperativeHandle(ref, () => ({
    showNewest: () => setRows(asFarAsRead(() => firstRowsOf(token))),
    patch_refreshListView() {
      takeRows()
      list.current?.beginHeaderRefresh()
      setTimeout(endRefresh, 500)
    },
    refreshQuietly: () => void refresh(),
    scrollToOffset: (offset) => list.current?.scrollToOffset({ offset }),
  }))

  return (
    <RefreshListView
      ref={list}
      data={rows}
      keyOf={({ DBKey, TxType }) => `${DBKey}-${TxType}`}
      renderItem={(transaction) => (
        <RowBoundary>
          <TokenTxListCell coin={token} transaction={transaction} onSettled={onSettled} />
        </RowBoundary>
      )}
      header={hasFailed && !isLoading && rows.length > 0 && <Outdated />}
      empty={isLoading || !isRead ? <Loading /> : hasFailed ? notLoaded() : <NoTransactions token={token} />}
      onHeaderRefresh={() => void refresh()}
      onFooterRefresh={getMoreTransactionList}
      onNearEnd={readOlder}
    />
  )
}

interface Questions {
  refresh(): Promise<void>
  askForBalance(): void
  /** Of another balance than the one beside which the rows stood. */
  askForReason(): void
  readonly isRemembered: RefObject<boolean>
}

/**
 * Asks again while payments wait for their block, and for the balance once the rows tell of something that may have changed
 * it. Gives what is to be done when a payment has settled.
 */
function useNews(
  token: BlockChainCoin,
  rows: readonly BlockchainTransaction[],
  { refresh, askForBalance, askForReason, isRemembered }: Questions,
): () => void {
  const delay = useDelay()
  const onSettled = () => {
    askForBalance()
    delay(askForBalance, SOON[0]!) // a server that answers sooner may be a block behind the one that has listed the payment
  }
  /** The balance may have been answered a moment before the money came. */
  const onReceived = () => {
    const receivedAt = Date.now()
    const isOlder = () => token.BalanceUpdateTime !== null && token.BalanceUpdateTime < receivedAt
    delay(() => void (isOlder() && askForBalance()), isRemembered.current ? 0 : SOON[0]!)
  }
  const waiting = rows.slice(0, RECENT_ROWS).filter((transaction) => receiptStateOf(transaction) === 'pending')
  const received = rows.find(({ isLocalSendTx }) => !isLocalSendTx)?.DBKey
  const balance = token._BalanceCache
  const shown = useRef({ waiting, received, refresh, balance })
  useEffect(() => {
    if (waiting.length < shown.current.waiting.length) onSettled()
    else if (received !== shown.current.received) onReceived()
    if (balance !== shown.current.balance) askForReason()
    shown.current = { waiting, received, refresh, balance }
  })
  useEffect(() => {
    const askAgain = () => {
      for (const transaction of shown.current.waiting) transaction.expectNewDetails()
      if (shown.current.waiting.length > 0) void shown.current.refresh()
    }
    for (const ms of SOON) delay(askAgain, ms)
  }, [delay])
  return onSettled
}

/** Right after another request the coin answers from memory: then it is asked again as soon as it may be. */
async function olderPage(token: BlockChainCoin): Promise<void> {
  const last = token.OlderListUpdateTime
  await token.getMoreTransactionList()
  if (last === null || token.OlderListUpdateTime !== last) return
  await pause(last + token.olderPageInterval - Date.now())
  await token.getMoreTransactionList()
}

const Loading = () => (
  <div className="empty">
    <Spinner />
  </div>
)
/** Else the old list would read as "no money has come". */
const Outdated = () => (
  <p className="card info" role="status">
    {_t('assetHomePage.outdated')}
  </p>
)
const notLoaded = () => <NotLoadedView title={_t('coinPage.notLoaded')} />
/** A contract's payment gets no row. Money that an exchange has sent over another network is looked for here, too. */
function NoTransactions({ token }: Pick<Props, 'token'>) {
  const { Ethereum, BinanceBSC } = BlockchainDef.CHAIN_NAME
  const isPaidByContract = token.listsNoContracts && Number(token.Balance.defaultUnit) > 0
  const isOwnEthereum = token.BelongToWallet?.WalletType === 'HD' && token.BelongToChain === Ethereum
  return (
    <EmptyView
      icon={ReceiptText}
      title={_t('coinPage.noTransactions')}
      text={_t(isPaidByContract ? 'coinPage.contractsNotListed' : 'coinPage.pullDownRefresh')}
    >
      {isOwnEthereum && !isPaidByContract && !AppConfig.isSupportChain(BinanceBSC) && (
        <p className="card quiet">{_t('coinPage.otherNetwork')}</p>
      )}
    </EmptyView>
  )
}
