import YChain from './ychain.svg'
import YGOLD from './ygold.svg'
import YUSD from './yusd.svg'

export const icons = { YChain, YGOLD, YUSD }
