import { AppSetting } from '@core/globals'
import { Amount, UNKNOWN } from '../../ui/figures'

/** An amount of the user's currency, beside the coins that it stands for. */
export const Worth = ({ amount, of }: { amount: string; of?: string }) => (
  <small>
    <span translate="no">
      {of && `${of} `}
      {amount !== UNKNOWN && '≈ '}
      <Amount text={amount} /> {`(${AppSetting.ShowCoinValue})`}
    </span>
  </small>
)
