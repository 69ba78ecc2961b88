import { useState, type CSSProperties, type ReactNode } from 'react'
import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { tokenOfBuild } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'

const GAP = '\u202f' // a narrow blank at which no line breaks
const GROUPED = new RegExp(`^(.*${GAP}\\d+)(\\.\\d+)?(.*)$`) // the whole, decimals and unit

/** Writes an amount: digits in groups of three, then its unit. For sentences; on a page `Figures` draws them. */
export function formatAmount(amount: string | number, unit?: string | null): string {
  const grouped = String(amount).replace(/^-?\d{4,}(?=\.|$)/, (whole) => whole.replace(/\B(?=(\d{3})+$)/g, GAP))
  return unit ? `${grouped} ${unit}` : grouped
}

const MOST_DECIMALS = 8
/** A fee in a sentence: shortened, and never less than it is. */
export const formatFee = (fee: BigNumber.Value, unit?: string | null): string =>
  formatAmount(BigNumber(fee).dp(MOST_DECIMALS, BigNumber.ROUND_UP).toFixed(), unit)
/** What is left, in a sentence: shortened, and never more than it is. */
export const formatRest = (rest: BigNumber.Value, unit?: string | null): string =>
  formatAmount(BigNumber(rest).dp(MOST_DECIMALS, BigNumber.ROUND_DOWN).toFixed(), unit)

/** What is drawn in pieces, at each of which some screen readers would stop: they get the text whole. */
export function Pieces({ text, children }: { text: string; children: ReactNode }) {
  return (
    <span className="pieces" data-text={text}>
      <span aria-hidden>{children}</span>
    </span>
  )
}

/** The groups stand apart by margin: copied text stays whole. */
const drawGroups = (text: string) =>
  text.split(new RegExp(`(\\d+)${GAP}`)).map((part, i) =>
    i % 2 === 0 ? (
      part
    ) : (
      <span key={i} className="thousands">
        {part}
      </span>
    ),
  )

/** Draws a text that holds amounts. */
export function Figures({ text }: { text: string }) {
  return text.includes(GAP) ? (
    <Pieces text={text.replaceAll(GAP, '')}>{drawGroups(text)}</Pieces>
  ) : (
    <span>{text}</span> // a text alone could be lost to a page translator
  )
}

/** In place of an amount that no server has told yet. */
export const UNKNOWN = '–'

/** An amount on its own. With a size it shrinks to its line; that of a row shares it with a name. */
export function Amount({ text, unit, size }: { text: string; unit?: string; size?: 'row' | 'title' | 'hero' }) {
  const written = formatAmount(text, unit)
  const [, whole, decimals, rest] = GROUPED.exec(written) ?? []
  const figure = (
    <span className="amount" translate="no">
      {whole ? (
        <Pieces text={written.replaceAll(GAP, '')}>
          {drawGroups(whole)}
          <span className="dec">{decimals}</span>
          {rest}
        </Pieces>
      ) : text === UNKNOWN ? (
        <Pieces text={_t('assetHomePage.notKnown')}>{UNKNOWN}</Pieces>
      ) : (
        written
      )}
    </span>
  )
  if (!size) return figure
  return (
    <span className={size === 'row' ? 'beside' : `fit ${size}`} style={{ '--chars': text.length } as CSSProperties}>
      {figure}
    </span>
  )
}

/** The last brackets: a token's maker may have put some into its name, and line breaks, too. */
const nameAndVariant = (text: string) => /^(.+) \((.+?)\)$/s.exec(text)?.slice(1) ?? [text]

/** A wallet holds an OKU coin for each key type, and nothing else tells them apart. */
export const keyTypeOf = (coin: Pick<BlockChainCoin, 'isOKUChainToken' | 'ShowName'>): string | undefined =>
  coin.isOKUChainToken ? nameAndVariant(coin.ShowName)[1] : undefined

/** A coin's name. What stands in brackets tells coins of one name apart, and is never cut. */
export function CoinName({ text }: { text: string }) {
  const [name, variant] = nameAndVariant(text)
  return (
    <span className="coin-name" translate="no">
      <span>{name}</span>
      {variant && <span>({variant})</span>}
    </span>
  )
}

/** The number that is printed on a key card. */
export const cardNumber = (id: string): string =>
  id
    .slice(0, 16)
    .match(/.{1,4}/g)
    ?.join(' ') ?? ''

/** For lists alone: before a payment the user must see the whole address. */
export const shortAddress = (address: string): string => Tools.ellipsizeStrMiddle(address, 6, 4, '…')

/** Anybody can make a token and name it after another: one that the build doesn't know shows its contract, too. */
export function contractOfUnknown(coin: BlockChainCoin): string | undefined {
  if (!coin.Contract || tokenOfBuild(coin)) return undefined
  const { ShowContractAddress, InscriptionId, PropertyID } = coin
  return shortAddress(ShowContractAddress ?? InscriptionId ?? `#${PropertyID}`)
}
export function listedName(coin: BlockChainCoin, name = coin.ShowName): string {
  const contract = contractOfUnknown(coin)
  return contract ? `${name} (${contract})` : name
}

/** Cuts short texts too, unlike `Tools.ellipsizeStrMiddle`. */
export const headTail = (text: string, head: number, tail: number): string =>
  `${text.slice(0, head)}...${text.slice(text.length - tail)}`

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
