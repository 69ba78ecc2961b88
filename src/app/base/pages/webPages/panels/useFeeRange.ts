import { useEffect, useRef, useState } from 'react'
import { SECOND } from '@core/spans'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { FeeRange } from './feeRanges'

const ASK_AGAIN = 10 * SECOND

/** A slider's range and its value. While nobody has named a price, the panel can't pay, so it goes on asking for one. */
export function useFeeRange(
  coin: BlockChainCoin,
  read: () => FeeRange,
): readonly [FeeRange, value: string, setValue: (value: string) => void] {
  const [range, setRange] = useState(read)
  const [value, setValue] = useState(range.start)
  const latest = useRef(read)
  const isMissing = range.start === '0'
  useEffect(() => {
    if (!isMissing) return
    let isOver = false
    let timer: number | undefined
    const ask = async () => {
      await coin.updateRecommendedGasPrices().catch((error: unknown) => console.log('panel prices error: ', error))
      if (isOver) return
      const next = latest.current()
      setRange(next)
      setValue(next.start)
      timer = window.setTimeout(() => void ask(), ASK_AGAIN)
    }
    void ask()
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [coin, isMissing])
  return [range, value, setValue]
}
