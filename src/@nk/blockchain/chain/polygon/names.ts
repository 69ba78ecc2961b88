export const names = {
  COIN_NAME: { MATIC: 'PolygonChain MATIC' },
  COIN_SYMBOL: { MATIC: 'MATIC' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { MATICTX: 'Polygon Tx' },
} as const
