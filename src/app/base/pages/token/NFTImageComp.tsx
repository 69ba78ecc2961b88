import { useState } from 'react'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import type { NFT } from '@nk/blockchain/wallet/NFTHolder'
import './nft.css'

type Pictured = Pick<NFT, 'BelongToChain' | 'AccessibleImageUrl'> & Partial<Pick<NFT, 'AccessibleBackgroundColor'>>

/** An NFT's picture, or its chain's on a dark ground. Only an image element: a drawing in the page could run scripts. */
export function NFTImageComp({ nftoken }: { nftoken: Pictured }) {
  const [broken, setBroken] = useState<string>()
  const uri = nftoken.AccessibleImageUrl?.uri
  return (
    <span className="nft" style={{ backgroundColor: uri && nftoken.AccessibleBackgroundColor }}>
      {uri && uri !== broken ? (
        <img src={uri} alt="" onError={() => setBroken(uri)} />
      ) : (
        <img className="of-chain" src={imageOfChain(nftoken.BelongToChain)} alt="" />
      )}
    </span>
  )
}
