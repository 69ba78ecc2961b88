import { Globe, Pause, Play, X } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { _t } from '@core/globals'
import { SECOND } from '@core/spans'
import { Tools } from '@core/tools'
import { openWebView } from '../../../../platform/webView'
import type { NFT } from '@nk/blockchain/wallet/NFTHolder'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'
import { Spinner } from '../../ui/Spinner'
import { guardKeyboard } from '../webPages/guardKeyboard'
import { isForeignPage } from '../webPages/NKBaseWebPage'
import { NFTImageComp } from '../token/NFTImageComp'
import { isMediaUrl } from './media'
import './nftPages.css'

const HIDE_CONTROLS = 4 * SECOND

/** Plays an NFT's animation: a media file in a player, anything else as a foreign page. */
export function NFTAnimationPlayerComp({ nftoken }: { nftoken: NFT }) {
  const { AccessibleAnimationUrl: given, HttpAnimationUrl: url } = nftoken
  if (!given || !url) return <div className="animation" />
  if (!isMediaUrl(given)) return <AnimationFrame url={url} picture={<NFTImageComp nftoken={nftoken} isAlone />} />
  return (
    <MediaPlayer
      key={url}
      url={url}
      picture={nftoken.AccessibleImageUrl && <NFTImageComp nftoken={nftoken} isAlone />}
    />
  )
}

function MediaPlayer({ url, picture }: { url: string; picture?: ReactNode }) {
  const video = useRef<HTMLVideoElement>(null)
  const [paused, setPaused] = useState(true)
  const [hasBegun, setBegun] = useState(!picture)
  const [isBuffering, setBuffering] = useState(false)
  const [showsControls, setShowsControls] = useState(true)
  const [{ played, duration }, setTimes] = useState({ played: 0, duration: 0 })

  useEffect(() => {
    if (paused || !showsControls || !hasBegun) return // only a film brings them back
    const timer = setTimeout(() => setShowsControls(false), HIDE_CONTROLS)
    return () => clearTimeout(timer)
  }, [paused, showsControls, hasBegun])

  const readTimes = ({ currentTarget: media }: { currentTarget: HTMLVideoElement }) => {
    const length = Number.isFinite(media.duration) ? media.duration : 0
    setTimes({ played: Math.min(media.currentTime, length), duration: length })
  }
  const toggle = () => {
    if (paused) video.current?.play().catch((error: unknown) => console.log('play animation fail: ', error))
    else video.current?.pause()
  }
  return (
    <div className="animation">
      {!hasBegun && picture}
      <video
        ref={video}
        src={url}
        hidden={!hasBegun}
        loop
        playsInline
        preload="metadata"
        onClick={() => setShowsControls(!showsControls)}
        onLoadedMetadata={readTimes}
        onTimeUpdate={readTimes}
        onPlay={() => setPaused(false)}
        onPause={() => (setPaused(true), setShowsControls(true))}
        onWaiting={() => setBuffering(true)}
        onPlaying={({ currentTarget }) => {
          if (currentTarget.videoWidth > 0) setBegun(true) // a sound keeps its picture
          setBuffering(false)
        }}
      />
      {isBuffering && !paused && <Spinner />}
      <div className={showsControls ? 'controls' : 'controls away'}>
        <IconButton
          icon={paused ? Play : Pause}
          label={_t(paused ? 'NFTPage.play' : 'NFTPage.pause')}
          onPress={toggle}
        />
        <progress aria-label={_t('NFTPage.played')} value={played} max={duration || 1} />
        <span>{`${Tools.second2String(played)}/${Tools.second2String(duration)}`}</span>
      </div>
    </div>
  )
}

/**
 * A page from a stranger, only to be looked at: it gets no tap and no key, its messages are ignored, and it is closed
 * when it goes elsewhere.
 */
function AnimationFrame({ url, picture }: { url: string; picture?: ReactNode }) {
  const place = useRef<HTMLDivElement>(null)
  const [isLoading, setLoading] = useState(false)
  const [closed, setClosed] = useState<string>()
  useEffect(() => {
    if (!place.current || !isForeignPage(url)) return
    const view = openWebView(place.current, 'nothing')
    const close = () => {
      endGuard()
      view.close()
    }
    const expel = () => {
      close()
      setClosed(url)
    }
    const endGuard = guardKeyboard(place.current, expel)
    view.onLoadRequest((next) => next === url)
    // A browser can't refuse, and tells only afterwards
    view.onNavigate(({ url: shown, loading }) => (shown ? setLoading(loading) : expel()))
    view.load(url)
    return close
  }, [url])
  if (closed === url) return picture
  return (
    <div className="animation">
      <div ref={place} className="frame" inert />
      <small className="host">
        <Globe />
        {URL.parse(url)?.host}
      </small>
      {isLoading && <Spinner />}
    </div>
  )
}

/** An animation on a dark page of its own. */
export class NFTAnimationWebPage extends NavBarPage<{
  animationInfo: { readonly url: string; readonly name?: string }
}> {
  override renderNavigationTitle(): ReactNode {
    return this.props.animationInfo.name || 'NFT'
  }
  override navigationLeftButton(): ReactNode {
    return null
  }
  override navigationRightButton(): ReactNode {
    return <IconButton icon={X} label={_t('common.close')} onPress={() => this.pagePopBack()} />
  }
  override renderPage(): ReactNode {
    return <AnimationFrame url={this.props.animationInfo.url} />
  }
}
