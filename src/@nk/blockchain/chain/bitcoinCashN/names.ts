export const names = {
  COIN_NAME: { BCH: 'Bitcoin Node' },
  COIN_SYMBOL: { BCH: 'BCH' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { BCHTX: 'BitcoinCash Tx' },
} as const
