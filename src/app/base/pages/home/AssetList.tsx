import { lazy, Suspense, useRef, type ReactNode } from 'react'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { Row } from './MovableRows'
import { painted } from '../../ui/frames'
import { PullRefresh } from '../../ui/PullRefresh'
import { useDrawnRows } from '../../ui/useReach'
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
const MORE_ROWS = 30

const idOf = ({ BelongToChain, Contract, Name, DBKey }: BlockChainCoin) =>
  [BelongToChain, Contract ?? Name, DBKey].join(' ')

const StillRows = ({ rows }: { rows: readonly Row[]; onMoved(id: string, toId: string): void }) => (
  <div className="card">
    {rows.map(({ id, content }) => (
      <div key={id}>{content}</div>
    ))}
  </div>
)
/** What moves rows comes once the amounts show. */
const MovableRows = lazy(() =>
  painted()
    .then(() => import('./MovableRows'))
    .then(
      (module) => ({ default: module.MovableRows }),
      () => ({ default: StillRows }),
    ),
)

/** A wallet's coins: pulled down to refresh; after a long press a row can be moved. */
export function AssetList({ coins, renderRow, empty, onRefresh, onReordered, header }: Props) {
  const list = useRef<HTMLDivElement>(null)
  const count = useDrawnRows(list, FIRST_ROWS, MORE_ROWS, USUAL_ROWS)
  const rows = coins.slice(0, count).map((coin) => ({ id: idOf(coin), content: renderRow(coin) }))
  const onMoved = (id: string, toId: string) => {
    const [moved, to] = [id, toId].map((one) => coins.find((coin) => idOf(coin) === one))
    if (moved && to) onReordered(moved, to)
  }
  return (
    <PullRefresh onRefresh={onRefresh}>
      <div ref={list} className="asset-list">
        {header}
        {rows.length === 0 ? (
          empty
        ) : (
          <Suspense fallback={<StillRows rows={rows} onMoved={onMoved} />}>
            <MovableRows rows={rows} onMoved={onMoved} />
          </Suspense>
        )}
      </div>
    </PullRefresh>
  )
}
