export const names = {
  COIN_NAME: { BSV: 'Bitcoin SV' },
  COIN_SYMBOL: { BSV: 'BSV' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { BSVTX: 'BitcoinSV Tx' },
} as const
