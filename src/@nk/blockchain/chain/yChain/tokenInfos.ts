import { stableToken, tokenTable } from '../tokenTable'
import { icons } from './coin/icon'
import { names } from './names'

const V = names.COIN_CONTRACT_VERSION
const chain = { BelongToChain: 'Y Chain', Network: 'Mainnet', ChainID: 99 } as const

// The build's own contracts have stand-in addresses, made of their names
export const tokenInfos = {
  YRC20: tokenTable(
    { ...chain, Contract: V.YRC20, Decimal: 18 },
    {
      TestYRC20: {
        Name: 'TESTCOIN',
        Symbol: 'TESTCOIN',
        Icon: icons.YChain,
        ContractAddress: '0x5465737459524332300000000000000000000000',
      },
    },
  ),
  YCST: tokenTable(
    { ...chain, Contract: V.YCST, Decimal: 18 },
    {
      YGOLD: {
        Name: 'YGOLD',
        Symbol: 'YGOLD',
        Icon: icons.YGOLD,
        ...stableToken('0x59474f4c44000000000000000000000000000000', '0x59474f4c44000000000000000000000000000001'),
      },
      YUSD: {
        Name: 'YUSD',
        Symbol: 'YUSD',
        Icon: icons.YUSD,
        ...stableToken('0x5955534400000000000000000000000000000000', '0x5955534400000000000000000000000000000001'),
        Decimal: 2,
      },
      TestYGOLD: {
        Name: 'TESTGUSD',
        Symbol: 'TESTGUSD',
        Icon: icons.YGOLD,
        ...stableToken('0x5465737459474f4c440000000000000000000000', '0x5465737459474f4c440000000000000000000001'),
        Decimal: 2,
      },
    },
  ),
}
