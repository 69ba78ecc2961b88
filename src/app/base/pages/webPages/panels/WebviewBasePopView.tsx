import { Globe, TriangleAlert, X } from 'lucide-react'
import { useEffect, useId, useRef, useState, type ReactNode } from 'react'
import { _t } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { IconButton } from '../../../ui/controls'
import { Address } from '../../../ui/Address'
import { Amount } from '../../../ui/figures'
import { balanceText, HIDDEN } from '../../home/amounts'
import { type PanelCallback, USER_CANCEL } from '../requests'
import './panels.css'

/** What the web page gives each of its panels. */
export interface PanelProps<Result> {
  currentWallet: WalletAccount | null
  /** A page chooses its title, but not its host. */
  asker: Readonly<Record<'host' | 'title', string>>
  /** When it took the place of another one, which the user may have been about to confirm. */
  changedAt: number | null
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

/** So long, in ms, a finger may still be on its way to the panel that was there before. */
const REST = 1500

/** The frame of every panel: what is asked, by whom, and the way out. */
export function WebviewBasePopView<Result>({ panel, title, foot, children }: Props<Result>) {
  const { asker, callback, changedAt } = panel
  const id = useId()
  const section = useRef<HTMLElement>(null)
  useEffect(() => section.current?.focus({ preventScroll: true }), [])
  const [rests, setRests] = useState(() => changedAt !== null && Date.now() - changedAt < REST)
  useEffect(() => {
    if (!rests) return
    const timer = setTimeout(() => setRests(false), REST)
    return () => clearTimeout(timer)
  }, [rests])
  return (
    <section ref={section} className="site-panel" role="dialog" aria-labelledby={id} tabIndex={-1}>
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
      <div className="site-panel-body" tabIndex={0} inert={rests}>
        {changedAt !== null && <Risk text={_t('DEFIPage.changedRequest')} role="alert" />}
        {children}
      </div>
      {foot && (
        <div className="foot" inert={rests}>
          {foot}
        </div>
      )}
    </section>
  )
}

/** What the user should know before agreeing. */
export const Risk = ({ text, role }: { text: string; role?: 'alert' }) => (
  <p className="site-risk" role={role}>
    <TriangleAlert />
    {text}
  </p>
)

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

/** What a PIN hides on the home, no site's panel shows. */
export function Balance({ wallet, coin }: Pick<WalletFactProps, 'wallet' | 'coin'>) {
  return <Amount text={wallet?.PinCode ? HIDDEN : balanceText(coin)} unit={coin.Symbol} />
}

/** Whose key signs. */
export function WalletFact({ wallet, coin, children }: WalletFactProps) {
  return (
    <Fact label={_t('DEFIPage.wallet')} value={<bdi>{wallet?.Name}</bdi>}>
      <Address text={coin.ShowAddress ?? ''} />
      <small>
        {_t('paymentETHPage.balance')} <Balance wallet={wallet} coin={coin} />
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
