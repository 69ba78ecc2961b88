import { stableToken, tokenTable } from '../tokenTable'
import { icons } from './coin/icon'
import { names } from './names'

const V = names.COIN_CONTRACT_VERSION
const chain = { BelongToChain: 'DARUViduv', Network: 'Mainnet', ChainID: 101 } as const

// The build's own contracts have stand-in addresses, made of their names
export const tokenInfos = {
  KRC20: tokenTable(
    { ...chain, Contract: V.KRC20, Decimal: 18 },
    {
      ZOR: {
        Name: 'ZORToken',
        Symbol: 'ZOR',
        Icon: icons.RUDA,
        ContractAddress: '0x5a4f520000000000000000000000000000000000',
      },
      ZORG: {
        Name: 'ZORG',
        Symbol: 'ZORG',
        Icon: icons.ZORG,
        ContractAddress: '0x5a4f524700000000000000000000000000000000',
      },
      ANTS: {
        Name: 'ANTS',
        Symbol: 'ANTS',
        Icon: icons.ANTS,
        ContractAddress: '0x414e545300000000000000000000000000000000',
      },
      Hi: {
        Name: 'HiToken',
        Symbol: 'Hi',
        Icon: icons.RUDA,
        ContractAddress: '0x4869000000000000000000000000000000000000',
      },
      TC: {
        Name: 'TCToken',
        Symbol: 'TC',
        Icon: icons.TC,
        ContractAddress: '0x5443000000000000000000000000000000000000',
      },
    },
  ),
  KEPXST: tokenTable(
    { ...chain, Contract: V.KEPXST, Decimal: 18 },
    {
      ZAZA: {
        Name: 'ZAZA',
        Symbol: 'ZAZA',
        Icon: icons.ZAZA,
        ...stableToken('0x5a415a4100000000000000000000000000000000', '0x5a415a4100000000000000000000000000000001'),
      },
      SGDT: {
        Name: 'SGDT',
        Symbol: 'SGDT',
        Icon: icons.RUDA,
        ...stableToken('0x5347445400000000000000000000000000000000', '0x5347445400000000000000000000000000000001'),
      },
    },
  ),
}
