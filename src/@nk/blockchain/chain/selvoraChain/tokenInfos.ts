import usdt from '../icon/usdt.svg'
import { tokenTable } from '../tokenTable'
import { names } from './names'

const V = names.COIN_CONTRACT_VERSION
const chain = { BelongToChain: 'Selvora Chain', Network: 'Mainnet', ChainID: 151952 } as const

// The build's own contracts have stand-in addresses, made of their names
export const tokenInfos = {
  VRC20: tokenTable(
    { ...chain, Contract: V.VRC20, Decimal: 18 },
    {
      USDT: {
        Name: 'TAV USD',
        Symbol: 'USDT (VRC20)',
        Icon: usdt,
        ContractAddress: '0x5553445400000000000000000000000000000000',
      },
    },
  ),
  TAVST: {},
}
