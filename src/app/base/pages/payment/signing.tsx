import { _t, Alert, RNBiometricsManager } from '@core/globals'
import type { WalletType } from '@nk/blockchain/chain/registry'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { NavBarPage, type Page } from '../../ui/BasePage'

/** Forms of one family share the wording of their messages. */
export type FormTexts = 'paymentETHPage' | 'paymentBTCPage' | 'paymentXRPPage'

type Ways = Partial<Record<WalletType, (wallet: WalletAccount) => unknown>>

/** Who signs depends on the wallet's kind alone. A kind without a way does nothing. */
export function signByWalletKind(wallet: WalletAccount | null, ways: Ways, texts: FormTexts = 'paymentETHPage'): void {
  if (wallet) ways[wallet.WalletType]?.(wallet)
  else Alert(_t(`${texts}.notLocalWallet`), _t(`${texts}.notLocalWalletMsg`))
}

/** Signs, then opens the page that sends. A wrong password shows here. */
export async function signAndSend(
  page: Page,
  wallet: HDWallet,
  transaction: BlockchainTransaction,
  password: string,
  texts: FormTexts = 'paymentETHPage',
): Promise<void> {
  const pause = (ms: number) => new Promise<void>((resolve) => page.runDelay(resolve, ms))
  page.showActivityToast(_t(`${texts}.signingTx`))
  await pause(200) // deriving the key stops the screen: the toast must be drawn before
  try {
    await wallet.signTransaction(transaction, password)
  } catch (error) {
    page.hideActivityToast()
    await pause(100)
    return page.showAlert(_t(`${texts}.singFail`), `${_t(`${texts}.signFailMsg`)}: ${reasonOf(error)}`)
  }
  page.hideActivityToast()
  await pause(200)
  page.pushPage('sendTransaction', { Transaction: transaction })
}

export const reasonOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

/** The base of every page that signs. */
export class NfcSignedBasePage<P = object, S = object> extends NavBarPage<P, S> {
  protected pause(ms: number): Promise<void> {
    return new Promise((resolve) => this.runDelay(resolve, ms))
  }
}

/** Adds the way of software wallets: their password, from the phone's biometric check or typed. */
export class PaymentBiometricsPage<P = object, S = object> extends NfcSignedBasePage<P, S> {
  protected readonly texts: FormTexts = 'paymentETHPage'

  async tryHDSignWithInputPassword(wallet: HDWallet, transaction: BlockchainTransaction): Promise<void> {
    if (!wallet.BiometricsPay) return this.inputPasswordPrompt(wallet, transaction)
    this.showActivityToast(_t('biometricsPage.verify'))
    const entry = await RNBiometricsManager.decryptWithBiometrics(wallet.WalletID).catch(() => null)
    if (entry) return this.trySignTransaction(wallet, transaction, entry.password)
    return this.inputPasswordPrompt(wallet, transaction)
  }

  async inputPasswordPrompt(wallet: HDWallet, transaction: BlockchainTransaction): Promise<void> {
    const title = _t(`${this.texts}.inputPassword`)
    const password = await this.passwordPrompt(title, _t(`${this.texts}.inputPasswordMsg`)).catch(() => null)
    if (password === null) this.hideActivityToast()
    else await this.trySignTransaction(wallet, transaction, password)
  }

  /** What follows the password. Forms that pay into an exchange attach their order here. */
  trySignTransaction(wallet: HDWallet, transaction: BlockchainTransaction, password: string): Promise<void> {
    return signAndSend(this, wallet, transaction, password, this.texts)
  }
}
