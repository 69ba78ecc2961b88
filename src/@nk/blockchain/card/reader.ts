import { _t, passwordPrompt } from '@core/globals'
import { SECOND } from '@core/spans'
import { pause, PROMISE_TIMEOUT, reasonOf, Tools } from '@core/tools'
import { RefusedError } from '../model'
import { languageOfMnemonic } from '../wallet/mnemonic'
import { type Detection, isGivenUp, isUnreadable, NFCManager } from './nfcManager'
import {
  type CardInfo,
  cardMessageToIndex,
  type CardPayload,
  cardStringToInfo,
  holdsWallet,
  isAppSupportCardID,
  isEmptyCard,
  openMnemonic,
  openPayload,
  userPwToCheckHash,
  type WalletCardInfo,
} from './record'
import { type CardRecord, checkNFCIDLegalFromServer, getMDataFromServer, NO_RECORD } from './server'

/** What a read of a key card reports on its way. */
export type ReadingNFCMessage =
  | 'InvalidCardData'
  | 'InvalidServerData'
  | 'IncorrectPassword'
  | 'NotAimWalletID'
  | 'ConnectionError'
  | 'ConnectionTimeout'
  | 'UserCancel'
  | 'StartConnectServer'
  | 'StartAnalysisCardInfo'
  | 'LegalEmptyCard'
  | 'CardWalletPwCorrect'
  | 'GetCardData'
  | 'GetCardWalletInfo'

export interface CardReport {
  readonly error: boolean
  /** One of the names above, or the text of another error. */
  readonly message: ReadingNFCMessage | (string & {})
  readonly data?: unknown
}
export type CardListener = (report: CardReport) => void

/** The card's wallet, once its password has opened it. It lives in memory while a page needs it. */
export interface WalletCardCore extends CardPayload {
  readonly WalletID: string
  readonly CardID: string
  readonly NFCID: string | null
  /** Of its record on the server. */
  readonly Index: string
  readonly Mnemonic: string
  /** The card password, as typed. */
  readonly Key1: string
  readonly NeedResetPw: boolean
}

const PROMPT_DELAY = 300 // the phone's own sheet has gone by then
/** The user holds the card meanwhile. */
const SERVER_LIMIT = 16 * SECOND

const good = (message: ReadingNFCMessage, data?: unknown): CardReport => ({ error: false, message, data })
const bad = (message: CardReport['message'], data?: unknown): CardReport => ({ error: true, message, data })

function invalid(data: unknown): CardReport {
  NFCManager.setAlertMessage(_t('bindZEVaduWalletPage.scanInvalidDataMsg'), false)
  return bad('InvalidCardData', data)
}

function failedRequest(error: unknown): CardReport {
  if (error === PROMISE_TIMEOUT) return bad('ConnectionTimeout')
  return reasonOf(error) === NO_RECORD ? bad('IncorrectPassword') : bad('ConnectionError', reasonOf(error))
}

/** How far a read goes: the card alone, also its password, or all the way to its wallet. */
type Depth = 'record' | 'password' | 'wallet'

/** The one read whose results count. A read that was stopped or replaced finds another here, and stays silent. */
let running: CardRead | null = null

class CardRead {
  constructor(
    private readonly depth: Depth,
    private readonly aimWalletID: string | null,
    private readonly listener: CardListener,
  ) {}

  /** Exactly one final report. */
  async finish(detection: Detection): Promise<void> {
    const result = this.read(detection).catch((error: unknown) => bad(reasonOf(error)))
    NFCManager.stopNDEFAction() // after the first checks, whose message the phone's sheet still shows
    const report = await result
    if (!report || running !== this) return
    running = null
    this.listener(report)
  }

  private async read({ NFCID, text, failure }: Detection): Promise<CardReport | null> {
    if (isGivenUp(failure)) return bad('UserCancel')
    if (NFCID === 'error') return isUnreadable(failure) ? invalid('') : bad(reasonOf(failure))
    const info = cardStringToInfo(text)
    if (!isAppSupportCardID(info.CardID)) return invalid(text)
    if (isEmptyCard(info) && NFCID && this.depth !== 'record') return checkEmptyCard(NFCID, info.CardID, info)
    if (!holdsWallet(info)) return invalid(info)
    if (this.depth === 'record') return good('GetCardData', info)
    if (this.aimWalletID && this.aimWalletID !== info.WalletID) return bad('NotAimWalletID', info)
    return this.unlock(info, NFCID)
  }

  private async unlock(info: WalletCardInfo, NFCID: string): Promise<CardReport | null> {
    this.listener(good('StartConnectServer'))
    await pause(PROMPT_DELAY)
    if (running !== this) return null
    const Key1 = await askForCardPassword()
    if (Key1 === null) return bad('UserCancel')
    await pause(100) // stretching stops the screen: the prompt must be on its way out
    if (running !== this) return null
    let record: CardRecord
    try {
      const asked = getMDataFromServer(cardMessageToIndex(info.EncryptData), userPwToCheckHash(Key1))
      record = await Tools.timeoutForPromise(asked, SERVER_LIMIT)
    } catch (error) {
      return failedRequest(error)
    }
    if (running !== this) return null
    if (this.depth === 'password') return good('CardWalletPwCorrect', info)
    if (record.Index !== cardMessageToIndex(info.EncryptData) || !record.Key1Hash || !record.EncryptMnemonic)
      return bad('InvalidServerData', record)
    this.listener(good('StartAnalysisCardInfo'))
    return decode(info, NFCID, record, Key1)
  }
}

function checkEmptyCard(NFCID: string, CardID: string, info: CardInfo): Promise<CardReport> {
  return Tools.timeoutForPromise(checkNFCIDLegalFromServer(NFCID, CardID), SERVER_LIMIT).then(
    () => good('LegalEmptyCard', info),
    (error: unknown) => (error instanceof RefusedError ? invalid(CardID) : failedRequest(error)),
  )
}

/** Null when the user cancels. */
function askForCardPassword(): Promise<string | null> {
  const [title, message] = [_t('requestNFCSignPage.inputPassword'), _t('requestNFCSignPage.inputPasswordMsg')]
  const field = { placeholder: _t('requestNFCSignPage.passwordHolder'), isNumeric: true }
  return passwordPrompt(title, message, field).catch(() => null)
}

function decode(info: WalletCardInfo, NFCID: string, record: CardRecord, Key1: string): CardReport {
  const Mnemonic = openMnemonic(record.EncryptMnemonic, Key1)
  if (!Mnemonic) return bad('IncorrectPassword')
  if (!languageOfMnemonic(Mnemonic)) return bad('InvalidServerData')
  const payload = openPayload(info.EncryptData, Mnemonic)
  if (!payload) return bad('InvalidCardData')
  const [{ WalletID, CardID }, { Index, NeedResetPw }] = [info, record]
  const core: WalletCardCore = {
    WalletID,
    CardID,
    NFCID: NFCID || null,
    Index,
    Mnemonic,
    Key1,
    NeedResetPw,
    ...payload,
  }
  return good('GetCardWalletInfo', core)
}

function start(depth: Depth, aimWalletID: string | null, listener: CardListener): void {
  const read = (running = new CardRead(depth, aimWalletID, listener))
  NFCManager.startDetection((detection) => void read.finish(detection))
}

/** Card, password and server. Ends with `GetCardWalletInfo`. Without an id, any card will do. */
export const startReadNFCCardWallet = (walletID: string | null, listener: CardListener): void =>
  start('wallet', walletID, listener)

/** Only asks whether the user knows the card's password. Ends with `CardWalletPwCorrect`. */
export const startVerifyNFCCardPassword = (walletID: string | null, listener: CardListener): void =>
  start('password', walletID, listener)

/** The card alone, without password and server. Ends with `GetCardData`. */
export const startReadNFCCardData = (listener: CardListener): void => start('record', null, listener)

export function stopReadingNFCCardWallet(): void {
  running = null
  NFCManager.stopDetection()
}
