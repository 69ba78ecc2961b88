export const names = {
  COIN_NAME: {
    YCoin: 'YChain YCoin',
    YRC20TOKEN: 'YChainYRC20TOKEN',
    YCSTABLETOKEN: 'YChainStableToken',
    YRC721TOKEN: 'YChainYRC721TOKEN',
    YRC1155TOKEN: 'YChainYRC1155TOKEN',
  },
  COIN_SYMBOL: { YCoin: 'Y', YRC20TOKEN: 'YRC20TOKEN', YCST: 'YCST' },
  COIN_CONTRACT_VERSION: { YRC20: 'YRC20', YCST: 'YChainStableToken', YRC721: 'YRC721', YRC1155: 'YRC1155' },
  TX_TYPE: {
    YCTX: 'YCoin Tx',
    YRC20TX: 'YRC20 Tx',
    YCSTTX: 'YChainStableToken Tx',
    YCINTX: 'YCoin Internal Tx',
    YRC721TX: 'YRC721 Tx',
    YRC1155TX: 'YRC1155 Tx',
  },
} as const
