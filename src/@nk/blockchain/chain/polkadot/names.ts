export const names = {
  COIN_NAME: { DOT: 'Polkadot DOT' },
  COIN_SYMBOL: { DOT: 'DOT' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { DOTTX: 'Polkadot Tx' },
} as const
