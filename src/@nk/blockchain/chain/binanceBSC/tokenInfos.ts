import { tokenTable } from '../tokenTable'
import { icons } from './coin/icon'
import { names } from './names'

const V = names.COIN_CONTRACT_VERSION
const chain = { BelongToChain: 'Binance Smart Chain', Network: 'Mainnet', ChainID: 56 } as const

export const tokenInfos = {
  BRC20: tokenTable(
    { ...chain, Contract: V.BRC20, Decimal: 18 },
    {
      USDT: {
        Name: 'Tether USD',
        Symbol: 'USDT (BSC)',
        Icon: icons.USDT,
        ContractAddress: '0x55d398326f99059ff775485246999027b3197955',
      },
      BUSD: {
        Name: 'Binance BUSD',
        Symbol: 'BUSD',
        Icon: icons.BUSD,
        ContractAddress: '0xe9e7cea3dedca5984780bafc599bd69add087d56',
      },
    },
  ),
}
