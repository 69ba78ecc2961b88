import { Button, Popover } from 'antd-mobile'
import { Link } from 'lucide-react'
import { useState, type ReactNode } from 'react'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { usePage } from '../../ui/BasePage'
import { Address, Figures } from '../../ui/figures'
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
  const lines = (
    <>
      <Address text={address} />
      {further && <Address text={further} />}
    </>
  )
  return (
    <div className={isOwn ? 'party own' : 'party'}>
      {isChange && <small>{_t('txDetailPage_BTC.change')}</small>}
      {copies ? <CopyMenu copies={copies}>{lines}</CopyMenu> : lines}
      {amount && (
        <div className="amount">
          <Figures text={amount} />
        </div>
      )}
    </div>
  )
}

/** A tap or a long press on an address offers its forms. */
function CopyMenu({ copies, children }: { copies: Readonly<Record<string, string>>; children: ReactNode }) {
  const page = usePage()
  const [isOpen, setOpen] = useState(false)
  return (
    <Popover.Menu
      visible={isOpen}
      onVisibleChange={setOpen}
      trigger="click"
      placement="top"
      actions={Object.keys(copies).map((text) => ({ key: text, text }))}
      onAction={({ key }) => void page.copy(copies[String(key)]!)}
    >
      <button
        type="button"
        onContextMenu={(event) => {
          event.preventDefault()
          setOpen(true)
        }}
      >
        {children}
      </button>
    </Popover.Menu>
  )
}
