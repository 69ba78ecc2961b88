import { _t, AppSetting, RedEvave, StoreMgr } from '@core/globals'
import { loadKeyCode } from '@nk/blockchain/chain/keyCode'
import type { WalletType } from '@nk/blockchain/chain/registry'
import { hangingOn } from '@nk/blockchain/wallet/holding'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { TextKey } from '../../texts'
import type { Page } from '../../ui/BasePage'
import { type PinCodePad, type PinPadOptions, RESULT } from '../../ui/PinCodeView'
import { lossesIn } from '../coinManagement/openEnds'
import { whyFailed } from '../../ui/whyFailed'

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

/**
 * Whoever has the wallet's password needs no PIN. Other kinds have none: they can only be deleted and bound anew.
 * Stays pending when the user keeps such a wallet.
 */
async function forgetPin(page: Page, wallet: WalletAccount): Promise<void> {
  if (wallet.WalletType !== 'HD') {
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
    const DeletedLocked = [...AppSetting.setting.DeletedLocked, wallet.Name]
    AppSetting.setAppSetting({ DeletedLocked, DeletedLockedAt: Date.now() })
    return Promise.reject(DELETED_WALLET)
  }
  await wallet.verifyWalletAccountPassword()
  await wallet.removePinCode().catch((error: unknown) => {
    page.showAlert(whyFailed(error))
    throw error
  })
  await page.pause(200)
  page.showAlert(_t('settingPage.removePinCodeSuccess'))
}

/** Resolves once the wallet may be shown: its PIN was given, or removed. Never settles when the pad is opened anew. */
export function checkPin(
  page: Page,
  pad: PinCodePad,
  wallet: WalletAccount,
  options: PinPadOptions = {},
): Promise<void> {
  const check = new Promise<void>((resolve, reject) => {
    const verify = async (pin: string) => {
      await loadKeyCode() // right after the start a quick user is there before it
      if (wallet.verifyPinCode(pin)) resolve()
      else page.showAlert(_t('settingPage.pinCodeVerifyFail'))
    }
    const callback: PinPadOptions['callback'] = (result, pin = '') => {
      if (result === RESULT.PINCODEVIEW_CANCEL) reject('User cancel')
      else if (result === RESULT.PINCODEVIEW_FORGET) forgetPin(page, wallet).then(resolve, reject)
      else void verify(pin).catch((error: unknown) => page.showAlert(_t('common.error'), whyFailed(error)))
    }
    pad.showInputPinCodeView({ showForgetBtn: true, maskCancel: true, ...options, callback })
  })
  return check.finally(() => pad.hideInputPinCodeView())
}
