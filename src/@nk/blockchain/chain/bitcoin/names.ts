export const names = {
  COIN_NAME: { BTC: 'Bitcoin BTC', OMNITOKEN: 'Omni Token', MultiSigBTC: 'MultiSigBTC', BTC20TOKEN: 'BTC20 Token' },
  COIN_SYMBOL: { BTC: 'BTC', OMNI: 'OMNI', BTC20: 'BTC20' },
  COIN_CONTRACT_VERSION: { OMNI: 'Omni', BTC20: 'BTC20' },
  TX_TYPE: { BTCTX: 'Bitcoin Tx', OMNITX: 'Omni Tx', MultiSigBTCTX: 'MultiSigBitcoin Tx', BTC20TX: 'BTC20 Tx' },
} as const
