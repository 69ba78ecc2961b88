import USDT from '../../../icon/usdt.svg'
import MultisigTRX from './multisig.svg'
import TRX from './trx.svg'

export const icons = { TRX, MultisigTRX, USDT, MultiKeyTRX: MultisigTRX, MuUSDT: USDT }
