import { _t, Android, DUDWallet } from '@core/globals'
import type { CardListener } from '@nk/blockchain/card/reader'
import type { Page } from './BasePage'
import { whyFailed } from './whyFailed'

/** Alerts after a failed read, by report. Each text has a second one with "Msg" behind it. */
const alerts = {
  InvalidCardData: 'requestNFCSignPage.scanInvalidData',
  InvalidServerData: 'requestNFCSignPage.scanInvalidData',
  IncorrectPassword: 'requestNFCSignPage.passwordError',
  ConnectionError: 'bindZEVaduWalletPage.connectionError',
  NotAimWalletID: 'bindZEVaduWalletPage.notAimWalletID',
} as const
const isAlert = (message: string): message is keyof typeof alerts => Object.hasOwn(alerts, message)

/**
 * Reads a key card. Resolves with what it asked for, while the busy toast stays; with null after a cancellation, or a
 * failure that the user has read.
 */
export function readCard<T>(
  page: Page,
  result: 'GetCardWalletInfo' | 'GetCardData' | 'CardWalletPwCorrect',
  busy: string,
  start: (reader: NonNullable<typeof DUDWallet>, listener: CardListener) => void,
): Promise<T | null> {
  return new Promise((resolve) => {
    const reader = DUDWallet
    if (!reader) return resolve(null)
    const end = () => {
      page.hideActivityToast()
      resolve(null)
    }
    const cancel = () =>
      page.runDelay(() => {
        reader.stopReadingNFCCardWallet()
        end()
      }, 50)
    // iPhones show a sheet of their own
    if (Android) page.showActivityToast(busy, cancel)

    start(reader, ({ error, message, data }) => {
      if (!error) {
        if (message === result) return resolve(data as T)
        if (message !== 'StartConnectServer' && message !== 'StartAnalysisCardInfo') return end()
        return page.showActivityToast(_t('requestNFCSignPage.analysisZEVaduInfo'))
      }
      if (message === 'ConnectionTimeout') {
        page.runDelay(() => page.showActivityToast(_t('common.timeout')), 100)
        return void page.runDelay(end, 2100)
      }
      end()
      if (isAlert(message)) page.showAlert(_t(alerts[message]), _t(`${alerts[message]}Msg`), { text: 'OK' })
      else if (message !== 'UserCancel') page.showAlert(_t('requestNFCSignPage.readCardError'), whyFailed(message))
    })
  })
}
