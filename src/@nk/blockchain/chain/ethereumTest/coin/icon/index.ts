import APE from '../../../ethereum/coin/icon/ape.svg'
import ETHTest from './eth.svg'
import MultisigETHTest from './multisig.svg'

export const icons = { ETHTest, MultisigETHTest, APE }
