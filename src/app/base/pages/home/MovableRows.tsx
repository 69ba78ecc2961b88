import { closestCenter, DndContext, MouseSensor, TouchSensor, useSensor, useSensors } from '@dnd-kit/core'
import { SortableContext, useSortable, verticalListSortingStrategy } from '@dnd-kit/sortable'
import { useEffect, useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { _t } from '@core/globals'
import './assetList.css'

export interface Row {
  readonly id: string
  readonly content: ReactNode
}

const activationConstraint = { delay: 300, tolerance: 10 }
const nothing = () => undefined
/** The library would speak English, and call a coin by its key. */
const announcements = { onDragStart: nothing, onDragOver: nothing, onDragEnd: nothing, onDragCancel: nothing }

/** A card whose rows can be moved after a long press, or by Alt and an arrow key. */
export function MovableRows({ rows, onMoved }: { rows: readonly Row[]; onMoved(id: string, toId: string): void }) {
  const [dragging, setDragging] = useState(false)
  const [place, setPlace] = useState('')
  const card = useRef<HTMLDivElement>(null)
  const sensors = useSensors(
    useSensor(TouchSensor, { activationConstraint }),
    useSensor(MouseSensor, { activationConstraint }),
  )

  // Else the list around it would take the drag for a pull
  useEffect(() => {
    const { current } = card
    if (!dragging || !current) return
    const keep = (event: TouchEvent) => event.stopPropagation()
    current.addEventListener('touchmove', keep)
    return () => current.removeEventListener('touchmove', keep)
  }, [dragging])

  const move = (id: string, toId: string | undefined) => {
    if (!toId || toId === id) return
    onMoved(id, toId)
    setPlace(`${rows.findIndex((row) => row.id === toId) + 1} / ${rows.length}`)
  }
  const onKeyDown = (event: KeyboardEvent, index: number) => {
    if (!event.altKey || !['ArrowUp', 'ArrowDown'].includes(event.key)) return
    event.preventDefault()
    move(rows[index]!.id, rows[event.key === 'ArrowUp' ? index - 1 : index + 1]?.id)
  }

  return (
    <DndContext
      accessibility={{ announcements }}
      sensors={sensors}
      collisionDetection={closestCenter}
      onDragStart={() => setDragging(true)}
      onDragCancel={() => setDragging(false)}
      onDragEnd={({ active, over }) => {
        setDragging(false)
        move(String(active.id), over ? String(over.id) : undefined)
      }}
    >
      <SortableContext items={rows.map(({ id }) => id)} strategy={verticalListSortingStrategy}>
        <div ref={card} className="card" role="group" aria-label={_t('assetHomePage.moveByKeys')}>
          {rows.map(({ id, content }, index) => (
            <Movable key={id} id={id} onKeyDown={(event) => onKeyDown(event, index)}>
              {content}
            </Movable>
          ))}
        </div>
        <span role="status" className="unseen">
          {place}
        </span>
      </SortableContext>
    </DndContext>
  )
}

interface MovableProps {
  id: string
  onKeyDown(event: KeyboardEvent): void
  children: ReactNode
}
function Movable({ id, onKeyDown, children }: MovableProps) {
  const { setNodeRef, listeners, transform, transition, isDragging } = useSortable({ id })
  return (
    <div
      ref={setNodeRef}
      {...listeners}
      onKeyDown={onKeyDown}
      className={isDragging ? 'movable moved' : 'movable'}
      style={{ transform: transform ? `translate(${transform.x}px, ${transform.y}px)` : undefined, transition }}
    >
      {children}
    </div>
  )
}
