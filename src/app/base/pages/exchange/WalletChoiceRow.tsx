import { Check } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'

export const walletTitle = ({ Name }: WalletAccount, isValid: boolean): string =>
  isValid ? Name : `${Name} (${_t('manageWalletPage.notSupport')})`

interface Props {
  wallet: WalletAccount
  /** A wallet that can't serve is listed, but takes no tap. */
  isValid: boolean
  isCurrent: boolean
  onPress(): void
  children?: ReactNode
}

export function WalletChoiceRow({ wallet, isValid, isCurrent, onPress, children }: Props) {
  return (
    <button type="button" className="row account" aria-current={isCurrent} disabled={!isValid} onClick={onPress}>
      <img className="avatar" src={wallet.AvatarImage} alt="" />
      <b className="grow">{walletTitle(wallet, isValid)}</b>
      {isCurrent && <Check />}
      {children}
    </button>
  )
}
