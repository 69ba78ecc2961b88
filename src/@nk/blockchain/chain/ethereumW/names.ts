export const names = {
  COIN_NAME: {
    ETHW: 'EthereumPoWChain ETHW',
    EWRC20TOKEN: 'EthereumWChainERC20TOKEN',
    ETHWSTABLETOKEN: 'EthereumWChainStableToken',
    EWRC721TOKEN: 'EthereumWChainERC721TOKEN',
    EWRC1155TOKEN: 'EthereumWChainERC1155TOKEN',
  },
  COIN_SYMBOL: { ETHW: 'ETHW', ETHWST: 'EWST', EWRC20TOKEN: 'EWRC20TOKEN' },
  COIN_CONTRACT_VERSION: { EWRC20: 'EWRC20', ETHWST: 'ETHWStableToken', EWRC721: 'EWRC721', EWRC1155: 'EWRC1155' },
  TX_TYPE: {
    ETHWTX: 'EthereumW Tx',
    EWRC20TX: 'EWRC20 Tx',
    EWSTTX: 'ETHWStableToken Tx',
    ETHWINTX: 'ETHW Internal Tx',
    EWRC721TX: 'EWRC721 Tx',
    EWRC1155TX: 'EWRC1155 Tx',
    ETHWNftPub: 'ETHWNftPublish Tx',
  },
} as const
