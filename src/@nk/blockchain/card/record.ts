import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { AppConfig } from '@core/globals'
import { Tools } from '@core/tools'
import { normalizeMnemonic } from '../wallet/mnemonic'

// A card wallet's secret has three holders. The card keeps Key0 under the mnemonic, the card server keeps the mnemonic
// under the card password (Key1), and the user knows Key1. The seed is that of the mnemonic with Key0.

/** What stands on a card in clear. An empty card has its number alone. */
export interface CardInfo {
  readonly CardID: string | null
  readonly WalletID: string | null
  readonly EncryptData: string | null
}
export interface WalletCardInfo extends CardInfo {
  readonly CardID: string
  readonly WalletID: string
  readonly EncryptData: string
}

export interface CardPayload {
  readonly Key0: string
  /** The symbols of the coins that the card carries. */
  readonly SupportToken: readonly string[]
}

/** What the card server keeps of a card. */
export interface ServerData {
  readonly Key1Hash: string
  readonly EncryptMnemonic: string
  readonly MnemonicHash: string
  readonly NFCID: string | null
  readonly CardID: string
  /** 1: the card's first owner must choose a new password. */
  readonly NeedResetPw: 0 | 1
  readonly Index: string
  readonly Key0Hash: string
  readonly EncryptKey0: string
}

// The labels are part of the card format: with another one, no card that exists could be opened

const hash = (label: string, text: string) => bytesToHex(sha256(utf8ToBytes(`key card ${label}\n${text}`)))

/** Ids that begin with another sign than "0" are those of test networks. */
export const cardMessageToWalletID = (EncryptData: string): string => `0${hash('wallet id', EncryptData).slice(0, 23)}`
export const cardMessageToIndex = (EncryptData: string): string => hash('index', EncryptData)
// Six digits are quickly tried out, so these two are stretched
export const userPwToCheckHash = (Key1: string): string => Tools.stretchedText(Key1, 'key card password check')
export const userPwToEncryptHash = (Key1: string): string => Tools.stretchedText(Key1, 'key card password cipher')
export const mnemonicToCheckHash = (words: string): string => hash('mnemonic check', normalizeMnemonic(words))
export const mnemonicToEncryptHash = (words: string): string => hash('mnemonic cipher', normalizeMnemonic(words))
export const Key0ToCheckHash = (Key0: string): string => hash('key0 check', Key0)
export const key0ToAccountPassword = (Key0: string): string => hash('passphrase', Key0)

export const isKey1PasswordValid = (Key1: string): boolean => /^\d{6}$/.test(Key1)

/** A number that the record can hold, of one of the build's series. A build that names none takes all. */
export function isAppSupportCardID(CardID: string | null): CardID is string {
  const series = AppConfig.supportCardIDPrefix
  return /^[^|]{7,64}$/.test(CardID ?? '') && (series.length === 0 || series.includes(CardID!.slice(0, 2)))
}

/** Each call enciphers anew, and so gives another wallet id and another index. */
export function makeWalletData(
  Mnemonic: string,
  Key0: string,
  Key1: string,
  NFCID: string | null,
  CardID: string,
  SupportToken: readonly string[],
  NeedResetPw = false,
): { serverData: ServerData; cardString: string; walletID: string } {
  const payload = JSON.stringify({ Version: 1, Key0, SupportToken })
  const EncryptData = Tools.AESEncrypt(payload, hexToBytes(mnemonicToEncryptHash(Mnemonic)))
  const walletID = cardMessageToWalletID(EncryptData)
  const serverData: ServerData = {
    Key1Hash: userPwToCheckHash(Key1),
    EncryptMnemonic: Tools.AESEncrypt(Mnemonic, hexToBytes(userPwToEncryptHash(Key1))),
    MnemonicHash: mnemonicToCheckHash(Mnemonic),
    NFCID,
    CardID,
    NeedResetPw: NeedResetPw ? 1 : 0,
    Index: cardMessageToIndex(EncryptData),
    Key0Hash: Key0ToCheckHash(Key0),
    EncryptKey0: EncryptData,
  }
  return { serverData, cardString: [CardID, walletID, EncryptData].join('|'), walletID }
}

export function cardStringToInfo(text: string): CardInfo {
  const [CardID = '', WalletID, ...rest] = text.split('|')
  const isTooShort = WalletID === undefined && CardID.length <= 6
  return {
    CardID: (!isTooShort && CardID) || null,
    WalletID: (rest.length > 0 && WalletID) || null,
    EncryptData: rest.join('|') || null,
  }
}

export const isEmptyCard = ({ WalletID, EncryptData }: CardInfo): boolean => !WalletID && !EncryptData

/** False also for a record that is damaged or forged. */
export const holdsWallet = (info: CardInfo): info is WalletCardInfo =>
  !!info.CardID && !!info.EncryptData && cardMessageToWalletID(info.EncryptData) === info.WalletID

/** Empty under a wrong password. */
export const openMnemonic = (EncryptMnemonic: string, Key1: string): string =>
  Tools.AESDecrypt(EncryptMnemonic, hexToBytes(userPwToEncryptHash(Key1)))

/** Null under other words. */
export function openPayload(EncryptData: string, Mnemonic: string): CardPayload | null {
  const text = Tools.AESDecrypt(EncryptData, hexToBytes(mnemonicToEncryptHash(Mnemonic)))
  const { Key0, SupportToken } = Tools.JSONParse<Record<string, unknown>>(text) ?? {}
  if (typeof Key0 !== 'string' || !Key0) return null
  return { Key0, SupportToken: Array.isArray(SupportToken) ? SupportToken.map(String) : [] }
}
