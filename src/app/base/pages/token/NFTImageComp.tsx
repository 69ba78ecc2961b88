import { useEffect, useRef, useState } from 'react'
import { UNASKED } from '@core/httpRequest'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import type { NFT } from '@nk/blockchain/wallet/NFTHolder'
import './nft.css'

type Pictured = Pick<NFT, 'BelongToChain' | 'AccessibleImageUrl'> & Partial<Pick<NFT, 'AccessibleBackgroundColor'>>

/** An NFT's picture, or its chain's on a dark ground. Only an image element: a drawing in the page could run scripts. */
export function NFTImageComp({ nftoken }: { nftoken: Pictured }) {
  const [broken, setBroken] = useState<string>()
  const picture = useRef<HTMLImageElement>(null)
  const uri = nftoken.AccessibleImageUrl?.uri
  useEffect(() => {
    const giveUp = () => picture.current?.complete === false && setBroken(uri)
    const timer = setTimeout(giveUp, UNASKED.longest)
    return () => clearTimeout(timer)
  }, [uri])
  return (
    <span className="nft" style={{ backgroundColor: uri && nftoken.AccessibleBackgroundColor }}>
      {uri && uri !== broken ? (
        <img ref={picture} src={uri} alt="" onError={() => setBroken(uri)} />
      ) : (
        <img className="of-chain" src={imageOfChain(nftoken.BelongToChain)} alt="" />
      )}
    </span>
  )
}
