import usdt from '../icon/usdt.svg'
import { tokenTable } from '../tokenTable'
import { names } from './names'

const V = names.COIN_CONTRACT_VERSION
const chain = { BelongToChain: 'EthereumPoW', Network: 'Mainnet', ChainID: 10001 } as const

export const tokenInfos = {
  EWRC20: tokenTable(
    { ...chain, Contract: V.EWRC20, Decimal: 6 },
    {
      USDT: {
        Name: 'Tether USD',
        Symbol: 'USDT (EWRC20)',
        Icon: usdt,
        ContractAddress: '0xdac17f958d2ee523a2206206994597c13d831ec7',
      },
    },
  ),
}
