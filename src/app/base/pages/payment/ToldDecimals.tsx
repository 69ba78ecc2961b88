import { _t } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isContractToken } from '@nk/blockchain/coin/kinds'
import { Amount } from '../../ui/figures'

interface Props {
  coin: BlockChainCoin | null
  /** What is signed. A user who knows the token can compare it. */
  units?: string
}

/** Names the one server on whose word the decimals of a token rest: with others, each amount would be another one. */
export function ToldDecimals({ coin, units }: Props) {
  const host = coin && isContractToken(coin) && coin.DecimalsToldBy
  if (!host) return null
  const words = { '{decimals}': String(coin.Decimal), '{host}': host }
  return (
    <div className="card">
      <small>{_t('sendTxPage.decimalsToldBy').replace(/{\w+}/g, (key) => words[key as keyof typeof words])}</small>
      {units && (
        <div className="pair">
          <span>{_t('sendTxPage.smallestUnits')}</span>
          <Amount text={units} />
        </div>
      )}
    </div>
  )
}
