import { useRef, useState, type RefObject } from 'react'
import { useDelay } from '../BasePage'
import { RefreshState, type RefreshList } from './RefreshListView'

type Load = (work: () => Promise<unknown>, failure: string) => Promise<void>

/** Runs the loads of a list one at a time: a second one leaves the end of the spinner to the first. */
export function useListLoad(
  list: RefObject<RefreshList | null>,
  { limit, takeRows }: { limit: number; takeRows(): void },
) {
  const [isLoading, setLoading] = useState(false)
  const [hasFailed, setFailed] = useState(false)
  const running = useRef<Promise<void>>(null)
  const delay = useDelay()

  const endRefresh = () => list.current?.endRefreshing(RefreshState.Idle)
  /** Until it is done, or its time is up: rows that come later still show. */
  const carryOut: Load = async (work, failure) => {
    setLoading(true)
    setFailed(true) // until there is an answer
    await new Promise<void>((resolve) => {
      const stopWatchdog = delay(resolve, limit)
      void work()
        .then(() => setFailed(false))
        .catch((error: unknown) => console.log(failure, error))
        .then(takeRows)
        .finally(() => {
          stopWatchdog()
          resolve()
        })
    })
    running.current = null
    setLoading(false)
    endRefresh()
  }
  const run: Load = async (work, failure) => {
    if (!running.current) await (running.current = carryOut(work, failure))
  }
  /** For older rows: the load that runs brings only newer ones. */
  const runNext: Load = async (work, failure) => {
    await running.current
    await run(work, failure)
  }
  return { isLoading, hasFailed, isRunning: () => running.current !== null, run, runNext, endRefresh }
}
