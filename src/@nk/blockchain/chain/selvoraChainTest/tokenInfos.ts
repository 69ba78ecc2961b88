import { tokenTable } from '../tokenTable'
import { icons } from './coin/icon'
import { names } from './names'

const V = names.COIN_CONTRACT_VERSION
const chain = { BelongToChain: 'Selvora Test Chain', Network: 'Mainnet', ChainID: 1519 } as const

// The build's own contracts have stand-in addresses, made of their names
export const tokenInfos = {
  VRC20_Test: tokenTable(
    { ...chain, Contract: V.VRC20_Test, Decimal: 18 },
    {
      TestToken: {
        Name: 'Selvora Test Token',
        Symbol: 'STT',
        Icon: icons.TestToken,
        ContractAddress: '0x54657374546f6b656e0000000000000000000000',
      },
    },
  ),
  TAVST_Test: {},
}
