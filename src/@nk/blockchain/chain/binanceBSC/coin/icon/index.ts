import BSC from '../../../ethereum/coin/icon/bnb.svg'
import USDT from '../../../icon/usdt.svg'
import BUSD from './busd.svg'
import MultisigBSC from './multisig.svg'

export const icons = { BSC, MultisigBSC, USDT, BUSD }
