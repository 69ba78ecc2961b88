import usdt from '../icon/usdt.svg'
import { tokenTable } from '../tokenTable'
import { icons } from './coin/icon'
import { names } from './names'

const { TRC20, MultiKeyTRC20 } = names.COIN_CONTRACT_VERSION
const chain = { BelongToChain: 'Tron', Network: 'Mainnet', ChainID: 1 } as const
const tether = { Name: 'Tether USD', Decimal: 6, Icon: usdt, ContractAddress: 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t' }

export const tokenInfos = {
  TRC20: tokenTable(
    { ...chain, Contract: TRC20 },
    {
      USDT: { ...tether, Symbol: 'USDT (TRC20)' },
      // A stand-in address, made of the name, until the build has a contract
      GATM: {
        Name: 'GATM',
        Symbol: 'GATM (TRC20)',
        Decimal: 18,
        Icon: icons.TRX,
        ContractAddress: 'TGTyEqaH4HwhKVyXL5uJSnmeL6dwRfUHEu',
      },
    },
  ),
  TRXST: {},
  MultiKeyTRC20: tokenTable(
    { ...chain, Contract: MultiKeyTRC20 },
    { USDT: { ...tether, Symbol: 'USDT (MultiKeyTRC20)' } },
  ),
}
