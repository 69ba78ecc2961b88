export const names = {
  COIN_NAME: { BCHA: 'Bitcoin ABC' },
  COIN_SYMBOL: { BCHA: 'BCHA' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { BCHATX: 'BitcoinCash ABC Tx' },
} as const
