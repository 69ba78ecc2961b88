export const names = {
  COIN_NAME: { DOGE: 'Dogecoin DOGE' },
  COIN_SYMBOL: { DOGE: 'DOGE' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { DOGETX: 'Dogecoin Tx' },
} as const
