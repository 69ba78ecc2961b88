import { useRef, useState, type RefObject } from 'react'
import { useDelay } from './BasePage'
import { RefreshState, type RefreshList } from './RefreshListView'

/** Runs the loads of a list one at a time: whoever comes second leaves the end of the spinner to the first. */
export function useListLoad(
  list: RefObject<RefreshList | null>,
  { limit, takeRows }: { limit: number; takeRows(): void },
) {
  const [isLoading, setLoading] = useState(false)
  const load = useRef<object>(null) // the one that runs
  const delay = useDelay()

  const endRefresh = () => list.current?.endRefreshing(RefreshState.Idle)
  const run = async (work: () => Promise<unknown>, failure: string) => {
    if (load.current) return
    const current = (load.current = {})
    const end = () => {
      if (load.current !== current) return
      load.current = null
      setLoading(false)
      endRefresh()
    }
    setLoading(true)
    const stopWatchdog = delay(end, limit)
    await work().catch((error: unknown) => console.log(failure, error))
    stopWatchdog()
    takeRows()
    end()
  }
  return { isLoading, isRunning: () => load.current !== null, run, endRefresh }
}
