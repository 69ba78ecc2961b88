import type { AccountChain } from '../account/AccountChain'
import { bip44 } from '../keys'
import DOT from './coin/icon/dot.svg'
import { PolkadotDOT } from './coin/PolkadotDOT'
import { TransactionDOT } from './coin/TransactionDOT'
import { names } from './names'
import { PolkadotNetwork } from './network'
import { formatDOTValue, PolkadotUtil } from './util'

export const networks = { PolkadotNetwork }
export { names, PolkadotDOT as Coin }

export const chain: AccountChain = {
  names,
  info: { Decimal: 10 },
  icons: { DOT },
  Coin: PolkadotDOT,
  kind: 'isDOTChainToken',
  util: PolkadotUtil,
  // The BIP-32 key is the seed of the sr25519 pair
  keys: {
    path: bip44(354),
    address: async (node) => (await PolkadotUtil.dotKeysOfNode(node)).address,
    publicKey: async (node) => (await PolkadotUtil.dotKeysOfNode(node)).keys.PublicKey,
    privateKey: async (node) => (await PolkadotUtil.dotKeysOfNode(node)).keys,
  },
  networks,
  transactions: { [names.TX_TYPE.DOTTX]: [names.COIN_NAME.DOT, TransactionDOT] },

  formatValue: formatDOTValue,
  gasPriceAtStart: null,
  gasFloor: 100_000,
  pendingAtOnce: 2,
  noClient: 'DOTNetwork === null',
}
