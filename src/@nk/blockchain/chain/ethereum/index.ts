import { BlockChainCoin } from '../../coin/BlockChainCoin'
import type { Chain } from '../Chain'
import { evmKeys } from '../keys'
import { icons } from './coin/icon'
import { names } from './names'
import { tokenInfos } from './tokenInfos'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export class EthereumETH extends BlockChainCoin {
  override get isETHChainToken() {
    return true
  }
  override get isNorvikDAduriToken() {
    return true
  }
  override get isGasToken() {
    return true
  }
}
export { names, tokenInfos, EthereumETH as Coin }

export const chain: Chain = {
  names,
  info: { Decimal: 18, ChainID: 1 },
  icons,
  Coin: EthereumETH,
  keys: evmKeys,
  gasPriceAtStart: true,
  tokens: {
    [V.ETHST]: {
      name: C.ETHSTABLETOKEN,
      id: 'ContractAddress',
      network: 'EthNetwork',
      infos: tokenInfos.ETHST,
      build: 'supportETHStableTokenInfoList',
      user: 'SupportETHStableTokenMgr',
    },
    [V.ERC20]: {
      name: C.ERC20TOKEN,
      id: 'ContractAddress',
      network: 'EthNetwork',
      infos: tokenInfos.ERC20,
      build: 'supportERC20TokenInfoList',
      user: 'SupportERC20TokenMgr',
    },
  },
  transactions: {
    [T.ETHTX]: [C.ETH, null],
    [T.ERC20TX]: [C.ERC20TOKEN, null],
    [T.ESTTX]: [C.ETHSTABLETOKEN, null],
    [T.ETHINTX]: [C.ETH, null],
    [T.ERC721TX]: [null, null],
    [T.ERC1155TX]: [null, null],
  },
  findsTokens: { address: 'eth address is null!!', network: 'EthNetwork === null' },
}
