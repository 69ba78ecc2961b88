import { _t } from '@core/globals'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { Page } from '../../../ui/BasePage'
import type { PanelProps } from './WebviewBasePopView'

const cannotSign = {
  Cold: 'DEFIPage.notColdWallet',
  DUD: 'DEFIPage.notCardWallet',
  OB: 'DEFIPage.notObWallet',
  MultisigAccount: 'DEFIPage.notMultisigAccount',
} as const

/**
 * Asks for the password, for every signature anew, and then runs `sign` under the busy toast. Nothing is signed for a
 * panel that has gone meanwhile: the user may be looking at another request by now.
 */
export async function withPassword(
  page: Page,
  { currentWallet: wallet, isOpen }: Pick<PanelProps<never>, 'currentWallet' | 'isOpen'>,
  whatIsSigned: string,
  sign: (wallet: HDWallet, password: string) => Promise<void>,
): Promise<void> {
  if (!isOpen()) return
  if (!wallet) return page.showAlert(_t('DEFIPage.noValidWallet'), _t('DEFIPage.noValidWalletMsg'))
  if (!(wallet instanceof HDWallet))
    return wallet.WalletType === 'HD' ? undefined : page.showAlert(_t(cannotSign[wallet.WalletType]))
  const wrong = [_t('paymentETHPage.singFail'), _t('common.passwordIncorrect')] as const
  const password = await page.passwordOf(wallet, _t('paymentETHPage.inputPassword'), whatIsSigned, ...wrong)
  if (password === null) return

  page.showActivityToast(_t('paymentETHPage.signingTx'))
  await page.pause(200) // deriving the key stops the screen: the toast must be drawn before
  if (isOpen()) return sign(wallet, password)
  page.hideActivityToast()
}
