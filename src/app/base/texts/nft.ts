import type { Texts } from './languages'

/** NFTs. */
export const nft = {
  NFTPage: {
    nftToken: ['NFTs', 'NFT', 'NFT', 'NFT'],
    noNftYet: ['No NFTs yet', '暂无 NFT', '尚無 NFT', 'NFT はまだありません'],
    addNftButton: ['Add an NFT', '添加 NFT', '新增 NFT', 'NFT を追加'],
  },
} as const satisfies Texts
