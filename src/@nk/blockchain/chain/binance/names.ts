export const names = {
  COIN_NAME: { BNB: 'Binance Chain (BEP2)' },
  COIN_SYMBOL: { BNB: 'BNB(BEP2)' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { BNBTX: 'Binance Tx' },
} as const
