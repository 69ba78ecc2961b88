import { deriveEd25519 } from '../account/slip10'
import type { EvmLikeChain } from '../evm/EvmChain'
import { AptosChainAPT } from './coin/AptosChainAPT'
import APT from './coin/icon/apt.svg'
import { TransactionAPT } from './coin/TransactionAPT'
import { names } from './names'
import { APTNetwork } from './network'
import { AptosChainUtil, formatAPTValue } from './util'

export const networks = { AptNetwork: APTNetwork }
export { names, AptosChainAPT as Coin }

export const chain: EvmLikeChain = {
  names,
  info: { Decimal: 8 },
  icons: { APT },
  Coin: AptosChainAPT,
  kind: 'isAPTChainToken',
  util: AptosChainUtil,
  keys: {
    path: ({ AddressIndex }) => `m/44'/637'/${AddressIndex}'/0'/0'`,
    derive: deriveEd25519,
    address: AptosChainUtil.addressFromKeypair,
    publicKey: AptosChainUtil.publicKeyFromKeypair,
    privateKey: AptosChainUtil.privateKeyFromKeypair,
  },
  networks,
  transactions: { [names.TX_TYPE.APTTX]: [names.COIN_NAME.APT, TransactionAPT] },
  gasPriceAtStart: null,

  formatValue: formatAPTValue,
  gasFloor: 100_000,
  runsIn: { coin: 'wallet', token: 'wallet' },
  stores: { [names.COIN_NAME.APT]: { coin: 'CoinAPTMgr', transaction: 'TransactionAPTMgr' } },
}
