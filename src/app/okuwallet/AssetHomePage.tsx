import { lazy, Suspense, useState } from 'react'
import { APP_EVENT } from '@core/events'
import { RedEvave } from '@core/globals'
import type { PopReturn } from '../base/ui/navigation/popReturn'
import { useAppEvent } from '../base/ui/BasePage'
import { WalletAccountHomePage } from './WalletAccountHomePage'

const MultisigAccountHomePage = lazy(() =>
  import('../base/pages/home/MultisigAccountHomePage').then((m) => ({ default: m.MultisigAccountHomePage })),
)

/** The wallet tab: the home of the current wallet. */
export function AssetHomePage(result: Partial<PopReturn>) {
  const [wallet, setCurrentWallet] = useState(RedEvave.CurrentWallet)
  useAppEvent(APP_EVENT.hadChangeCurrentWallet, setCurrentWallet)
  const Home = wallet?.isMultisigAccount ? MultisigAccountHomePage : WalletAccountHomePage
  return (
    <Suspense>
      <Home {...result} />
    </Suspense>
  )
}
