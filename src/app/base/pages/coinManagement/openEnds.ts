import { _t } from '@core/globals'
import { fewWords } from '@core/tools'
import type { BlockChainCoin, OpenEnd } from '@nk/blockchain/coin/BlockChainCoin'
import { accountsSignedBy, type Hanging } from '@nk/blockchain/wallet/holding'
import { shortAddress } from '../../ui/figures'

/** The name that the user gave a shared account, or that of its kind; there may be several of one name. */
export const accountName = ({ ShowSymbol, Symbol, ShowName, Address }: BlockChainCoin) =>
  `${ShowSymbol === Symbol ? ShowName : ShowSymbol} (${shortAddress(Address ?? '')})`

function namesFor(end: OpenEnd, coin: BlockChainCoin): string | string[] {
  if (end === 'partner') return accountsSignedBy(coin).map(({ Name }) => fewWords(Name))
  return end === 'account' ? accountName(coin) : coin.ShowSymbol
}
const namesOf = (end: OpenEnd, coins: readonly BlockChainCoin[]) =>
  [...new Set(coins.flatMap((coin) => namesFor(end, coin)))].join(', ')

/** What is lost or stays unfinished without these coins, in a line for each kind. */
export const lossesIn = (hanging: Hanging): string[] =>
  Array.from(hanging, ([end, coins]) => _t(`openEnds.${end}`).replace('{}', () => namesOf(end, coins)))

/** The steps that have to come first. */
export function stepsBefore(hanging: Hanging): string[] {
  const [accounts, transfers] = [hanging.get('account'), hanging.get('transfer')]
  return [
    ...(accounts ? [_t('openEnds.accountFirst').replace('{}', () => namesOf('account', accounts))] : []),
    ...(transfers ? lossesIn(new Map([['transfer', transfers]])) : []),
  ]
}
