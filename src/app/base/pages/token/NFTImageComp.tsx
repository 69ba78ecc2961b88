import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react'
import { UNASKED } from '@core/httpRequest'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import type { NFT } from '@nk/blockchain/wallet/NFTHolder'
import { CoinIcon } from '../../ui/figures'
import { beginDrawing, drawStill, whenShown } from './drawing'
import './nft.css'

type Pictured = Pick<NFT, 'BelongToChain' | 'AccessibleImageUrl'> &
  Partial<Pick<NFT, 'HttpImageUrl' | 'AccessibleBackgroundColor'>>

interface Props {
  nftoken: Pictured
  isAlone?: boolean
  /** With another number, a picture that could not be had is asked for once more. */
  attempt?: number
}

/**
 * An NFT's picture, or its chain's on a dark ground. Only an image element: a drawing in the page could run scripts.
 *
 * The picture is asked for once it comes into sight. Whoever has sent the NFT may own its server, and would else hear of
 * each look at the tab beside it.
 */
export function NFTImageComp({ nftoken, isAlone, attempt = 0 }: Props) {
  const box = useRef<HTMLSpanElement>(null)
  const wasSeen = useWasSeen(box)
  const [broken, setBroken] = useState<string>()
  const uri = wasSeen && nftoken.AccessibleImageUrl?.uri
  const asked = `${attempt} ${uri}`
  return (
    <span ref={box} className="nft" style={{ backgroundColor: uri ? nftoken.AccessibleBackgroundColor : undefined }}>
      {uri && asked !== broken ? (
        <Picture uri={uri} origin={nftoken.HttpImageUrl ?? uri} isAlone={isAlone} onBroken={() => setBroken(asked)} />
      ) : (
        wasSeen && <img className="of-chain" src={imageOfChain(nftoken.BelongToChain)} alt="" />
      )}
    </span>
  )
}

function useWasSeen(part: RefObject<Element | null>): boolean {
  const [wasSeen, setSeen] = useState(false)
  useEffect(() => {
    const observer = new IntersectionObserver((entries) => {
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return
      observer.disconnect()
      setSeen(true)
    })
    observer.observe(part.current!)
    return () => observer.disconnect()
  }, [part])
  return wasSeen
}

interface PictureProps {
  uri: string
  origin: string
  /** On the NFT's own page, which no other needs. */
  isAlone?: boolean
  onBroken(): void
}

/** What a service names as the picture of a token or a site, else three letters. */
export function ForeignIcon({ url, symbol }: { url?: string | null; symbol: string }) {
  const [broken, setBroken] = useState<string>()
  if (!url || url === broken) return <CoinIcon symbol={symbol} />
  return (
    <span className="coin" aria-hidden>
      <Picture uri={url} origin={url} onBroken={() => setBroken(url)} />
    </span>
  )
}

function Picture({ uri, origin, isAlone, onBroken }: PictureProps) {
  const picture = useRef<HTMLImageElement>(null)
  const still = useRef<HTMLCanvasElement>(null)
  const giveUp = useEffectEvent(onBroken)
  useEffect(() => {
    const image = picture.current!
    const end = beginDrawing(origin)
    if (!end) return giveUp()
    // Harmless at first, it may move on to what never ends. One that was in a list when the app ended so stands still there
    const endMoving = isAlone ? undefined : beginDrawing(`${origin} moving`)
    const show = () => {
      if (image.naturalWidth * image.naturalHeight > UNASKED.pixels) return giveUp()
      const shown = endMoving === null ? drawStill(image, still.current!) : image
      shown.hidden = false
      whenShown(shown, end)
    }
    image.addEventListener('load', show, { once: true })
    image.hidden = true // drawn at once, a few kilobytes could take more memory than the phone has
    image.src = uri
    const timer = setTimeout(() => image.complete || giveUp(), UNASKED.longest)
    return () => {
      clearTimeout(timer)
      end()
      endMoving?.()
    }
  }, [uri, origin, isAlone])
  return (
    <>
      <img ref={picture} alt="" onError={onBroken} />
      <canvas ref={still} hidden />
    </>
  )
}
