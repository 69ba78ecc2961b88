import { CreditCard, Eye, Plus, Snowflake, type LucideIcon } from 'lucide-react'
import { _t, AppConfig, NFCManager } from '@core/globals'
import type { WalletType } from '@nk/blockchain/chain/registry'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { PlainRoute } from '../../routes'
import type { TextKey } from '../../texts'

interface Entry {
  readonly key: PlainRoute
  readonly text: string
  readonly icon: LucideIcon
}

const kinds: Record<WalletType, TextKey> = {
  HD: 'drawerPage.hdWallet',
  Cold: 'common.csWallet',
  OB: 'drawerPage.obWallet',
  DUD: 'common.dudWallet',
  MultisigAccount: 'common.multisigAccount',
}
export const kindOfWallet = ({ WalletType }: WalletAccount): string => _t(kinds[WalletType])

/** The usual kind has none. */
export const walletKindIcons: Partial<Record<WalletType, LucideIcon>> = { Cold: Snowflake, DUD: CreditCard, OB: Eye }

/** The ways to another wallet that this build has. */
export function walletEntries(): Entry[] {
  const { isSupportCSWallet } = AppConfig
  const entries: (Entry | false)[] = [
    {
      key: 'CreateHDWalletHomePage',
      text: _t(isSupportCSWallet ? 'drawerPage.createWallet' : 'drawerPage.createWalletPureHot'),
      icon: Plus,
    },
    isSupportCSWallet && { key: 'bindWalletHome', text: _t('drawerPage.bindWallet'), icon: Snowflake },
    !!NFCManager?.supported && { key: 'BindDUDWalletHomePage', text: _t('drawerPage.bindDUDWallet'), icon: CreditCard },
    { key: 'CreateOBWalletHomePage', text: _t('drawerPage.createOBWallet'), icon: Eye },
  ]
  return entries.filter((entry) => entry !== false)
}
