import { BigNumber } from '@core/bigNumber'
import type { PoolInfos } from '../StakeReader'

/** Its contract goes on telling the rewards of before. */
export const hasEnded = ({ StopTime }: PoolInfos): boolean => !!StopTime && StopTime < Date.now()

/** What one staked token earns in 24 hours; null while the pool is unknown or empty, and once it has ended. */
export function dailyReward(pool: PoolInfos): string | null {
  const { PossibleRewardPerHour, TotalStakeAmount } = pool
  if (!PossibleRewardPerHour || !isAboveZero(TotalStakeAmount) || hasEnded(pool)) return null
  return BigNumber(PossibleRewardPerHour).times(24).div(TotalStakeAmount).toFixed(6, BigNumber.ROUND_HALF_UP)
}

export const percent = (fraction: string): string => `${BigNumber(fraction).times(100).toFixed()}%`

export const isAboveZero = (amount: string | undefined): amount is string => !!amount && BigNumber(amount).gt(0)

/** Whole tokens for the overview, never more than there are. What six decimals would show as 0 keeps them all. */
export function shortAmount(whole: string): string {
  const short = BigNumber(whole).decimalPlaces(6, BigNumber.ROUND_DOWN)
  return short.isZero() ? whole : short.toFixed()
}
