import { createRef, type ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { RedEvave } from '@core/globals'
import { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { type AppState, BasePage } from '../../ui/BasePage'
import { UIMgr } from '../../ui/navigation/navigation'
import { type PinCodePad, PinCodeView } from '../../ui/PinCodeView'
import { checkPin } from '../walletManagement/pinCheck'

/** A page gets its wallet, or something that belongs to one. */
function walletOf(model: unknown): WalletAccount | null {
  if (typeof model !== 'object' || model === null) return null
  const wallet: unknown = model instanceof WalletAccount ? model : Reflect.get(model, 'BelongToWallet')
  return wallet instanceof WalletAccount ? wallet : null
}

/** The wallet with a PIN whose pages cover the tabs. */
export function lockedInFront(): WalletAccount | undefined {
  const wallets = UIMgr.pagesInFront.toReversed().flatMap(({ params }) => Object.values(params).map(walletOf))
  return wallets.find((wallet) => wallet !== null && !!wallet.PinCode) ?? undefined
}

/**
 * Somebody else may have picked the phone up: asks for the PIN before the pages over the tabs show again, and keeps
 * what was typed there. The tabs ask for themselves.
 */
export class PageLock extends BasePage {
  private readonly pad = createRef<PinCodePad>()

  override _handleAppStateChange(state: AppState): void {
    const wallet = state === 'background' && !UIMgr.lock && lockedInFront()
    if (!wallet) return
    UIMgr.lockWith(this)
    void this.lock(wallet).finally(() => void (UIMgr.lock = null))
  }
  private async lock(wallet: WalletAccount): Promise<void> {
    if (!this.pad.current) return
    try {
      await checkPin(this, this.pad.current, wallet)
    } catch (reason) {
      if (reason === undefined) return this.lock(wallet) // a wrong password
      this.sendEvent(APP_EVENT.shouldRecheckPinCode, RedEvave.CurrentWallet) // first, or the amounts would show for a moment
      UIMgr.jump('tabAssessmentHome')
    }
  }

  override renderPage(): ReactNode {
    return <PinCodeView ref={this.pad} look="full" />
  }
}
