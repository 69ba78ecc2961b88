import { CircleCheck, Copy, ScanLine, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t } from '@core/globals'
import { plainAddress } from '@core/plainAddress'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton, TextInputA } from '../../ui/controls'
import { Address } from '../../ui/Address'
import { HoldersPicker } from '../multisigDAduriToken/HoldersPicker'
import { HolderCard } from '../multisigDAduriToken/parts'
import './multisigKeys.css'

export interface Holder {
  /** A public key or an address. */
  readonly key: string
  readonly tag: string
}
interface State {
  /** The wallet itself comes first. */
  rows: readonly Holder[]
  signNum: number
}

/** What differs between the chains. */
export interface HoldersKind {
  /** How many rows the page opens with, and how many it may have. */
  readonly holders: number
  readonly mostHolders: number
  readonly title: string
  /** Stands before a row's number. */
  readonly rowTitle: string
  readonly keyLabel: string
  /** What the number of signatures is worth. */
  readonly whoCanPay: string
}

/** Who holds a new address, and how many of them must sign. */
export abstract class HoldersPage<P> extends NavBarPage<P, State> {
  override state: State = { rows: this.initCollectionView(this.kind().holders), signNum: 2 }
  private currentScanIndex: number | null = null

  protected abstract kind(): HoldersKind
  protected abstract ownKey(): string
  /** What is wrong with a key that is not empty. */
  protected abstract problemOf(key: string): string | null

  private initCollectionView(count: number): Holder[] {
    return Array.from({ length: count }, (_, index) => ({ key: index === 0 ? this.ownKey() : '', tag: '' }))
  }
  protected changeRow(index: number, part: Partial<Holder>): void {
    this.setState(({ rows }) => ({ rows: rows.map((row, i) => (i === index ? { ...row, ...part } : row)) }))
  }
  protected hasKey({ key }: Holder): boolean {
    return !!key && !this.problemOf(key)
  }
  protected isDone(row: Holder): boolean {
    return this.hasKey(row)
  }

  override componentDidMount(): void {
    super.componentDidMount()
    this.addEvent(APP_EVENT.scanQRCodeString, (text) => {
      if (this.currentScanIndex !== null) this._dealReceiptQRCode(plainAddress(text), this.currentScanIndex)
      this.currentScanIndex = null
    })
  }
  onScanButtonClicked(index: number): void {
    this.currentScanIndex = index
    this.pushPage('qrCodeScanner', { aimQRCodeType: 'scanString' })
  }
  protected _dealReceiptQRCode(key: string, index: number): void {
    this.changeRow(index, { key })
  }

  override renderNavigationTitle(): ReactNode {
    return this.kind().title
  }
  override renderPage(): ReactNode {
    const { rows, signNum } = this.state
    return (
      <>
        <HoldersPicker
          holders={rows.length}
          signers={signNum}
          mostHolders={this.kind().mostHolders}
          leastSigners={2}
          onConfirm={(holders, signers) => this.setState({ rows: this.initCollectionView(holders), signNum: signers })}
        />
        <p className="card info">{this.kind().whoCanPay}</p>
        {rows.map((row, index) => this.renderRow(row, index))}
      </>
    )
  }
  private renderRow(row: Holder, index: number): ReactNode {
    const { rowTitle, keyLabel } = this.kind()
    const isOwn = index === 0
    const scan = (
      <IconButton icon={ScanLine} label={_t('assetHomePage.scan')} onPress={() => this.onScanButtonClicked(index)} />
    )
    // A partner who makes the address needs this one
    const own = (
      <span className="mark">
        <small className="own-key">{_t('MultiSigBTC.mylogo')}</small>
        <IconButton icon={Copy} label={_t('common.copy')} onPress={() => void this.copy(row.key)} />
      </span>
    )
    return (
      <HolderCard
        key={index}
        title={`${rowTitle}${index + 1}`}
        mark={this.isDone(row) ? <CircleCheck className="is-good" /> : <TriangleAlert className="is-waiting" />}
        end={isOwn ? own : scan}
      >
        {isOwn ? (
          <Address text={row.key} />
        ) : (
          <TextInputA
            multiline
            label={keyLabel}
            placeholder={_t('MultisigEToken.addressInputPrompt')}
            value={row.key}
            onChangeText={(text) => this.changeRow(index, { key: plainAddress(text) })}
            wrong={row.key && this.problemOf(row.key)}
          />
        )}
        {this.renderMore(row, index)}
      </HolderCard>
    )
  }
  /** Under a row's key. */
  protected renderMore(_row: Holder, _index: number): ReactNode {
    return null
  }
}
