import { useState, type CSSProperties } from 'react'
import { Tools } from '@core/tools'

/** Digits in groups of three, by margin: copied text stays whole. With a size it shrinks to its line. */
export function Amount({ text, size }: { text: string; size?: 'title' | 'hero' }) {
  const [whole = '', decimals] = text.split('.')
  const groups = /^\d+$/.test(whole) ? whole.match(/\d{1,3}(?=(\d{3})*$)/g)! : [whole]
  const figure = (
    <span className="amount">
      {groups.map((group, i) => (
        <span key={groups.length - i} className={i < groups.length - 1 ? 'g' : undefined}>
          {group}
        </span>
      ))}
      {decimals !== undefined && <span className="dec">.{decimals}</span>}
    </span>
  )
  if (!size) return figure
  return (
    <span className={`fit ${size}`} style={{ '--chars': text.length } as CSSProperties}>
      {figure}
    </span>
  )
}

/** A coin's name in one line. What stands in brackets tells coins of one name apart: that is shortened last. */
export function CoinName({ text }: { text: string }) {
  const [, name = text, variant] = /^(.+?) (\(.+\))$/.exec(text) ?? []
  return (
    <span className="coin-name">
      <span>{name}</span>
      {variant && <span>{variant}</span>}
    </span>
  )
}

/** A whole address, in groups of four. */
export function Address({ text }: { text: string }) {
  const groups = text.match(/^0x|.{1,4}/g) ?? []
  return (
    <span className="address">
      {groups.map((group, i) => (
        <span key={i} className="g">
          {group}
        </span>
      ))}
    </span>
  )
}

/** The number that is printed on a key card. */
export const cardNumber = (id: string): string =>
  id
    .slice(0, 16)
    .match(/.{1,4}/g)
    ?.join(' ') ?? ''

/** For lists alone: whoever pays must see the whole address. */
export const shortAddress = (address: string): string => Tools.ellipsizeStrMiddle(address, 6, 4, '…')

/** A coin's picture or its first three letters; `chain` is the picture of the chain that carries the token. */
export function CoinIcon({
  image,
  symbol,
  chain,
  big,
}: {
  image?: string | null
  symbol: string
  chain?: string | null
  big?: boolean
}) {
  const [broken, setBroken] = useState<string>()
  return (
    <span className={big ? 'coin big' : 'coin'} aria-hidden>
      {image && image !== broken ? (
        <img src={image} alt="" onError={() => setBroken(image)} />
      ) : (
        <span>{symbol.slice(0, 3).toUpperCase()}</span>
      )}
      {chain && <img src={chain} alt="" />}
    </span>
  )
}
