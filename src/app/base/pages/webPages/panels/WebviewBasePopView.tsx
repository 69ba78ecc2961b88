import { Globe, X } from 'lucide-react'
import { useId, type ReactNode } from 'react'
import { _t } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { IconButton } from '../../../ui/controls'
import { Address, Amount } from '../../../ui/figures'
import { type PanelCallback, USER_CANCEL } from '../requests'
import './panels.css'

/** What the web page gives each of its panels. */
export interface PanelProps<Result> {
  currentWallet: WalletAccount | null
  /** A page chooses its title, but not its host. */
  asker: Readonly<Record<'host' | 'title', string>>
  callback: PanelCallback<Result>
  /** False once the panel is cancelled, replaced or on its way out: then it starts nothing. */
  isOpen(): boolean
  /** Slides the panel out before it answers. */
  onNeedPopViewOut(): void
}

interface Props<Result> {
  panel: PanelProps<Result>
  title: string
  foot?: ReactNode
  children: ReactNode
}

/** The frame of every panel: what is asked, by whom, and the way out. */
export function WebviewBasePopView<Result>({ panel: { asker, callback }, title, foot, children }: Props<Result>) {
  const id = useId()
  return (
    <section className="site-panel" role="dialog" aria-labelledby={id}>
      <div className="sheet-head">
        <span id={id}>
          {title}
          <small className="asker">
            <Globe />
            <b>{asker.host}</b>
            <span>{asker.title}</span>
          </small>
        </span>
        <IconButton icon={X} label={_t('common.close')} onPress={() => callback(true, USER_CANCEL)} />
      </div>
      {/* Keys scroll what holds no control */}
      <div className="site-panel-body" tabIndex={0}>
        {children}
      </div>
      {foot && <div className="foot">{foot}</div>}
    </section>
  )
}

/** A caption with its value, and what stands below both. */
export function Fact({ label, value, children }: { label: string; value?: ReactNode; children?: ReactNode }) {
  return (
    <div className="fact">
      <div className="pair">
        <span>{label}</span>
        <b>{value}</b>
      </div>
      {children}
    </div>
  )
}

/** Whose key signs. */
export function WalletFact({ wallet, coin, children }: WalletFactProps) {
  return (
    <Fact label={_t('DEFIPage.wallet')} value={wallet?.Name}>
      <Address text={coin.ShowAddress ?? ''} />
      <small>
        {_t('paymentETHPage.balance')} <Amount text={coin.Balance.defaultUnit} unit={coin.Symbol} />
      </small>
      {children}
    </Fact>
  )
}
interface WalletFactProps {
  wallet: WalletAccount | null
  coin: BlockChainCoin
  children?: ReactNode
}
