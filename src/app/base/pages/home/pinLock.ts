import { RedEvave } from '@core/globals'
import { UIMgr } from '../../ui/navigation/navigation'

// Not a page's state: the home gives way to another one when a code makes a wallet of another kind current

let unlockedWallet: string | null = null
let waiting: { readonly WalletID: string; open(): void } | null = null

/** What the home last said of the current wallet's PIN. */
export function setUnlocked(isUnlocked: boolean): void {
  const WalletID = RedEvave.CurrentWallet?.WalletID ?? null
  unlockedWallet = isUnlocked ? WalletID : null
  if (waiting?.WalletID !== WalletID) waiting = null
  if (!isUnlocked || !waiting) return
  const { open } = waiting
  waiting = null
  open()
}

/** Opens a page of the current wallet: at once, or when its PIN has been given. Only the newest page waits. */
export function whenUnlocked(open: () => void): void {
  const wallet = RedEvave.CurrentWallet
  if (!wallet?.PinCode || wallet.WalletID === unlockedWallet) return open()
  waiting = { WalletID: wallet.WalletID, open }
  if (UIMgr.currentScene !== 'tabAssessmentHome') UIMgr.jump('tabAssessmentHome') // the pad is there
}
