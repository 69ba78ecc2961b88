import { tagOf } from '@core/fields'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { Amount } from '../../ui/figures'
import { Fact, PaymentFacts } from '../multisigDAduriToken/parts'

/** Amounts are in smallest units. */
export interface Transfer {
  /** As this wallet holds it: symbol and decimals are never the requester's word. */
  readonly coin: BlockChainCoin
  readonly to: string
  readonly amount: string
  readonly fee?: string
  readonly feeLimit?: string
  readonly expiration?: number
}

export function TransferFacts({ coin, to, amount, fee, feeLimit = '0', expiration }: Transfer) {
  const payment = {
    FromAddress: coin.Address ?? '',
    ToAddress: to,
    TokenSymbol: coin.Symbol,
    AmountDefaultUnit: coin.formatValue(amount).defaultUnit,
  }
  const { ShowSymbol, Symbol } = coin
  const accountName = ShowSymbol === Symbol ? tagOf(Reflect.get(coin, 'Tag')) : ShowSymbol
  const payer = coin.GasToken ?? coin
  const cost = (title: string, value: string) => (
    <Fact title={title}>
      <Amount text={payer.formatValue(value).defaultUnit} unit={payer.Symbol} />
    </Fact>
  )
  return (
    <PaymentFacts chain={coin.BelongToChain} payment={payment} accountName={accountName}>
      {fee && cost(_t('sendTxPage.fee'), fee)}
      {feeLimit !== '0' && cost(_t('sendTxPage.maxFee'), feeLimit)}
      {!!expiration && <Fact title={_t('MultiKeyTRX.validUntil')}>{Tools.formatTimeStamp(expiration)}</Fact>}
    </PaymentFacts>
  )
}
