import { bytesToHex } from '@noble/hashes/utils.js'
import { BlockChainCoin } from '../../coin/BlockChainCoin'
import type { Chain } from '../Chain'
import type { ChainKeys } from '../keys'
import { addressFromPublicKey } from './address'
import { icons } from './coin/icon'
import { names } from './names'
import { TronNetwork } from './network'
import { tokenInfos } from './tokenInfos'
import { TronUtil } from './util'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export class TronTRX extends BlockChainCoin {
  override get isTronChainToken() {
    return true
  }
  override get isGasToken() {
    return true
  }
}
export const networks = { TronNetwork }
export { names, tokenInfos, TronTRX as Coin }

const keys: ChainKeys<string, string> = {
  path: ({ AddressIndex }) => `m/44'/195'/0'/0/${AddressIndex}`,
  address: ({ publicKey }) => addressFromPublicKey(publicKey),
  publicKey: ({ publicKey }) => bytesToHex(publicKey),
  privateKey: ({ privateKey }) => bytesToHex(privateKey),
}

export const chain: Chain = {
  names,
  info: { Decimal: 6 },
  icons,
  Coin: TronTRX,
  util: TronUtil,
  keys,
  networks,
  tokens: {
    [V.TRXST]: {
      name: C.TRXSTABLETOKEN,
      id: 'ContractAddress',
      network: 'TronNetwork',
      infos: tokenInfos.TRXST,
      build: 'supportTRXStableTokenInfoList',
      user: 'SupportTRXStableTokenMgr',
    },
    [V.TRC20]: {
      name: C.TRC20TOKEN,
      id: 'ContractAddress',
      network: 'TronNetwork',
      infos: tokenInfos.TRC20,
      build: 'supportTRC20TokenInfoList',
      user: 'SupportTRC20TokenMgr',
    },
    [V.MultiKeyTRC20]: {
      name: C.MultiKeyTRC20TOKEN,
      id: 'ContractAddress',
      network: 'TronNetwork',
      infos: tokenInfos.MultiKeyTRC20,
    },
  },
  transactions: {
    [T.TRXTX]: [C.TRX, null],
    [T.TRC20TX]: [C.TRC20TOKEN, null],
    [T.TRXSTTX]: [C.TRXSTABLETOKEN, null],
    [T.MultiKeyTRC20TX]: [C.MultiKeyTRC20TOKEN, null],
    [T.MultiKeyTRXTX]: [C.MultiKeyTRX, null],
  },
}
