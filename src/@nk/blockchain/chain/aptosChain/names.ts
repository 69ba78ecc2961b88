export const names = {
  COIN_NAME: { APT: 'AptosChain APT' },
  COIN_SYMBOL: { APT: 'APT' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { APTTX: 'Aptos Tx' },
} as const
