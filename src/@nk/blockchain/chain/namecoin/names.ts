export const names = {
  COIN_NAME: { NMC: 'NameCoin NMC' },
  COIN_SYMBOL: { NMC: 'NMC' },
  COIN_CONTRACT_VERSION: {},
  TX_TYPE: { NMCTX: 'NamecoinNMC Tx' },
} as const
