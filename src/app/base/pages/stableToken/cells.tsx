import { Input, type InputRef } from 'antd-mobile'
import { ChevronRight, ExternalLink, Pencil, type LucideIcon } from 'lucide-react'
import { useRef, useState } from 'react'
import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { IconButton } from '../../ui/controls'
import type { Link } from './links'
import './stableToken.css'

const LONGEST_NAME = 15

type Renamed = BlockChainCoin & { MultiRename?: string | null }

/** A coin's symbol. Accounts of several keys share one, so the user may name them. */
export function CoinSymbolCell({ coin }: { coin: Renamed }) {
  const [text, setText] = useState(coin.MultiRename || coin.Symbol)
  const field = useRef<InputRef>(null)
  if (!coin.isMultiKeyGasToken) return <h2>{coin.Symbol}</h2>
  const rename = () => {
    Object.assign(coin, { MultiRename: text })
    coin.updatePureProperty({ MultiRename: text })
    sendAppEvent(APP_EVENT.multiKeyCoinSymbolChange)
  }
  return (
    <div className="rename">
      <Input
        ref={field}
        aria-label={_t('coinInformationPage.accountName')}
        maxLength={LONGEST_NAME}
        enterKeyHint="done"
        value={text}
        onChange={(typed) => typed && setText(typed)}
        onEnterPress={() => field.current?.blur()}
        onBlur={rename}
      />
      <IconButton icon={Pencil} label={_t('coinInformationPage.rename')} onPress={() => field.current?.focus()} />
    </div>
  )
}

/** Its text can be selected; a tap opens its page, where there is one. */
export function LinkCell({ label, text, url }: Link) {
  const lines = (
    <span className="grow link-cell">
      <small>{label}</small>
      {text}
    </span>
  )
  if (!url) return <div className="row plain">{lines}</div>
  return (
    <button type="button" className="row plain" onClick={() => Tools.openInBrowser(url)}>
      {lines}
      <ExternalLink />
    </button>
  )
}

interface Permission {
  icon: LucideIcon
  title: string
  subTitle: string
  onClicked(): void
}

export function AdminPermissionCell({ icon: Icon, title, subTitle, onClicked }: Permission) {
  return (
    <button type="button" className="row setting" onClick={onClicked}>
      <span className="tile">
        <Icon />
      </span>
      <span className="grow">
        <b>{title}</b>
        <small>{subTitle}</small>
      </span>
      <ChevronRight />
    </button>
  )
}
