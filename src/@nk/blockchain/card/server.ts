import { textOf } from '@core/fields'
import { AppConfig } from '@core/globals'
import { type Fields, HttpRequestBase } from '@core/httpRequest'
import { Tools } from '@core/tools'
import { ask, type Callback, type Reply } from '../model'
import type { ServerData } from './record'

/** What the server gives for a card's password. */
export interface CardRecord {
  readonly Index: string
  readonly Key1Hash: string
  readonly EncryptMnemonic: string
  readonly NeedResetPw: boolean
}

interface Answer {
  readonly code?: unknown
  readonly message?: unknown
  readonly data?: Fields | null
  readonly isLegal?: unknown
}

/** The server's word for a wrong password, too. */
export const NO_RECORD = 'Wallet not exist!'
export const ILLEGAL_TAG = 'illegalNFCID'
const [ALREADY_THERE, UNKNOWN_TAG] = [1000, 1002]

const success = <T>(data: T, message = 'success'): Reply<T> => ({ error: false, message, data })
const failure = <T>(message: string, data: T | null = null): Reply<T> => ({ error: true, message, data })
const refusal = <T>({ code, message }: Answer) => failure<T>(textOf(message) || `error code: ${code}`)

/** Cipher texts may come back as they were sent, percent-encoded. */
function unescaped(value: unknown): string {
  try {
    return decodeURIComponent(textOf(value))
  } catch {
    return ''
  }
}

/** The client of the card server, which keeps a record for each card wallet and knows the genuine cards. */
export class CardWalletNetwork extends HttpRequestBase {
  constructor(readonly API_URL = AppConfig.NetworkConfig.CardWalletNetworkApi ?? '') {
    super()
  }

  private post<T>(path: string, data: Fields, callback: Callback<T>, read: (answer: Answer) => Reply<T>): void {
    this.pushRequest<Answer | null>({
      model: 'POST',
      url: this.API_URL + path,
      data,
      callback: ({ error, msg, data: answer }) =>
        callback(error ? { ...failure<T>(msg), isUncertain: true } : read(answer ?? {})),
    })
  }

  registerNewCardWalletInfo(record: ServerData, callback: Callback<null>): void {
    const fields = {
      index: record.Index,
      psk: record.Key1Hash,
      encMnemonic: record.EncryptMnemonic,
      mnemonicHash: record.MnemonicHash,
      needResetPsk: record.NeedResetPw,
      mkh: record.Key0Hash,
      mh: record.MnemonicHash,
      mke: record.EncryptKey0,
      cid: record.NFCID,
    }
    this.post('/card/add', fields, callback, (answer) => {
      if (answer.code === ALREADY_THERE) return success(null, 'Already existing recorder.')
      return answer.code === 0 ? success(null) : refusal(answer)
    })
  }

  getCardWalletInfo(index: string, psk: string, callback: Callback<CardRecord>): void {
    this.post('/card/query', { index, psk }, callback, (answer) => {
      const { code, data } = answer
      if (code !== 0) return refusal(answer)
      return success({
        Index: textOf(data?.index),
        Key1Hash: textOf(data?.psk),
        EncryptMnemonic: unescaped(data?.encMnemonic),
        NeedResetPw: data?.needResetPsk === 1,
      })
    })
  }

  updateCardWalletInfo(record: ServerData, oldPsk: string, callback: Callback<unknown>): void {
    const { Index: index, Key1Hash: psk, EncryptMnemonic: encMnemonic, NeedResetPw: needResetPsk, NFCID: cid } = record
    this.post('/card/update', { index, oldPsk, psk, encMnemonic, needResetPsk, cid }, callback, (answer) =>
      answer.code === 0 ? success(answer.data) : refusal(answer),
    )
  }

  recoverCardWalletInfo(mh: string, psk: string, callback: Callback<{ EncryptKey0: string }>): void {
    this.post('/card/recover', { mh, psk }, callback, (answer) =>
      answer.code === 0 ? success({ EncryptKey0: unescaped(answer.data?.mke) }) : refusal(answer),
    )
  }

  requireCardNumber(cid: string, callback: Callback<string>): void {
    this.post('/card/queryCno', { cid }, callback, ({ code, data }) => {
      if (code !== 0 && code !== UNKNOWN_TAG) return failure(`error code: ${code}`)
      const number = code === 0 && Tools.compareIgnoreCase(textOf(data?.cardId), cid) && textOf(data?.cardNo)
      return number ? success(number) : failure(ILLEGAL_TAG)
    })
  }

  isNFCIDLegal(cid: string, cno: string, callback: Callback<boolean>): void {
    this.post('/card/cid', { cid, cno }, callback, ({ code }) =>
      code === 0 ? success(true, 'exist') : failure('not exist', false),
    )
  }

  registerNFCID(nfcid: string, callback: Callback<unknown>): void {
    this.post('', { nfcid }, callback, ({ isLegal }) => success(isLegal))
  }
}

/** One question on a client of its own. Rejects with a `RefusedError` only when the server itself has said no. */
export const askCardServer = <T>(send: (server: CardWalletNetwork, callback: Callback<T>) => void): Promise<T> =>
  ask<T>((callback) => send(new CardWalletNetwork(), callback))

export const getMDataFromServer = (index: string, key1Hash: string): Promise<CardRecord> =>
  askCardServer((server, callback) => server.getCardWalletInfo(index, key1Hash, callback))

/** Resolves when tag and number are those of a genuine card. */
export const checkNFCIDLegalFromServer = (NFCID: string, CardID: string): Promise<boolean> =>
  askCardServer((server, callback) => server.isNFCIDLegal(NFCID, CardID, callback))

/** The number of the genuine card with this tag. */
export const checkOutCardIDFromServer = (NFCID: string): Promise<string> =>
  askCardServer((server, callback) => server.requireCardNumber(NFCID, callback))
