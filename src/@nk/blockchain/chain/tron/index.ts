import { bytesToHex } from '@noble/hashes/utils.js'
import { Tools } from '@core/tools'
import { ERC20 } from '../evm/abi'
import type { EvmLikeChain } from '../evm/EvmChain'
import { SupportNorvikDAduriRC20Token, SupportNorvikStableToken } from '../evm/supportToken'
import type { ChainKeys } from '../keys'
import { addressFromPublicKey } from './address'
import { TRC20Token, TronTRX, TRXStableToken } from './coin/coins'
import { icons } from './coin/icon'
import { MultiKeyTRC20Token, MultiKeyTRX } from './coin/multiKey'
import { TransactionMultiKeyTRC20, TransactionMultiKeyTRX } from './coin/multiKeyTransfers'
import { TransactionTRC20, TransactionTRX, TransactionTrxstAdminAction } from './coin/transactions'
import { names } from './names'
import { TronNetwork } from './network'
import { signMessageHash } from './sign'
import { tokenInfos } from './tokenInfos'
import { formatTRXValue, TronUtil } from './util'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export class SupportTRC20Token extends SupportNorvikDAduriRC20Token {
  protected override setDefaults(): void {
    super.setDefaults()
    this.Decimal = 6
  }
}
export class SupportTRXStableToken extends SupportNorvikStableToken {}

export const networks = { TronNetwork }
export { names, tokenInfos, TronTRX as Coin }

const keys: ChainKeys<string, string> = {
  path: ({ AddressIndex }) => `m/44'/195'/0'/0/${AddressIndex}`,
  address: ({ publicKey }) => addressFromPublicKey(publicKey),
  publicKey: ({ publicKey }) => bytesToHex(publicKey),
  privateKey: ({ privateKey }) => bytesToHex(privateKey),
}

export const chain: EvmLikeChain = {
  names,
  info: { Decimal: 6 },
  icons,
  abis: { TRC20: ERC20, MultiKeyTRC20: ERC20 },
  Coin: TronTRX,
  util: TronUtil,
  keys,
  networks,
  tokens: {
    [V.TRXST]: {
      name: C.TRXSTABLETOKEN,
      id: 'ContractAddress',
      Token: { 1: TRXStableToken },
      network: 'TronNetwork',
      infos: tokenInfos.TRXST,
      build: 'supportTRXStableTokenInfoList',
      user: 'SupportTRXStableTokenMgr',
      Support: SupportTRXStableToken,
    },
    [V.TRC20]: {
      name: C.TRC20TOKEN,
      id: 'ContractAddress',
      Token: TRC20Token,
      network: 'TronNetwork',
      infos: tokenInfos.TRC20,
      build: 'supportTRC20TokenInfoList',
      user: 'SupportTRC20TokenMgr',
      Support: SupportTRC20Token,
    },
    [V.MultiKeyTRC20]: {
      name: C.MultiKeyTRC20TOKEN,
      id: 'ContractAddress',
      Token: MultiKeyTRC20Token,
      network: 'TronNetwork',
      infos: tokenInfos.MultiKeyTRC20,
    },
  },
  plainTokens: V.TRC20,
  transactions: {
    [T.TRXTX]: [C.TRX, TransactionTRX],
    [T.TRC20TX]: [C.TRC20TOKEN, TransactionTRC20],
    [T.TRXSTTX]: [C.TRXSTABLETOKEN, TransactionTRC20],
    [T.MultiKeyTRC20TX]: [C.MultiKeyTRC20TOKEN, TransactionMultiKeyTRC20],
    [T.MultiKeyTRXTX]: [C.MultiKeyTRX, TransactionMultiKeyTRX],
  },
  classes: { AdminActionTransaction: TransactionTrxstAdminAction, [C.MultiKeyTRX]: MultiKeyTRX },
  // A bare hash could be the id of a payment
  messages: { signHash: (hash, privateKey) => bytesToHex(signMessageHash(privateKey, Tools.hexToBytes(hash))) },

  formatValue: formatTRXValue,
  gasFloor: 100_000,
  runsIn: { coin: 'wallet', token: 'wallet' },
  stores: {
    [C.TRX]: { coin: 'CoinTRXMgr', transaction: 'TransactionTRXMgr' },
    [C.TRC20TOKEN]: { coin: 'CoinTRC20Mgr', transaction: 'TransactionTRC20Mgr' },
    [C.TRXSTABLETOKEN]: {
      coin: 'CoinTRXStableTokenMgr',
      transaction: 'TransactionTRC20Mgr',
      action: 'TRXSTAdminActionMgr',
      actionTransaction: 'TransactionTRXSTActionMgr',
    },
    [C.MultiKeyTRX]: { coin: 'CoinMultiKeyTRXMgr', transaction: 'TransactionMultiKeyTRXMgr' },
    [C.MultiKeyTRC20TOKEN]: { coin: 'CoinMultiKeyTRC20Mgr', transaction: 'TransactionMultiKeyTRC20Mgr' },
  },
}
