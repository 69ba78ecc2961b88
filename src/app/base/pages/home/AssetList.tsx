import { closestCenter, DndContext, MouseSensor, TouchSensor, useSensor, useSensors } from '@dnd-kit/core'
import { SortableContext, useSortable, verticalListSortingStrategy } from '@dnd-kit/sortable'
import { CSS } from '@dnd-kit/utilities'
import { PullToRefresh } from 'antd-mobile'
import { useEffect, useRef, useState, type ReactNode } from 'react'
import { _t } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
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

const idOf = ({ BelongToChain, Contract, Name, DBKey }: BlockChainCoin) =>
  [BelongToChain, Contract ?? Name, DBKey].join(' ')

/** A wallet's coins: pulled down to refresh; after a long press a row can be moved. */
export function AssetList({ coins, renderRow, empty, onRefresh, onReordered, header }: Props) {
  const [dragging, setDragging] = useState(false)
  const list = useRef<HTMLDivElement>(null)
  const sensors = useSensors(
    useSensor(TouchSensor, { activationConstraint: { delay: 300, tolerance: 10 } }),
    useSensor(MouseSensor, { activationConstraint: { delay: 300, tolerance: 10 } }),
  )

  // Else the pull below would take the drag for its own
  useEffect(() => {
    const { current } = list
    if (!dragging || !current) return
    const keep = (event: TouchEvent) => event.stopPropagation()
    current.addEventListener('touchmove', keep)
    return () => current.removeEventListener('touchmove', keep)
  }, [dragging])

  const coinOf = (id: unknown) => coins.find((coin) => idOf(coin) === id)
  return (
    <PullToRefresh onRefresh={onRefresh} completeDelay={0} refreshingText={_t('common.refreshing')}>
      <div ref={list} className="asset-list">
        {header}
        {coins.length === 0 ? (
          empty
        ) : (
          <DndContext
            sensors={sensors}
            collisionDetection={closestCenter}
            onDragStart={() => setDragging(true)}
            onDragCancel={() => setDragging(false)}
            onDragEnd={({ active, over }) => {
              setDragging(false)
              const [moved, to] = [coinOf(active.id), coinOf(over?.id)]
              if (moved && to && moved !== to) onReordered(moved, to)
            }}
          >
            <SortableContext items={coins.map(idOf)} strategy={verticalListSortingStrategy}>
              <div className="card">
                {coins.map((coin) => (
                  <Movable key={idOf(coin)} id={idOf(coin)}>
                    {renderRow(coin)}
                  </Movable>
                ))}
              </div>
            </SortableContext>
          </DndContext>
        )}
      </div>
    </PullToRefresh>
  )
}

function Movable({ id, children }: { id: string; children: ReactNode }) {
  const { setNodeRef, listeners, transform, transition, isDragging } = useSortable({ id })
  return (
    <div
      ref={setNodeRef}
      {...listeners}
      className={isDragging ? 'movable moved' : 'movable'}
      style={{ transform: CSS.Translate.toString(transform), transition }}
    >
      {children}
    </div>
  )
}
