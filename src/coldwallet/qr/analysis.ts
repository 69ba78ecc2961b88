import { KepDCExchangeQRManager } from '@function_module/dcExchange/KepDCExchangeQRManager'
import { languageOfMnemonic } from '@nk/blockchain/wallet/mnemonic'
import { NorvikQRCoder } from './coder'
import { QRPaymentManager } from './QRPaymentManager'

export const QRCodeType = {
  Unknown: 'UnknownQRCodeType',
  NorvikFormatQR: 'NorvikQRCode',
  NorvikPayment: 'NorvikQRPaymentCode',
  DCExchange: 'DCExchangeQRCode',
  MnemonicQR: 'MnemonicQECode',
  QRReceiptCode: 'QRReceiptCode',
  QRURCode: 'QRURCode',
} as const
export type QRCodeType = (typeof QRCodeType)[keyof typeof QRCodeType]

/** Says what kind of code a scanned text is, and holds what reads it. */
export class QRScanManager {
  readonly nkQRCoder = new NorvikQRCoder()
  readonly PaymentQRManager = new QRPaymentManager()
  readonly REZoQRManager = new KepDCExchangeQRManager()

  /** The first kind that takes the text decides. */
  analysisQRCodeType(text: string | null | undefined): QRCodeType {
    if (!text) return QRCodeType.Unknown
    if (this.nkQRCoder.isNorvikQRCode(text)) return QRCodeType.NorvikFormatQR
    if (this.REZoQRManager.isREZoQRCode(text)) return QRCodeType.DCExchange
    if (this.PaymentQRManager.isQRPaymentQRCode(text)) return QRCodeType.NorvikPayment
    if (this.isMnemonicString(text)) return QRCodeType.MnemonicQR
    if (this.isURString(text)) return QRCodeType.QRURCode
    return QRCodeType.Unknown
  }

  isMnemonicString(text: string): boolean {
    return languageOfMnemonic(text) !== null
  }

  isURString(text: unknown): boolean {
    return typeof text === 'string' && /^ur:/i.test(text)
  }
}
