import usdt from '../icon/usdt.svg'
import { tokenTable } from '../tokenTable'
import { icons } from './coin/icon'
import { names } from './names'

const { OMNI, BTC20 } = names.COIN_CONTRACT_VERSION
const layer = { BelongToChain: 'Bitcoin', Network: 'Mainnet', ChainID: 0 } as const
const inscribed = { ...layer, Contract: BTC20, Decimal: 18, Icon: icons.BTC }

export const tokenInfos = {
  OMNI: tokenTable(
    { ...layer, Contract: OMNI },
    {
      USDT: { Name: 'TetherUS', Symbol: 'USDT (OMNI)', Decimal: 8, Icon: usdt, PropertyID: 31 },
    },
  ),
  BTC20: tokenTable(inscribed, {
    ordi: {
      Name: 'brc-20 ordi',
      Symbol: 'ordi',
      InscriptionId: 'b61b0172d95e266c18aea0c624db987e971a5d6d4ebc2aaed85da4642d635735i0',
    },
    meme: {
      Name: 'brc-20 meme',
      Symbol: 'meme',
      InscriptionId: '307ffac5d20fc188f723706f85d75c926550d536f5fd1113839586f38542971ci0',
    },
    sats: {
      Name: 'brc-20 sats',
      Symbol: 'sats',
      InscriptionId: '9b664bdd6f5ed80d8d88957b63364c41f3ad4efb8eee11366aa16435974d9333i0',
    },
  }),
}
