import usdt from '../../../icon/usdt.svg'
import BTC from './btc.svg'
import MultiSigBTC from './multisig.svg'

export const icons = { BTC, USDT: usdt, MultiSigBTC }
