export const names = {
  COIN_NAME: { LTC: 'Litecoin LTC' },
  COIN_SYMBOL: { LTC: 'LTC' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { LTCTX: 'Litecoin Tx' },
} as const
