export const names = {
  COIN_NAME: { XRP: 'Ripple XRP' },
  COIN_SYMBOL: { XRP: 'XRP' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { XRPTX: 'RippleXRP Tx' },
} as const
