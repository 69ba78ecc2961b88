import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { UNASKED } from '@core/httpRequest'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import type { NFT } from '@nk/blockchain/wallet/NFTHolder'
import { beginDrawing, whenShown } from './drawing'
import './nft.css'

type Pictured = Pick<NFT, 'BelongToChain' | 'AccessibleImageUrl'> &
  Partial<Pick<NFT, 'HttpImageUrl' | 'AccessibleBackgroundColor'>>

/** An NFT's picture, or its chain's on a dark ground. Only an image element: a drawing in the page could run scripts. */
export function NFTImageComp({ nftoken }: { nftoken: Pictured }) {
  const [broken, setBroken] = useState<string>()
  const uri = nftoken.AccessibleImageUrl?.uri
  return (
    <span className="nft" style={{ backgroundColor: uri && nftoken.AccessibleBackgroundColor }}>
      {uri && uri !== broken ? (
        <Picture uri={uri} origin={nftoken.HttpImageUrl ?? uri} onBroken={() => setBroken(uri)} />
      ) : (
        <img className="of-chain" src={imageOfChain(nftoken.BelongToChain)} alt="" />
      )}
    </span>
  )
}

function Picture({ uri, origin, onBroken }: { uri: string; origin: string; onBroken(): void }) {
  const picture = useRef<HTMLImageElement>(null)
  const giveUp = useEffectEvent(onBroken)
  useEffect(() => {
    const image = picture.current!
    const end = beginDrawing(origin)
    if (!end) return giveUp()
    const show = () => {
      if (image.naturalWidth * image.naturalHeight > UNASKED.pixels) return giveUp()
      image.style.visibility = ''
      whenShown(image, end)
    }
    image.addEventListener('load', show, { once: true })
    image.style.visibility = 'hidden' // drawn at once, a few kilobytes could take more memory than the phone has
    image.src = uri
    const timer = setTimeout(() => image.complete || giveUp(), UNASKED.longest)
    return () => {
      clearTimeout(timer)
      end()
    }
  }, [uri, origin])
  return <img ref={picture} alt="" onError={onBroken} />
}
