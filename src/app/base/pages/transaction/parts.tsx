import { Button } from 'antd-mobile'
import { Copy, Link } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { usePage } from '../../ui/BasePage'
import { Address } from '../../ui/Address'
import { Figures } from '../../ui/figures'
import { CustomizeActionSheetPrompt } from '../../ui/sheets'
import { looksLikeAddress } from '../token/txRow'
import type { Party, Row } from './rows'
import './transaction.css'
import '../token/token.css'

export function RowView({ title, value, isWrong }: Row) {
  return (
    <div className="pair">
      <span>{title}</span>
      <span className={isWrong ? 'failed' : undefined}>
        {[value].flat().map((line) => (
          <div key={line}>
            <Figures text={line} />
          </div>
        ))}
      </span>
    </div>
  )
}

/** Null where the chain has no explorer. */
export function explorerButton({ RunInNetwork, Hash }: BlockchainTransaction): ReactNode {
  const url = RunInNetwork?.Network?.urlToBrowserTransaction?.(Hash)
  if (!url) return null
  return (
    <Button block onClick={() => Tools.openInBrowser(url)}>
      <Link />
      {_t('txDetailPage_ETH.openInBrowser')}
    </Button>
  )
}

export function PartyView({ address, further, copies, amount, isOwn, isChange }: Party) {
  const isSound = looksLikeAddress(address) || address === _t('T2TExchange.lockAddress')
  const lines = isSound ? (
    <>
      <Address text={address} />
      {further && <Address text={further} />}
    </>
  ) : (
    <span>{address && _t('txDetailPage_ETH.noAddress')}</span>
  )
  return (
    <div className={isOwn ? 'party own' : 'party'}>
      {isChange && <small>{_t('txDetailPage_BTC.change')}</small>}
      {copies && isSound ? <CopyButton copies={copies}>{lines}</CopyButton> : lines}
      {amount && (
        <div className="amount">
          <Figures text={amount} />
        </div>
      )}
    </div>
  )
}

/** A tap or a long press copies an address; where it has several forms, it offers them. */
function CopyButton({ copies, children }: { copies: Readonly<Record<string, string>>; children: ReactNode }) {
  const page = usePage()
  const copy = (form: string) => void page.copy(copies[form]!)
  const offer = () => {
    const forms = Object.keys(copies)
    if (forms.length === 1) return copy(forms[0]!)
    const rows = forms.map((text) => ({ key: text, text, icon: Copy, showArrow: false }))
    page.showPrompt(<CustomizeActionSheetPrompt title={_t('common.copy')} data={rows} onCellClicked={copy} />)
  }
  return (
    <button
      type="button"
      onClick={offer}
      onContextMenu={(event) => {
        event.preventDefault()
        offer()
      }}
    >
      <span className="unseen">{_t('common.copy')}</span>
      {children}
    </button>
  )
}
