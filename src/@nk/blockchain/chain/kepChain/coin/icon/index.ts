import ANTS from './ants.svg'
import DTC from './dtc.svg'
import KEP from './kep.svg'
import RUDA from './ruda.svg'
import TC from './tc.svg'
import ZAZA from './zaza.svg'
import ZORG from './zorg.svg'

export const icons = { RUDA, KEP, ANTS, TC, DTC, ZORG, ZAZA }
