import JXC from './jxc.svg'
import JXDT from './jxdt.svg'

export const icons = { JXC, JXDT }
