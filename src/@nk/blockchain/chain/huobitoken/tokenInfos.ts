import usdt from '../icon/usdt.svg'
import { tokenTable } from '../tokenTable'
import { names } from './names'

const V = names.COIN_CONTRACT_VERSION
const chain = { BelongToChain: 'Huobi ECO Chain', Network: 'Mainnet', ChainID: 128 } as const

export const tokenInfos = {
  HRC20: tokenTable(
    { ...chain, Contract: V.HRC20, Decimal: 18 },
    {
      USDT: {
        Name: 'Heco-Peg USDT Token',
        Symbol: 'USDT (HT)',
        Icon: usdt,
        ContractAddress: '0xa71edc38d189767582c38a3145b5873052c3e47a',
      },
    },
  ),
}
