export const names = {
  COIN_NAME: { XMR: 'Monero XMR' },
  COIN_SYMBOL: { XMR: 'XMR' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { XMRTX: 'MoneroXMR Tx' },
} as const
