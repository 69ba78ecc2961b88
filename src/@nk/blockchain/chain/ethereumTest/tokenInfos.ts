import oku from '../dovUruv/coin/icon/oku.svg'
import usdt from '../icon/usdt.svg'
import { tokenTable } from '../tokenTable'
import { icons } from './coin/icon'
import { names } from './names'

const V = names.COIN_CONTRACT_VERSION
const chain = { BelongToChain: 'Ethereum Test Chain', Network: 'Holesky', ChainID: 17000 } as const

// The build's own contracts have stand-in addresses, made of their names
export const tokenInfos = {
  ERC20_Test: tokenTable(
    { ...chain, Contract: V.ERC20_Test, Decimal: 18 },
    {
      USDT: {
        Name: 'Tether USD',
        Symbol: 'USDT (ERC20)',
        Icon: usdt,
        ContractAddress: '0xdac17f958d2ee523a2206206994597c13d831ec7',
        Decimal: 6,
        Network: 'Mainnet',
        ChainID: 1,
      },
      REDP: {
        Name: 'Test RedPacket',
        Symbol: 'RedPacket (ERC20)',
        Icon: icons.ETHTest,
        ContractAddress: '0x5245445000000000000000000000000000000000',
        Network: 'Mainnet',
        ChainID: 4,
      },
      Mock: {
        Name: 'Mock ERC20',
        Symbol: 'Mock',
        Icon: icons.APE,
        ContractAddress: '0x4d6f636b00000000000000000000000000000000',
        Network: 'Goerli',
        ChainID: 5,
        OfficeUrl: 'https://apecoin.com',
      },
      OKUToken: {
        Name: 'EthTestnet ZUL-OKU Token',
        Symbol: 'ZUL-OKU (tERC20)',
        Icon: oku,
        ContractAddress: '0x4f4b55546f6b656e000000000000000000000000',
      },
      TTToken: {
        Name: 'EthTestnet TT Token',
        Symbol: 'TT (tERC20)',
        Icon: icons.ETHTest,
        ContractAddress: '0x5454546f6b656e00000000000000000000000000',
      },
    },
  ),
  ETHST_Test: {},
  EthTestSTV2: {},
}
