import HT from '../../../ethereum/coin/icon/ht.svg'

export const icons = { HT }
