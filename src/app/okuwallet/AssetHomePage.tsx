import { useState } from 'react'
import { APP_EVENT } from '@core/events'
import { RedEvave } from '@core/globals'
import type { PopReturn } from '../base/pages/home/popReturn'
import { useAppEvent } from '../base/ui/BasePage'
import { WalletAccountHomePage } from './WalletAccountHomePage'

/** The wallet tab: the home of the current wallet. */
export function AssetHomePage(result: Partial<PopReturn>) {
  const [, setCurrentWallet] = useState(RedEvave.CurrentWallet)
  useAppEvent(APP_EVENT.hadChangeCurrentWallet, setCurrentWallet)
  return <WalletAccountHomePage {...result} />
}
