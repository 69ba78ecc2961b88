import { bytesToHex } from '@noble/hashes/utils.js'
import type { AccountChain } from '../account/AccountChain'
import { bip44 } from '../keys'
import { BinanceBNB } from './coin/BinanceBNB'
import BNB from './coin/icon/bnb.svg'
import { TransactionBNB } from './coin/TransactionBNB'
import { names } from './names'
import { BinanceNetwork } from './network'
import { BinanceUtil, formatBNBValue } from './util'

export const networks = { BinanceNetwork }
export { names, BinanceBNB as Coin }

export const chain: AccountChain = {
  names,
  info: { Decimal: 8 },
  icons: { BNB },
  Coin: BinanceBNB,
  kind: 'isBNBChainToken',
  util: BinanceUtil,
  keys: {
    path: bip44(714),
    address: BinanceUtil.addressFromKeypair,
    publicKey: BinanceUtil.publicKeyFromKeypair,
    privateKey: ({ privateKey }) => bytesToHex(privateKey),
  },
  networks,
  transactions: { [names.TX_TYPE.BNBTX]: [names.COIN_NAME.BNB, TransactionBNB] },

  formatValue: formatBNBValue,
  gasPriceAtStart: null,
  gasFloor: 100_000,
  pendingAtOnce: 2,
  noClient: 'BNBNetwork === null',
}
