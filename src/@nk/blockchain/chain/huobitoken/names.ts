export const names = {
  COIN_NAME: { HT: 'HuobiToken HT', HRC20TOKEN: 'HuobiTokenHTHRC20TOKEN' },
  COIN_SYMBOL: { HT: 'HT', HRC20TOKEN: 'HRC20TOKEN' },
  COIN_CONTRACT_VERSION: { HRC20: 'HRC20' },
  TX_TYPE: { HTTX: 'HuobiToken Tx', HRC20TX: 'HRC20 Tx' },
} as const
