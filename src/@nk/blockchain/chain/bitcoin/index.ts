import { BlockChainCoin } from '../../coin/BlockChainCoin'
import type { Chain } from '../Chain'
import { utxoKeys } from '../keys'
import { icons } from './coin/icon'
import { names } from './names'
import { tokenInfos } from './tokenInfos'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export class BitcoinBTC extends BlockChainCoin {
  override get isBTCChainToken() {
    return true
  }
  override get isGasToken() {
    return true
  }
}
export { names, tokenInfos, BitcoinBTC as Coin }

export const chain: Chain = {
  names,
  info: { Decimal: 8 },
  icons,
  Coin: BitcoinBTC,
  keys: utxoKeys(0, [0x00], 0x80),
  gasPriceAtStart: true,
  tokens: {
    [V.OMNI]: {
      name: C.OMNITOKEN,
      id: 'PropertyID',
      network: 'OmniNetwork',
      infos: tokenInfos.OMNI,
      build: 'supportOmniTokenInfoList',
    },
    [V.BTC20]: {
      name: C.BTC20TOKEN,
      id: 'InscriptionId',
      network: 'BTC20Network',
      infos: tokenInfos.BTC20,
      build: 'supportBTC20TokenInfoList',
      user: 'SupportBTC20TokenMgr',
    },
  },
  transactions: {
    [T.BTCTX]: [C.BTC, null],
    [T.OMNITX]: [C.OMNITOKEN, null],
    [T.BTC20TX]: [C.BTC20TOKEN, null],
    [T.MultiSigBTCTX]: [null, null],
  },
}
