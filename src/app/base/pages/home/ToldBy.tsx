import { _t } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'

/** Names the node that tells a coin's figures, unless it is one of the build's: it may tell whatever it likes. */
export function ToldBy({ coin }: { coin: BlockChainCoin }) {
  const url = coin.RunInNetwork?.RpcUrl
  return url ? <small>{_t('coinPage.toldBy').replace('{}', () => URL.parse(url)?.host ?? url)}</small> : null
}
