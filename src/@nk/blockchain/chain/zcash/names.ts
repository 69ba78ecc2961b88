export const names = {
  COIN_NAME: { ZEC: 'Zcash ZEC' },
  COIN_SYMBOL: { ZEC: 'ZEC' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { ZECTX: 'Zcash Tx' },
} as const
