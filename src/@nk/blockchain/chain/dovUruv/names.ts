export const names = {
  COIN_NAME: { OKU: 'ZUL-OKUChain ZUL-OKUCoin' },
  COIN_SYMBOL: { OKU: 'ZUL-OKU' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { OKUTX: 'DOVUruv Tx' },
} as const
