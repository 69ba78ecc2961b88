import { closestCenter, DndContext, MouseSensor, TouchSensor, useSensor, useSensors } from '@dnd-kit/core'
import { SortableContext, useSortable, verticalListSortingStrategy } from '@dnd-kit/sortable'
import { useEffect, useRef, useState, type ReactNode } from 'react'
import './assetList.css'

export interface Row {
  readonly id: string
  readonly content: ReactNode
}

const activationConstraint = { delay: 300, tolerance: 10 }

/** A card whose rows can be moved after a long press. */
export function MovableRows({ rows, onMoved }: { rows: readonly Row[]; onMoved(id: string, toId: string): void }) {
  const [dragging, setDragging] = useState(false)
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

  return (
    <DndContext
      sensors={sensors}
      collisionDetection={closestCenter}
      onDragStart={() => setDragging(true)}
      onDragCancel={() => setDragging(false)}
      onDragEnd={({ active, over }) => {
        setDragging(false)
        if (over && over.id !== active.id) onMoved(String(active.id), String(over.id))
      }}
    >
      <SortableContext items={rows.map(({ id }) => id)} strategy={verticalListSortingStrategy}>
        <div ref={card} className="card">
          {rows.map(({ id, content }) => (
            <Movable key={id} id={id}>
              {content}
            </Movable>
          ))}
        </div>
      </SortableContext>
    </DndContext>
  )
}

function Movable({ id, children }: { id: string; children: ReactNode }) {
  const { setNodeRef, listeners, transform, transition, isDragging } = useSortable({ id })
  return (
    <div
      ref={setNodeRef}
      {...listeners}
      className={isDragging ? 'movable moved' : 'movable'}
      style={{ transform: transform ? `translate(${transform.x}px, ${transform.y}px)` : undefined, transition }}
    >
      {children}
    </div>
  )
}
