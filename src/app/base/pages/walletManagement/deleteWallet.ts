import { _t, RedEvave, StoreMgr } from '@core/globals'
import type { WalletType } from '@nk/blockchain/chain/registry'
import { hangingOn } from '@nk/blockchain/wallet/holding'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { TextKey } from '../../texts'
import type { Page } from '../../ui/BasePage'
import { whyFailed } from '../../ui/whyFailed'
import { lossesIn } from '../coinManagement/openEnds'

export const DELETED_WALLET = 'DeletedWallet'

/** What brings a deleted wallet back. */
export const waysBack = {
  HD: 'manageWalletPage.deleteAttention',
  Cold: 'manageWalletPage.willDeleteWalletMsgCS',
  DUD: 'manageWalletPage.willDeleteWalletMsgDUD',
  OB: 'manageWalletPage.willDeleteWalletMsgOB',
  MultisigAccount: 'MultisigEToken.willDeleteWallet',
} as const satisfies Record<WalletType, TextKey>

/** What the way back doesn't bring. */
export async function lossesWith({ HoldingChainCoin }: WalletAccount): Promise<string[]> {
  await StoreMgr.readHistories()
  return lossesIn(hangingOn(HoldingChainCoin))
}

/** Rejects with the failure, of which the user knows by then. */
export async function deleteWallet(page: Page, wallet: WalletAccount): Promise<void> {
  page.showActivityToast(_t('manageWalletPage.deleteButton'))
  await page.pause(50)
  try {
    await RedEvave.WalletMgr.deleteWalletAccount(wallet)
  } catch (error) {
    page.showAlert(_t('common.error'), whyFailed(error))
    throw error
  } finally {
    page.hideActivityToast()
  }
}

/** For a forgotten PIN of a wallet without a password. Stays pending when the user keeps the wallet. */
export async function deleteLocked(page: Page, wallet: WalletAccount): Promise<never> {
  const message = [_t('settingPage.noPinNoWallet'), _t(waysBack[wallet.WalletType]), ...(await lossesWith(wallet))]
  await new Promise<void>((onPress) =>
    page.showAlert(
      _t('manageWalletPage.willDeleteWallet'),
      message.join('\n'),
      { text: _t('common.cancel'), style: 'cancel' },
      { text: _t('manageWalletPage.deleteButton'), style: 'destructive', onPress },
    ),
  )
  await deleteWallet(page, wallet)
  return Promise.reject(DELETED_WALLET)
}
