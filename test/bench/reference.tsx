// The shortest code that reads the same records as the app and draws the same screens, with the same libraries
import { useVirtualizer } from '@tanstack/react-virtual'
import { openDB } from 'idb'
import { useEffect, useRef, useState } from 'react'
import { createRoot } from 'react-dom/client'

/**
 * Matches from the start of the name, so both TransactionETH and InternalTransactionETH stay out
 * of the first read.
 */
const HISTORY = /^(Internal)?Transaction/
const copyOf = (id: string) => document.querySelector(`template#${id}`)!.innerHTML

/** What the first screen needs. */
async function readRecords() {
  const all = (await indexedDB.databases()).map(async ({ name }) => {
    const disk = await openDB(name!)
    const used = disk.objectStoreNames.contains('#used') ? await disk.getAllKeys('#used') : []
    // A key may name a table that has no object store here, and opening a transaction on it would
    // throw.
    const tables = used.map(String).filter((table) => disk.objectStoreNames.contains(table) && !HISTORY.test(table))
    // An empty list of stores makes transaction() throw as well, so such a database gives no rows.
    if (tables.length === 0) return []
    // One transaction covers all the tables, so they are read from the same state.
    const stored = disk.transaction(tables)
    return Promise.all(tables.map((table) => stored.objectStore(table).getAll()))
  })
  return Promise.all(all)
}
const readNewest = async () => (await openDB('main')).getAll('TransactionETH', null, 12)

function Screens() {
  const [screen, setScreen] = useState<'home' | 'coin' | 'rows'>('home')
  useEffect(() => {
    // The first click waits for the records before it shows the coin, and the next one shows the
    // rows. The listener closes over the screen, so the effect has to renew it at each change.
    const open = () => (screen === 'home' ? void readNewest().then(() => setScreen('coin')) : setScreen('rows'))
    addEventListener('click', open)
    return () => removeEventListener('click', open)
  }, [screen])
  return screen === 'rows' ? <Rows /> : <div key={screen} dangerouslySetInnerHTML={{ __html: copyOf(screen) }} />
}

function Rows() {
  const list = useRef<HTMLDivElement>(null)
  // The initializer runs at the first render only, so scrolling doesn't parse the template again.
  const [row] = useState(() => {
    const copy = document.createElement('template')
    copy.innerHTML = copyOf('coin')
    return copy.content.querySelector('.list-row')!.innerHTML
  })
  // oxlint-disable-next-line react/incompatible-library -- it matters to memoized components only
  const rows = useVirtualizer({
    count: 10_000,
    getScrollElement: () => list.current,
    // Rows are not measured, so this height decides everything: 10,000 rows make 640,000 px, and
    // the row at index 100 starts at 6400 px, which becomes the padding above it.
    estimateSize: () => 64,
    overscan: 5,
    useFlushSync: false,
  })
  const inView = rows.getVirtualItems()
  return (
    <div ref={list} className="body" style={{ height: '100vh', overflow: 'auto' }}>
      <div className="card" style={{ height: rows.getTotalSize(), paddingTop: inView[0]?.start }}>
        {inView.map(({ key }) => (
          <div key={key} className="list-row" dangerouslySetInnerHTML={{ __html: row }} />
        ))}
      </div>
    </div>
  )
}

// Nothing is drawn until the records are read, so the first screen includes the time of that read.
void readRecords().then(() => createRoot(document.getElementById('root')!).render(<Screens />))
