export const names = {
  COIN_NAME: {
    BSC: 'Binance Smart Chain (BEP20)',
    BRC20TOKEN: 'BinanceBSCBRC20TOKEN',
    BRC721TOKEN: 'BinanceBSCBRC721TOKEN',
    BRC1155TOKEN: 'BinanceBSCBRC1155TOKEN',
  },
  COIN_SYMBOL: { BSC: 'BNB(BEP20)', BRC20TOKEN: 'BRC20TOKEN' },
  COIN_CONTRACT_VERSION: { BRC20: 'BRC20', BRC721: 'BRC721', BRC1155: 'BRC1155', BSC_NFT_EXCH: 'BSC_NFT_EXCH' },
  TX_TYPE: {
    BSCTX: 'BinanceBSC Tx',
    BSCINTX: 'BSC Internal Tx',
    BRC20TX: 'BRC20 Tx',
    BRC721TX: 'BRC721 Tx',
    BRC1155TX: 'BRC1155 Tx',
    BSCNftPub: 'BSCNftPublish Tx',
    BSCNftApproval: 'BSCNftApproval Tx',
    BSCNftBuying: 'BSCNftBuying Tx',
    BSCNftCancelOrder: 'BSCNftCancelOrder Tx',
    BRC20Approval: 'BRC20Approval Tx',
  },
} as const
