import { agrees } from '@core/agrees'
import { _t } from '@core/globals'
import { isWhatItSays } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { coinsAt } from '@nk/blockchain/coin/refused'
import { payingCoin } from '@nk/blockchain/coin/sendPayment'
import { shortAddress } from '../../ui/figures'

/** Bitcoin's lists leave the outputs out. */
const receiversOf = ({ spendsOutputs, OutputCrystals = [], ShowToAddress }: BlockchainTransaction): string[] =>
  spendsOutputs && OutputCrystals.length > 0
    ? OutputCrystals.flatMap(({ Change, OwnerAddress }) => (Change ? [] : (OwnerAddress ?? [])))
    : [ShowToAddress]

/** As lists show an address. Checksums differ in capitals only. */
const lookOf = (address: string) => shortAddress(address).toLowerCase()

/** Another address with the look of the target, which the user has paid. */
function paidTwin(coin: BlockChainCoin, target: string): string | undefined {
  const look = lookOf(target)
  const isTwin = (address: string) => lookOf(address) === look && address.toLowerCase() !== target.toLowerCase()
  // Anybody can list payments in the name of others: at no amount, or of a token of their own
  const isOwn = (one: BlockchainTransaction) =>
    one.TxDirection(coin.Address) === 'SEND' && one.AmountString(coin.Address).minimumUnit !== '0'
  // Few look alike, and to tell an amount takes long
  const payment = coin.Transactions.find((one) => receiversOf(one).some(isTwin) && isOwn(one))
  return payment && isWhatItSays(coin) ? receiversOf(payment).find(isTwin) : undefined
}

/**
 * Thieves make addresses that begin and end as one that the user pays, and send a little from there: then they wait to be
 * copied from the history. Asks before a signature. False: don't sign.
 */
export async function heedLookalike(payment: BlockchainTransaction): Promise<boolean> {
  const coin = payingCoin(payment)
  const coins = coin ? coinsAt(coin) : []
  for (const target of receiversOf(payment)) {
    const [twin] = coins.flatMap((one) => paidTwin(one, target) ?? [])
    if (!twin) continue
    const question = _t('sendTxPage.lookalike')
      .replace('{}', () => twin)
      .replace('{}', () => target)
    return agrees(_t('sendTxPage.warning'), question, _t('sendTxPage.sendContinue'), _t('common.cancel'))
  }
  return true
}
