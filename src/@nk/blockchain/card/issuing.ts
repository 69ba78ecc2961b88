import { _t, AppConfig } from '@core/globals'
import { reasonOf, Tools } from '@core/tools'
import { RefusedError, UncertainError } from '../model'
import type { WalletCardCore } from './reader'
import {
  cardStringToInfo,
  holdsWallet,
  isAppSupportCardID,
  makeWalletData,
  mnemonicToCheckHash,
  openPayload,
  userPwToCheckHash,
} from './record'
import {
  askCardServer,
  checkNFCIDLegalFromServer,
  checkOutCardIDFromServer,
  getMDataFromServer,
  ILLEGAL_TAG,
  NO_RECORD,
} from './server'
import { CardWalletProtocol } from './tokens'

// What changes a card or its record on the server

interface ReadTag {
  readonly nfcID: string
  readonly text: string
}

/** Why a card gets no wallet. Each reason has a text. */
export class CardRefusal extends Error {
  constructor(readonly reason: 'illegalCard' | 'someInfoHadInCard2' | 'differentCardWithPrepare' | 'passwordError') {
    super(_t(`createDUDWalletPage.${reason}`))
  }
}

/** The server's copy of what a lost card held. */
export async function recoverKey0FromServer(mnemonicHash: string, key1Hash: string): Promise<{ EncryptKey0: string }> {
  if (!mnemonicHash || !key1Hash) throw new Error('Empty Input')
  try {
    return await askCardServer((server, callback) => server.recoverCardWalletInfo(mnemonicHash, key1Hash, callback))
  } catch (error) {
    throw reasonOf(error) === NO_RECORD ? new CardRefusal('passwordError') : error
  }
}

/** A wallet on its way onto a card. The server gets its record first: without one, the card would open nothing. */
export class NewCardWallet {
  private Key0 = Tools.genPassword(12)
  /** Of the lost card: one of another series may not list them all. */
  private coins: readonly string[] = []
  /** The card whose record the server holds, and the text that is to stand on it. */
  registered: { readonly NFCID: string; readonly CardID: string; readonly CardData: string } | null = null

  constructor(
    readonly Mnemonic: string,
    private readonly isRecover: boolean,
  ) {}

  /** With the lost card's Key0, the new card has the same addresses, and it knows the same coins. */
  async recoverKey0(Key1: string): Promise<void> {
    const { EncryptKey0 } = await recoverKey0FromServer(mnemonicToCheckHash(this.Mnemonic), userPwToCheckHash(Key1))
    const payload = openPayload(EncryptKey0, this.Mnemonic)
    if (!payload) throw new CardRefusal('passwordError')
    this.Key0 = payload.Key0
    this.coins = payload.SupportToken
  }

  /** Gives the number of a genuine card without a wallet. */
  async checkCard({ nfcID, text }: ReadTag): Promise<string> {
    const { CardID, WalletID } = cardStringToInfo(text)
    if (!nfcID || !isAppSupportCardID(CardID)) throw new CardRefusal('illegalCard')
    await checkNFCIDLegalFromServer(nfcID, CardID).catch((error: unknown) => {
      throw error instanceof RefusedError ? new CardRefusal('illegalCard') : error
    })
    if (WalletID) throw new CardRefusal('someInfoHadInCard2')
    return CardID
  }

  /** Gives the text for the card. */
  async register(NFCID: string, CardID: string, Key1: string): Promise<string> {
    const coins = [...new Set([...CardWalletProtocol.supportTokenListForCardID(CardID), ...this.coins])]
    const made = makeWalletData(this.Mnemonic, this.Key0, Key1, NFCID, CardID, coins, !this.isRecover)
    await askCardServer((server, callback) => server.registerNewCardWalletInfo(made.serverData, callback))
    this.registered = { NFCID, CardID, CardData: made.cardString }
    return made.cardString
  }

  /** After a failed write: the same text again, for the same card, unless that has got another wallet meanwhile. */
  textToRepeat({ nfcID, text }: ReadTag): string {
    if (nfcID !== this.registered?.NFCID) throw new CardRefusal('differentCardWithPrepare')
    const { CardData } = this.registered
    if (text !== CardData && holdsWallet(cardStringToInfo(text))) throw new CardRefusal('someInfoHadInCard2')
    return CardData
  }
}

/** Nobody can reset a card's password: the user must not throw away the one that it has. */
export class UnclearPassword extends UncertainError {
  constructor(cause: unknown) {
    super(_t('changeCardWalletPage.keepAll'), { cause })
  }
}

/** Only the server's record changes. The card keeps its text, and with it its index. */
export async function changeCardPassword(card: WalletCardCore, Key1: string): Promise<WalletCardCore> {
  const { Mnemonic, Key0, NFCID, CardID, SupportToken, Index } = card
  const record = { ...makeWalletData(Mnemonic, Key0, Key1, NFCID, CardID, SupportToken).serverData, Index }
  const oldPsk = userPwToCheckHash(card.Key1)
  try {
    await askCardServer((server, callback) => server.updateCardWalletInfo(record, oldPsk, callback))
  } catch (error) {
    // The answer may have been lost, and a server that reports an error may have set the password all the same. Null:
    // not known
    const isSet = await getMDataFromServer(Index, record.Key1Hash).then(
      ({ NeedResetPw }) => !NeedResetPw,
      (cause: unknown) => (reasonOf(cause) === NO_RECORD ? false : null),
    )
    const isRefused = isSet === false && error instanceof RefusedError && reasonOf(error) !== NO_RECORD
    if (!isSet) throw isRefused ? error : new UnclearPassword(error)
  }
  return { ...card, Key1, NeedResetPw: false }
}

export type BlankCardFinding = 'illegalCard' | 'hadIllegalData' | 'hadWalletInfo' | 'legalEmptyCard'

/** The number that an erased card gets back, or what speaks against writing it. */
export async function numberToRestore({ nfcID, text }: ReadTag): Promise<{ number: string } | BlankCardFinding> {
  const number = await checkOutCardIDFromServer(nfcID).catch((error: unknown) => {
    if (reasonOf(error) !== ILLEGAL_TAG) throw error
    return null
  })
  if (!isAppSupportCardID(number)) return 'illegalCard'
  const isForced = AppConfig.forceRecoverCardAll || AppConfig.forceRecoverCardPrefix.includes(number.slice(0, 2))
  if (isForced || !text) return { number }
  const { CardID, WalletID, EncryptData } = cardStringToInfo(text)
  if (!isAppSupportCardID(CardID)) return 'illegalCard'
  if (CardID !== number) return 'hadIllegalData'
  return WalletID && EncryptData ? 'hadWalletInfo' : 'legalEmptyCard'
}
