export const names = {
  COIN_NAME: {
    ETF: 'EthereumFairChain ETF',
    ETFRC20TOKEN: 'EthereumFairChainERC20TOKEN',
    ETFSTABLETOKEN: 'EthereumFairChainStableToken',
    ETFRC721TOKEN: 'EthereumFairChainERC721TOKEN',
    ETFRC1155TOKEN: 'EthereumFairChainERC1155TOKEN',
  },
  COIN_SYMBOL: { ETF: 'ETF', ETFST: 'ETFST', ETFRC20TOKEN: 'ETFRC20TOKEN' },
  COIN_CONTRACT_VERSION: { ETFRC20: 'ETFRC20', ETFST: 'ETFStableToken', ETFRC721: 'ETFRC721', ETFRC1155: 'ETFRC1155' },
  TX_TYPE: {
    ETFTX: 'EthereumFair Tx',
    ETFRC20TX: 'ETFRC20 Tx',
    ETFSTTX: 'ETFStableToken Tx',
    ETFINTX: 'ETFInternal Tx',
    ETFRC721TX: 'ETFRC721 Tx',
    ETFRC1155TX: 'ETFRC1155 Tx',
    ETFNftPub: 'ETFNftPublish Tx',
  },
} as const
