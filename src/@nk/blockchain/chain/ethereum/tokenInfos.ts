import oku from '../dovUruv/coin/icon/oku.svg'
import { stableToken, tokenTable } from '../tokenTable'
import usdt from '../icon/usdt.svg'
import { icons } from './coin/icon'
import { names } from './names'

const { ERC20, ETHST } = names.COIN_CONTRACT_VERSION
const chain = { BelongToChain: 'Ethereum', Network: 'Mainnet', ChainID: 1 } as const

// The build's own contracts have stand-in addresses, made of their names: nobody holds keys to them
export const tokenInfos = {
  ERC20: tokenTable(
    { ...chain, Contract: ERC20 },
    {
      USDT: {
        Name: 'Tether USD',
        Symbol: 'USDT (ERC20)',
        Decimal: 6,
        Icon: usdt,
        ContractAddress: '0xdac17f958d2ee523a2206206994597c13d831ec7',
      },
      HB: {
        Name: 'HuobiToken',
        Symbol: 'HT',
        Decimal: 18,
        Icon: icons.HB,
        ContractAddress: '0x6f259637dcd74c767781e37bc6133cd6a68aa161',
      },
      BNB: {
        Name: 'Ethereum(ERC20) BNB Token',
        Symbol: 'BNB(ERC20)',
        Decimal: 18,
        Icon: icons.BNB,
        ContractAddress: '0xb8c77482e45f1f44de1745f52c74426c631bdd52',
      },
      OMG: {
        Name: 'OmiseGoToken',
        Symbol: 'OMG',
        Decimal: 18,
        Icon: icons.OMG,
        ContractAddress: '0xd26114cd6ee289accf82350c8d8487fedb8a0c07',
      },
      KEP: {
        Name: 'KEPToken',
        Symbol: 'KEP',
        Decimal: 18,
        Icon: icons.ETH,
        ContractAddress: '0x4b45500000000000000000000000000000000000',
      },
      USDC: {
        Name: 'USD Coin',
        Symbol: 'USDC',
        Decimal: 6,
        Icon: icons.USDC,
        ContractAddress: '0xa0b86991c6218b36c1d19d4a2e9eb0ce3606eb48',
        OfficeUrl: 'https://www.circle.com/usdc',
      },
      APE: {
        Name: 'ApeCoin',
        Symbol: 'APE',
        Decimal: 18,
        Icon: icons.APE,
        ContractAddress: '0x4d224452801aced8b2f0aebe155379bb5d594381',
        OfficeUrl: 'https://apecoin.com',
      },
      OKUToken: {
        Name: 'Wrapped OKU-ZUL',
        Symbol: 'OKU-ZUL (ERC20)',
        Decimal: 18,
        Icon: oku,
        ContractAddress: '0x4f4b55546f6b656e000000000000000000000000',
        OfficeUrl: '',
      },
    },
  ),
  ETHST: tokenTable(
    { ...chain, Contract: ETHST, Decimal: 18 },
    {
      eSGD: {
        Name: 'Electronic Singapore Dollar',
        Symbol: 'eSGD',
        Icon: icons.eSGD,
        ...stableToken('0x6553474400000000000000000000000000000000', '0x6553474400000000000000000000000000000001'),
      },
      USDTBY: {
        Name: 'USDTBY',
        Symbol: 'USDTBY',
        Icon: usdt,
        ...stableToken('0x5553445442590000000000000000000000000000', '0x5553445442590000000000000000000000000001'),
      },
      BTCY: {
        Name: 'BTCY',
        Symbol: 'BTCY',
        Icon: icons.ETH,
        ...stableToken('0x4254435900000000000000000000000000000000', '0x4254435900000000000000000000000000000001'),
      },
      USDTEY: {
        Name: 'USDTEY',
        Symbol: 'USDTEY',
        Icon: usdt,
        ...stableToken('0x5553445445590000000000000000000000000000', '0x5553445445590000000000000000000000000001'),
      },
      ETHY: {
        Name: 'ETHY',
        Symbol: 'ETHY',
        Icon: icons.ETH,
        ...stableToken('0x4554485900000000000000000000000000000000', '0x4554485900000000000000000000000000000001'),
      },
    },
  ),
}
