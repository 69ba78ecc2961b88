import { ArchiveRestore, ShieldCheck } from 'lucide-react'
import type { ComponentType } from 'react'
import { _t } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isStableTokenV1 } from '@nk/blockchain/coin/kinds'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { usePage } from '../../ui/BasePage'
import { MultiKeyTRXInfoView, MultiSigBTCInfoView } from '../multisigKeys/sections'
import { AdminPermissionCell } from './cells'
import { homeRoles, roleHomes } from './roles'

export interface SectionProps {
  token: BlockChainCoin
  wallet: WalletAccount
}

const canSign = ({ WalletType }: WalletAccount) => ['HD', 'Cold', 'DUD'].includes(WalletType)

/** A former admin keeps the way to the actions on record. */
function AdminView({ token, wallet }: SectionProps) {
  const page = usePage()
  if (!isStableTokenV1(token) || !canSign(wallet)) return null
  const homes = homeRoles.filter((role) => token.isAdmin(role) || token.hasActions(role)).map((role) => roleHomes[role])
  if (homes.length === 0) return null
  return (
    <div className="card">
      {homes.map(({ route, text }) => (
        <AdminPermissionCell
          key={route}
          icon={ShieldCheck}
          title={_t(`stableTokenInfoPage.${text}`)}
          subTitle={_t(`stableTokenInfoPage.${text}Permission`)}
          onClicked={() => page.pushPage(route, { token })}
        />
      ))}
    </div>
  )
}

function UserView({ token, wallet }: SectionProps) {
  const page = usePage()
  if (!isStableTokenV1(token) || !canSign(wallet)) return null
  return (
    <div className="card">
      <AdminPermissionCell
        icon={ArchiveRestore}
        title={_t('stableTokenInfoPage.sweepApplication')}
        subTitle={_t('stableTokenInfoPage.sweepApplicationPermission')}
        onClicked={() => page.pushPage('SweepAccountSignPage', { token })}
      />
    </div>
  )
}

/** What follows a coin's general information. Each section draws nothing for a coin that it doesn't concern. */
export const sections: readonly ComponentType<SectionProps>[] = [
  AdminView,
  UserView,
  MultiSigBTCInfoView,
  MultiKeyTRXInfoView,
]
