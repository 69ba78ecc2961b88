import { AppConfig, BlockchainDef } from '@core/globals'
import { type ChainKey, chains } from '@nk/blockchain/chain/chains'
import { registered } from '@nk/blockchain/chain/registry'
import type { SearchScope } from '@nk/blockchain/facade/TokenSearch'
import type { TextKey } from '../../texts'

type Version = keyof typeof BlockchainDef.COIN_CONTRACT_VERSION

interface Row {
  readonly chain: ChainKey
  /** The chain's stable tokens, where the search finds those too. */
  readonly stable?: Version
  /** Asks the wallet's server, not the build's first. */
  readonly usesWalletLine?: true
  /** Its place on the page that adds tokens without a wallet. */
  readonly onHome?: number
}

/** In the order in which a wallet's coin page offers them. */
const rows = {
  ERC20: { chain: 'Ethereum', stable: 'ETHST', onHome: 1 },
  KRC20: { chain: 'DARUViduv', stable: 'KEPXST', onHome: 5 },
  JXRC20: { chain: 'VEZavov', stable: 'JXST', onHome: 4 },
  YRC20: { chain: 'YChain', stable: 'YCST', onHome: 6 },
  BRC20: { chain: 'BinanceBSC', usesWalletLine: true, onHome: 3 },
  HRC20: { chain: 'HecoChain', usesWalletLine: true, onHome: 7 },
  EWRC20: { chain: 'EthereumPoW', stable: 'ETHWST' },
  ETFRC20: { chain: 'EthereumFair', stable: 'ETFST' },
  BTC20: { chain: 'Bitcoin', usesWalletLine: true, onHome: 2 },
  TRC20: { chain: 'Tron', stable: 'TRXST' },
} as const satisfies Partial<Record<Version, Row>>
type Standard = keyof typeof rows

export interface TokenStandard extends SearchScope, Pick<Row, 'onHome'> {
  readonly route: `Search${Standard}CoinPage`
  readonly title: TextKey
}

/** Those of the chains that this build has. */
export function tokenStandards(): TokenStandard[] {
  return (Object.entries(rows) as [Standard, Row][]).flatMap(([name, { chain: key, stable, ...rest }]) => {
    const { name: chain } = chains[key]
    if (!registered.has(chain)) return []
    const standards = [name, ...(stable ? [stable] : [])].flatMap(
      (one) => BlockchainDef.COIN_CONTRACT_VERSION[one] ?? [],
    )
    return { ...rest, chain, standards, route: `Search${name}CoinPage`, title: `manageCoinPage.search${name}` } as const
  })
}

export const offeredStandards = (): TokenStandard[] =>
  tokenStandards().filter(({ chain }) => AppConfig.isSupportChain(chain) && AppConfig.isSupportSearchRC20Chain(chain))
