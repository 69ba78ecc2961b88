import { CircleCheck, CircleX, Clock3 } from 'lucide-react'
import { useEffect, useReducer, useRef } from 'react'
import { _t, BlockchainDef } from '@core/globals'
import { MINUTE, SECOND } from '@core/spans'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { Amount, Figures } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation/navigation'
import { findExchangeOrder } from '../transaction/exchangeOrder'
import { txRoute, txRow, type TxRow } from './txRow'
import './token.css'

/** The exchange tells of each of its steps. */
const ORDER_POLL = 15 * SECOND

interface Props {
  coin: BlockChainCoin
  transaction: BlockchainTransaction
  /** The network has decided: the balance is another one. */
  onSettled?(): void
}

/** While the row shows, a transaction that waits is asked for again each minute. */
function usePendingPoll(transaction: BlockchainTransaction, redraw: () => void, onSettled?: () => void) {
  const isPending = transaction.ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.PENDING
  const settled = useRef(onSettled)
  useEffect(() => void (settled.current = onSettled))
  useEffect(() => {
    if (!isPending) return
    const ask = async () => {
      await transaction
        .updateTransactionInfo()
        .catch((error: unknown) => console.log('updateInfoForPendingTx error: ', error))
      redraw() // that no server lists it any more is news, too
      if (transaction.ReceiptStatus !== BlockchainDef.TX_RECEIPT_STATUS.PENDING) settled.current?.()
    }
    const timer = setInterval(ask, MINUTE)
    return () => clearInterval(timer)
  }, [isPending, transaction, redraw])
}

const marks = {
  accepted: [CircleCheck, 'coinPage.txAccepted'],
  failed: [CircleX, 'coinPage.txFailed'],
  pending: [Clock3, 'coinPage.txPending'],
} as const

export const stateText = (state: keyof typeof marks): string => _t(marks[state][1])

export function StateIcon({ state }: { state: keyof typeof marks }) {
  const [Icon] = marks[state]
  return <Icon className={state} role="img" aria-label={stateText(state)} />
}

/** The end of a row's first line: all but success is said in a word, too. */
export function StateMark({ state }: { state: keyof typeof marks }) {
  return (
    <span className={`state ${state}`}>
      {state !== 'accepted' && <small aria-hidden>{stateText(state)}</small>}
      <StateIcon state={state} />
    </span>
  )
}

const signs: Record<TxRow['tone'], string> = { send: '−', receipt: '+', self: '' }

export function TokenTxListCell({ coin, transaction, onSettled }: Props) {
  const [, redraw] = useReducer((n: number) => n + 1, 0)
  usePendingPoll(transaction, redraw, onSettled)
  // oxlint-disable-next-line react/exhaustive-effect-dependencies -- each refresh of the list also refreshes an unfinished order
  useEffect(() => void findExchangeOrder(transaction, redraw), [transaction, coin.TransListUpdateTime])

  const { tone, amount, symbol, state, party, notes = [] } = txRow(coin, transaction, transaction.T2TDExchangeOrder)
  // An exchange goes on after its payment is confirmed
  const followsOrder = !!transaction.T2TDExchangeOrder && state === 'pending'
  useEffect(() => {
    if (!followsOrder) return
    const timer = setInterval(() => void findExchangeOrder(transaction, redraw), ORDER_POLL)
    return () => clearInterval(timer)
  }, [followsOrder, transaction])
  const open = () => {
    const route = txRoute(coin, transaction)
    if (route) UIMgr.open(route)
  }
  return (
    <button type="button" className="row plain tx" onClick={open}>
      <span className="grow">
        <span className="pair">
          <span className={tone}>
            <b>
              {amount !== '0' && signs[tone]}
              <Amount text={amount} />
            </b>{' '}
            <span className="symbol">{symbol ?? coin.ShowSymbol}</span>
          </span>
          {state === 'unconfirmed' ? (
            <small className="tag">{_t('coinPage.unconfirmed')}</small>
          ) : (
            <StateMark state={state} />
          )}
        </span>
        {party !== undefined && (
          <small className="pair">
            <span>{party}</span>
            <time>{Tools.formatTimeStamp(transaction.Time)}</time>
          </small>
        )}
        {notes.map((note) => (
          <small key={note}>
            <Figures text={note} />
          </small>
        ))}
      </span>
    </button>
  )
}
