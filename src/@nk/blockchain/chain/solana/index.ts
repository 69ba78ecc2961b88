import type { AccountChain } from '../account/AccountChain'
import { deriveEd25519 } from '../account/slip10'
import SOL from './coin/icon/sol.svg'
import { SolanaSOL } from './coin/SolanaSOL'
import { TransactionSOL } from './coin/TransactionSOL'
import { names } from './names'
import { SolanaNetwork } from './network'
import { formatSOLValue, SolanaUtil } from './util'

export const networks = { SolanaNetwork }
export { names, SolanaSOL as Coin }

export const chain: AccountChain = {
  names,
  // Records and devices know the coin by this number. A SOL has nine decimals: amounts go by `formatValue`
  info: { Decimal: 10 },
  icons: { SOL },
  Coin: SolanaSOL,
  kind: 'isSOLChainToken',
  util: SolanaUtil,
  keys: {
    path: ({ AddressIndex }) => `m/44'/501'/${AddressIndex}'/0'`,
    derive: deriveEd25519,
    address: SolanaUtil.addressFromKeypair,
    publicKey: SolanaUtil.publicKeyFromKeypair,
    privateKey: SolanaUtil.privateKeyFromKeypair,
  },
  networks,
  transactions: { [names.TX_TYPE.SOLTX]: [names.COIN_NAME.SOL, TransactionSOL] },

  formatValue: formatSOLValue,
  gasPriceAtStart: null,
  gasFloor: 100_000,
  pendingAtOnce: 2,
  noClient: 'SOLNetwork === null',
}
