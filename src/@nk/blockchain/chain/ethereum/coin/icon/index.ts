import USDT_ERC20 from '../../../icon/usdt.svg'
import APE from './ape.svg'
import BNB from './bnb.svg'
import eSGD from './esgd.svg'
import ETH from './eth.svg'
import HB from './ht.svg?no-inline'
import MultisigETHT from './multisig.svg'
import OMG from './omg.svg?no-inline'
import USDC from './usdc.svg?no-inline'

// Tokens that few hold stay out of the first screen's script
export const icons = { ETH, MultisigETHT, BNB, eSGD, HB, OMG, USDT_ERC20, USDC, APE }
