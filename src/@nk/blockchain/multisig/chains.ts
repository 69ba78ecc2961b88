import type { MultisigConfig, TokenList } from '@app/okuwallet/baseAppConfig'
import { AppConfig } from '@core/globals'
import { type ChainKey, chains } from '../chain/chains'

/** All in which the multisig accounts of one chain differ from those of another. */
export interface MultisigChain {
  readonly key: ChainKey
  readonly entries: Extract<keyof typeof AppConfig, `Multisig${string}Config`>
  /** The major versions of the contracts that the app can talk to. */
  readonly majors: readonly number[]
  /** A contract lists the accounts of each partner. */
  readonly hasManager?: true
  /** What a new account holds beside the chain's coin. */
  readonly tokens: readonly TokenList[]
  readonly stores: 'EthereumTestnetMultisig' | 'EthereumMultisig' | 'BinanceBSCMultisig' | 'TronMultisig'
  /** Among the chain's icons. */
  readonly icon: string
  readonly label: string
}

const rows: readonly MultisigChain[] = [
  {
    key: 'Ethereum_Test',
    entries: 'MultisigTestnetEthConfig',
    majors: [0, 1],
    hasManager: true,
    tokens: ['supportETHStableTokenTestInfoList', 'supportERC20TokenTestInfoList'],
    stores: 'EthereumTestnetMultisig',
    icon: 'MultisigETHTest',
    label: 'Ethereum testnet',
  },
  {
    key: 'Ethereum',
    entries: 'MultisigEthConfig',
    majors: [1],
    tokens: ['supportETHStableTokenInfoList', 'supportERC20TokenInfoList'],
    stores: 'EthereumMultisig',
    icon: 'MultisigETHT',
    label: 'Ethereum',
  },
  {
    key: 'BinanceBSC',
    entries: 'MultisigBscConfig',
    majors: [1],
    tokens: ['supportBRC20TokenInfoList'],
    stores: 'BinanceBSCMultisig',
    icon: 'MultisigBSC',
    label: 'BinanceBSC',
  },
  {
    key: 'Tron',
    entries: 'MultisigTrxConfig',
    majors: [0, 1],
    hasManager: true,
    tokens: ['supportTRC20TokenInfoList'],
    stores: 'TronMultisig',
    icon: 'MultisigTRX',
    label: 'Tron',
  },
]

export const multisigChains: ReadonlyMap<string, MultisigChain> = new Map(
  rows.map((row) => [chains[row.key].name, row]),
)

/** The deployments of the contracts on a chain, as the build lists them. Without one the chain's switch is off. */
export function entriesOf(chain: string): readonly MultisigConfig[] {
  const row = multisigChains.get(chain)
  return row ? AppConfig[row.entries] : []
}
