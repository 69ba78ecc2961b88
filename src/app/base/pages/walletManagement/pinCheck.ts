import { _t } from '@core/globals'
import { loadKeyCode } from '@core/keyCode'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { Page } from '../../ui/BasePage'
import { type PinCodePad, type PinPadOptions, RESULT } from '../../ui/PinCodeView'
import { whyFailed } from '../../ui/whyFailed'

/**
 * The wallet's password takes the place of a forgotten PIN. Other kinds have none: they can only be deleted and bound
 * anew.
 */
async function forgetPin(page: Page, wallet: WalletAccount): Promise<void> {
  if (wallet.WalletType !== 'HD') return (await import('./deleteWallet')).deleteLocked(page, wallet)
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
