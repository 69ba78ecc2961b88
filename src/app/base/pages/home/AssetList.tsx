import { memo, useEffect, useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { _t } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { painted } from '../../ui/frames'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { useDrawnRows } from '../../ui/lists/useReach'
import './assetList.css'

interface Props {
  coins: readonly BlockChainCoin[]
  renderRow(coin: BlockChainCoin): ReactNode
  /** Instead of the rows when there are none. */
  empty: ReactNode
  /** The pulled head stays until it has settled. */
  onRefresh(): Promise<void>
  /** A row was put in another row's place. */
  onReordered(moved: BlockChainCoin, to: BlockChainCoin): void
  header?: ReactNode
}

/** What fills a phone's screen below the header. Those of most wallets follow the first frame, and further ones the user. */
const FIRST_ROWS = 9
const USUAL_ROWS = 100
const MORE_ROWS = 10

const idOf = ({ BelongToChain, Contract, Name, DBKey }: BlockChainCoin) =>
  [BelongToChain, Contract ?? Name, DBKey].join(' ')

/** Drawn anew when the page draws itself, but not when the user comes to further rows. */
const Row = memo(({ coin, renderRow }: { coin: BlockChainCoin } & Pick<Props, 'renderRow'>) => renderRow(coin))

/** A wallet's coins: pulled down to refresh; a row is moved after a long press, or by Alt and an arrow key. */
export function AssetList({ coins, renderRow, empty, onRefresh, onReordered, header }: Props) {
  const list = useRef<HTMLDivElement>(null)
  const card = useRef<HTMLDivElement>(null)
  const [place, setPlace] = useState('')
  const count = useDrawnRows(list, FIRST_ROWS, MORE_ROWS, USUAL_ROWS)
  const rows = coins.slice(0, count)
  const hasRows = rows.length > 0

  const move = (from: number, to: number) => {
    const [moved, other] = [rows[from], rows[to]]
    if (!moved || !other) return
    onReordered(moved, other)
    setPlace(`${to + 1} / ${coins.length}`)
  }
  const latest = useRef(move)
  useEffect(() => void (latest.current = move))
  useEffect(() => {
    if (!hasRows) return
    let stop: (() => void) | null | undefined
    const follow = ({ followDrag }: typeof import('./followDrag')) => {
      if (stop !== null && card.current) stop = followDrag(card.current, (...places) => latest.current(...places))
    }
    // Once the amounts show. Without it keys still move rows
    void painted()
      .then(() => import('./followDrag'))
      .then(follow, () => {})
    return () => {
      stop?.()
      stop = null
    }
  }, [hasRows])

  const onKeyDown = (event: KeyboardEvent, index: number) => {
    if (!event.altKey || !['ArrowUp', 'ArrowDown'].includes(event.key)) return
    event.preventDefault()
    move(index, event.key === 'ArrowUp' ? index - 1 : index + 1)
  }
  return (
    <PullRefresh onRefresh={onRefresh}>
      <div ref={list} className="asset-list">
        {header}
        {hasRows ? (
          <div ref={card} className="card" role="group" aria-label={_t('assetHomePage.moveByKeys')}>
            {rows.map((coin, index) => (
              <div key={idOf(coin)} className="movable lazy" onKeyDown={(event) => onKeyDown(event, index)}>
                <Row coin={coin} renderRow={renderRow} />
              </div>
            ))}
          </div>
        ) : (
          empty
        )}
        <span role="status" className="unseen">
          {place}
        </span>
      </div>
    </PullRefresh>
  )
}
