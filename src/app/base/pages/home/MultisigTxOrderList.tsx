import { ChevronRight, PenLine } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { APP_EVENT } from '@core/events'
import { _t } from '@core/globals'
import { LIMIT, MINUTE } from '@core/spans'
import { Tools } from '@core/tools'
import type { NorvikDAduriMultisigTxOrder as Order } from '@nk/blockchain/multisig/order'
import { isNft } from '@nk/blockchain/wallet/NFTHolder'
import { useAppEvent } from '../../ui/BasePage'
import { EmptyView } from '../../ui/controls'
import { Amount, CoinIcon, shortAddress } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation/navigation'
import { RefreshListView, type RefreshList } from '../../ui/lists/RefreshListView'
import { useListLoad } from '../../ui/lists/useListLoad'
import { NFTImageComp } from '../token/NFTImageComp'

interface Props {
  /** An account that partners hold together, or a coin of one. */
  listHolder: {
    readonly TransactionOrders: readonly Order[]
    cleanFinishedTxOrder(): Promise<readonly Order[]>
  }
  /** Instead of the page that gathers the signatures. */
  onCellClicked?(order: Order): void
}

/** The payments that partners have still to sign. */
export function MultisigTxOrderList({ listHolder, onCellClicked }: Props) {
  const [orders, setOrders] = useState(listHolder.TransactionOrders)
  const list = useRef<RefreshList>(null)
  const takeOrders = () => setOrders(listHolder.TransactionOrders)
  useAppEvent(APP_EVENT.MultisigAccountAddTxOrder, takeOrders)
  useAppEvent(APP_EVENT.MultisigAccountRemoveTxOrder, takeOrders)
  const { run } = useListLoad(list, { limit: LIMIT.quick, takeRows: takeOrders })

  const refreshTxOrderList = async () => {
    const waiting = orders.filter((order) => order.ExecTransaction && !order.isOrderCompleted())
    await Promise.all(waiting.map((order) => order.askIfExecLost()))
    await listHolder.cleanFinishedTxOrder()
  }
  const refresh = () => void run(refreshTxOrderList, 'cleanFinishedTxOrder error: ')
  // What was paid long ago would seem to wait for signatures
  // oxlint-disable-next-line react-hooks/exhaustive-deps -- once, when the list opens
  useEffect(refresh, [])
  // The home keeps the list while another tab shows
  const isSent = orders.some(({ isOnItsWay }) => isOnItsWay)
  const ask = useRef(refreshTxOrderList)
  useEffect(() => void (ask.current = refreshTxOrderList))
  useEffect(() => {
    if (!isSent) return
    const timer = setInterval(() => void ask.current(), MINUTE)
    return () => clearInterval(timer)
  }, [isSent])

  const open = onCellClicked ?? ((txOrder) => UIMgr.push('CollectDAduriMultisigTxSignPage', { txOrder }))
  return (
    <RefreshListView
      ref={list}
      data={orders}
      keyOf={({ UID }) => UID ?? ''}
      renderItem={(order) => <MultisigTxOrderListCell order={order} onPress={() => open(order)} />}
      empty={<EmptyView icon={PenLine} title={_t('MultisigEToken.noTxOrder')} />}
      onHeaderRefresh={refresh}
    />
  )
}

/** An order that was stored without its transaction shows dashes. */
function describe({ Transaction: transaction, CreateTime }: Order) {
  const coin = transaction?.Coin ?? null
  if (!transaction || !coin) return { coin, amount: '--', symbol: '', to: '-'.repeat(28), time: '' }
  return {
    coin,
    amount: isNft(coin) && !coin.isNorvikDAduriRC1155Token ? '' : transaction.AmountString().defaultUnit,
    symbol: isNft(coin) ? '' : coin.Symbol,
    to: shortAddress(transaction.ShowToAddress),
    time: Tools.formatTimeStamp(CreateTime),
  }
}

function MultisigTxOrderListCell({ order, onPress }: { order: Order; onPress(): void }) {
  const { coin, amount, symbol, to, time } = describe(order)
  return (
    <button type="button" className="row" onClick={onPress}>
      {isNft(coin) ? <NFTImageComp nftoken={coin} /> : <CoinIcon image={coin?.ShowIcon} symbol={coin?.Symbol ?? ''} />}
      <span className="grow">
        {amount && (
          <b>
            {symbol && '−'}
            <Amount text={amount} /> {symbol}
          </b>
        )}
        <small>{`${_t('coinPage.to')} ${to}`}</small>
        <small>{time}</small>
        {order.ExecTransaction && (
          <small className="tag">
            {_t(order.hasExecFailed ? 'MultisigEToken.execFailed' : 'MultisigEToken.txHadSend')}
          </small>
        )}
        {order.Tag && <small>{`${_t('MultisigEToken.tag')}: ${order.Tag}`}</small>}
      </span>
      <ChevronRight />
    </button>
  )
}
