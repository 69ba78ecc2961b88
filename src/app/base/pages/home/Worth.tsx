import { AppSetting } from '@core/globals'
import { Amount } from '../../ui/figures'

/** An amount of the user's currency, beside the coins that it stands for. */
export const Worth = ({ amount }: { amount: string }) => (
  <small>
    <span>
      ≈ <Amount text={amount} /> {`(${AppSetting.ShowCoinValue})`}
    </span>
  </small>
)
