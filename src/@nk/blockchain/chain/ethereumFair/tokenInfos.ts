import usdt from '../icon/usdt.svg'
import { tokenTable } from '../tokenTable'
import { names } from './names'

const V = names.COIN_CONTRACT_VERSION
const chain = { BelongToChain: 'EthereumFair', Network: 'Mainnet', ChainID: 513100 } as const

export const tokenInfos = {
  ETFRC20: tokenTable(
    { ...chain, Contract: V.ETFRC20, Decimal: 6 },
    {
      USDT: {
        Name: 'Tether USD',
        Symbol: 'USDT (ETFRC20)',
        Icon: usdt,
        ContractAddress: '0xdac17f958d2ee523a2206206994597c13d831ec7',
      },
    },
  ),
}
