import type { AltChainKey } from '../dev/utxoServer/altChains'

interface Receiver {
  key: AltChainKey
  /** As the wallet's list names the coin. */
  title: string
  /** As a user gives it. */
  to: string
  /** As the chain's server knows it, where that is another form. */
  legacy?: string
}

const legacy = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu'
const cash = 'qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a'

/** The relatives of Bitcoin, each with somebody to pay. */
export const altChains: readonly Receiver[] = [
  { key: 'BCH', title: 'Bitcoin Cash Node', to: `bitcoincash:${cash}`, legacy },
  {
    key: 'BCHA',
    title: 'Bitcoin ABC',
    to: 'ppm2qsznhks23z7629mms6s4cwef74vcwvn0h829pq',
    legacy: '3CWFddi6m4ndiGyKqzYvsFYagqDLPVMTzC',
  },
  { key: 'BSV', title: 'Bitcoin SV', to: cash, legacy },
  { key: 'LTC', title: 'Litecoin', to: 'ltc1qw508d6qejxtdg4y5r3zarvary0c5xw7kgmn4n9' },
  { key: 'NMC', title: 'Namecoin', to: '6RD5WW6QSWVeFk623MDUkFisisGt4WVsm3' },
  { key: 'DOGE', title: 'Dogecoin DOGE', to: 'DH5yaieqoZN36fDVciNyRueRGvGLR3mr7L' },
  { key: 'ZEC', title: 'Zcash ZEC', to: 't3Vz22vK5z2LcKEdg16Yv4FFneEL1zg9ojd' },
]
