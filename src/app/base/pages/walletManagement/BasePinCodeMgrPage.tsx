import { createRef, type ReactNode } from 'react'
import { _t } from '@core/globals'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { type AppState, NavBarPage } from '../../ui/BasePage'
import { type PinCodePad, type PinPadOptions, PinCodeView } from '../../ui/PinCodeView'
import { checkPin } from './pinCheck'

/** The base of pages that show any wallet. One with a PIN stays masked until the PIN is given here. */
export class BasePinCodeMgrPage<P = object, S = object> extends NavBarPage<P, S> {
  protected readonly PinCodeView = createRef<PinCodePad>()
  /** Not in the state, which subclasses replace as a whole. */
  private readonly unLockedPinCodeWallet = new Set<string>()
  private appState?: AppState

  isPinCodeLocked(wallet: WalletAccount | null | undefined): boolean {
    return !!wallet?.PinCode && !this.unLockedPinCodeWallet.has(wallet.WalletID)
  }

  /** Rejects with "User cancel", with "DeletedWallet", or without a reason after a wrong password. */
  async checkPinCodeOfWallet(wallet: WalletAccount | null | undefined, options?: PinPadOptions): Promise<void> {
    const pad = this.PinCodeView.current
    if (!wallet?.PinCode || !pad) return Promise.reject('No wallet or PIN code')
    await checkPin(this, pad, wallet, options)
    if (wallet.PinCode) this.unLockedPinCodeWallet.add(wallet.WalletID)
    this.refreshPage()
  }

  /** Runs `open` at once, or once the pad has taken the PIN and gone. Rejects as the check does. */
  protected async behindPin(wallet: WalletAccount | null, open: () => void, options?: PinPadOptions): Promise<void> {
    // Again, if the app goes to the background meanwhile
    while (this.isPinCodeLocked(wallet)) {
      await this.checkPinCodeOfWallet(wallet, options)
      await this.pause(200)
    }
    open()
  }

  protected lockAll(): void {
    this.unLockedPinCodeWallet.clear()
    this.refreshPage()
  }
  override _handleAppStateChange(state: AppState): void {
    if (state !== this.appState) this.lockAll()
    this.appState = state
  }

  override renderNavigationTitle(): ReactNode {
    return _t('manageTxListPage.sendRecords')
  }
  /** The list. */
  renderSubBottomPage(): ReactNode {
    return null
  }
  /** What lies over the PIN pad, too. */
  renderSubTopPage(): ReactNode {
    return null
  }
  override renderPage(): ReactNode {
    return (
      <>
        {this.renderSubBottomPage()}
        <PinCodeView ref={this.PinCodeView} look="dims" />
        {this.renderSubTopPage()}
      </>
    )
  }
}
