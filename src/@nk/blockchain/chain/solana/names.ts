export const names = {
  COIN_NAME: { SOL: 'Solana SOL' },
  COIN_SYMBOL: { SOL: 'SOL' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { SOLTX: 'Solana Tx' },
} as const
