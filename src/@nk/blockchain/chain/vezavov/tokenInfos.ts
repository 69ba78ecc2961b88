import { stableToken, tokenTable } from '../tokenTable'
import { icons } from './coin/icon'
import { names } from './names'

const V = names.COIN_CONTRACT_VERSION
const chain = { BelongToChain: 'VEZavov', Network: 'Mainnet', ChainID: 66 } as const

// The build's own contracts have stand-in addresses, made of their names
export const tokenInfos = {
  JXRC20: {},
  JXST: tokenTable(
    { ...chain, Contract: V.JXST, Decimal: 18 },
    {
      JXDT: {
        Name: 'JXDT',
        Symbol: 'JXDT',
        Icon: icons.JXDT,
        ...stableToken(
          '0x4a58434a58445400000000000000000000000000000000',
          '0x4a58434a58445400000000000000000000000000000001',
        ),
      },
    },
  ),
}
