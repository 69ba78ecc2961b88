import { type Fields, fieldsOf, isFields, rowsOf, textOf } from '@core/fields'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { CSWallet } from '@nk/blockchain/wallet/CSWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { bindV1, bindV2, deviceModel, type WalletToBind } from './bind'
import type { Message, ParsedMessage } from './coder'
import { rebuildV1, writerV1 } from './coldV1'
import { keyImage, rebuildV2, writerV2, writerV3 } from './coldV2'
import { families, writeFrames } from './frame'
import { decoy, readEnvelope } from './payload'
import type { Coin, Envelope, Output, Payment, Prices, Writer } from './payload'
import { COLD_FUNCTION as F } from './protocol'
import { partnerMessages, type PendingPayment, type SharedCoin } from './sharedAddress'

const codecs = new Map([
  [1, { family: families.cold1, writer: writerV1, rebuild: rebuildV1 }],
  [2, { family: families.cold2, writer: writerV2, rebuild: rebuildV2 }],
  [3, { family: families.cold3, writer: writerV3, rebuild: rebuildV2 }],
])

/** No pages where there is no such version, or where it has no such message. */
function pages(
  version: number,
  write: (writer: Writer) => Envelope | null | undefined,
  options?: Parameters<typeof writeFrames>[2],
): string[] {
  const codec = codecs.get(version)
  const message = codec && write(codec.writer)
  return message ? writeFrames(codec.family, JSON.stringify(message), options) : []
}

/** Only version 3 has the messages between partners. They name no wallet. */
const partnerPages = (version: number, write: () => Envelope | null) => (version === 3 ? pages(version, write) : [])

/** What a device asks of the phone or tells it, besides its wallet and its signatures. */
const services = {
  [F.OTA_CHECK]: (data: unknown) => ({
    WalletModel: deviceModel(fieldsOf(data)),
    WalletOtaAP: textOf(fieldsOf(data).ap) || undefined,
  }),
  [F.VERIFY_REQUEST]: (data: unknown) => ({ VerifyCode: { VerifyCode: textOf(data) } }),
  [F.REQUEST_DECOYS]: (data: unknown) => ({ MixinNumber: Number(fieldsOf(data).mixinNum) }),
  [F.RESPONSE_KEY_IMAGES]: (data: unknown) => ({ Utxos: rowsOf(data).map(keyImage) }),
}
export type DeviceService = ReturnType<(typeof services)[keyof typeof services]> & {
  readonly WalletType: 'Cold'
  readonly qrCodeVersion: number
}

async function bind(version: number, data: unknown): Promise<WalletToBind> {
  if (!isFields(data)) throw new Error('Not wallet info data')
  return version === 1 ? bindV1(data) : bindV2(data, version)
}

/** The version that a wallet's device speaks. */
export const codeVersionOf = (wallet: WalletAccount | null): number =>
  wallet instanceof CSWallet ? wallet.QRCodeVersion : 1

/** False where the coin's device can't be asked to pay with it. Partners sign by other messages. */
export function isPayable({ BelongToWallet: wallet, hasPartners, TxType }: BlockChainCoin): boolean {
  return !(wallet instanceof CSWallet) || hasPartners || !!codecs.get(wallet.QRCodeVersion)?.writer.signs(TxType)
}

/** Messages to and from an offline device, in the version of the codec that it speaks. */
export const csWalletQRCoder = {
  encodeCoinBalance: (version: number, coin: Coin) =>
    pages(version, (writer) => writer.balance(coin), { walletID: coin.WalletID ?? '' }),

  /** @param context what the transaction's `contextForSigner` gave */
  encodeTransactionSignedRequest: (version: number, payment: Payment, context: object = {}) =>
    pages(version, (writer) => writer.signRequest(payment, context), { walletID: payment.WalletID ?? '' }),

  encodeRecommendedGasPrices: (version: number, chain: string, prices: Prices) =>
    pages(version, (writer) => writer.gasPrices(chain, prices)),

  addXRC20ContractToken: (version: number, token: Coin) => pages(version, (writer) => writer.token(token)),

  /**
   * On one page: the next one comes after a second.
   *
   * @param timezoneOffset UTC minus local time, in minutes
   */
  encodeTimeStamp: (version: number, timestamp: number, timezoneOffset: number, timeZoneName: string) =>
    pages(
      version,
      () => (timestamp ? { function: F.TIMESTAMP, data: { timestamp, timezoneOffset, timeZoneName } } : null),
      { onePage: true },
    ),

  encodeCSWalletVerifyResponseCode: (version: number, response: unknown) =>
    pages(version, (writer) => writer.verifyResponse?.(response), { onePage: true }),

  encodeXMRMixinUtxo: (version: number, decoys: readonly Output[]) =>
    pages(version, () => ({ function: F.RESPONSE_DECOYS, data: decoys.map(decoy) })),

  encodeXMRUtxos(version: number, walletID: string, outputs: readonly Output[]) {
    const data = outputs.map(({ OutIndex, TransactionPublicKey }) => ({
      index: OutIndex,
      txPubKey: TransactionPublicKey,
    }))
    return pages(version, () => ({ function: F.REQUEST_KEY_IMAGES, data }), { walletID })
  },

  encodeMessageSignRequest: (
    version: number,
    walletID: string,
    chain: string,
    hash: string,
    contract?: string | null,
  ) => pages(version, (writer) => writer.hashRequest(chain, hash, contract), { walletID }),

  encodeMultiSigShareRequest: (version: number, coin: SharedCoin) =>
    partnerPages(version, () => partnerMessages.share(coin)),
  encodeMultiSigUnSignRequest: (version: number, payment: PendingPayment) =>
    partnerPages(version, () => partnerMessages.request(payment)),
  encodeMultiSigSignedRequest: (version: number, answer: object) =>
    partnerPages(version, () => partnerMessages.answer(answer)),

  parseData({ version, walletType, walletID, rawStr }: Message): ParsedMessage | null {
    const codec = walletType === 'Cold' || walletType === 'HD' ? codecs.get(version) : undefined
    const envelope = readEnvelope(rawStr)
    if (!codec || !envelope) return null
    const { data } = envelope
    const owner: Fields =
      walletID && isFields(data) && !data.walletID ? { data: { ...data, walletID, walletType: 'Cold' } } : {}
    return codec.rebuild({ ...envelope, ...(walletID && { walletID }), ...owner, version, walletType: 'Cold' })
  },

  localizationCSWalletQRCode(message: ParsedMessage): Promise<WalletToBind | DeviceService> | null {
    const { walletType, version, function: name, data } = message
    if (walletType !== 'Cold' || !codecs.has(version)) return null
    if (name === F.WALLET) return bind(version, data)
    const read = version > 1 ? Object.entries(services).find(([known]) => known === name)?.[1] : undefined
    return read ? Promise.resolve({ ...read(data), WalletType: 'Cold', qrCodeVersion: version }) : null
  },
}
