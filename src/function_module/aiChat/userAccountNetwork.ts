import type { TextKey } from '@app/base/texts'
import { _t, AppConfig, Authenticator } from '@core/globals'
import { HttpRequestBase, type Fields } from '@core/httpRequest'
import { requestOf, type Call } from './CertificateHttpRequest'
import { anyData, isPlain, type Plain, textOf, wholeOf } from './records'

export interface SocialProperties {
  UID: string
  NickName: string
  Age: number
  Signature: string
  Praise: number
  FollowingNumber: number
  FansNumber: number
  Sex: 'male' | 'female' | 'unknown'
  LoginID?: string | null
}

/** Holds the PIN as it was typed: never stored. */
export interface LoginRecord {
  LoginID: string
  PIN: string
  AccountID: string
  ServerCertification: string
  SocialProperties?: SocialProperties
}

const ServerReturnCode = {
  Success: 0,
  RegisterFail: 702,
  LogonIdIsOccupied: 703,
  LoginIdIsNotRegister: 704,
  LoginFail: 711,
} as const

function session({ data }: Plain) {
  if (!isPlain(data) || !textOf(data.uid) || !textOf(data.token)) return undefined
  return { AccountID: textOf(data.uid), ServerCertification: textOf(data.token) }
}

function details({ data }: Plain): { AccountID: string; SocialProperties: SocialProperties } | undefined {
  if (!isPlain(data) || !textOf(data.uid)) return undefined
  return {
    AccountID: textOf(data.uid),
    SocialProperties: {
      UID: textOf(data.uid),
      NickName: textOf(data.nickName),
      Age: wholeOf(data.age),
      Signature: textOf(data.status),
      Praise: wholeOf(data.likes),
      FollowingNumber: wholeOf(data.follows),
      FansNumber: wholeOf(data.followers),
      Sex: data.gender === 1 ? 'male' : data.gender === 2 ? 'female' : 'unknown',
    },
  }
}

const calls = {
  available: { way: 'PLAIN_GET', path: '/user/username/available', pick: anyData, why: 'msg' },
  register: { way: 'JSON', path: '/user/register', pick: anyData, why: 'msg' },
  login: { way: 'JSON', path: '/user/login', pick: session, why: 'msg' },
  details: { way: 'PLAIN_GET', path: '/user/details', pick: details, why: 'msg' },
  certificate: { way: 'PLAIN_GET', path: '/register', pick: ({ data }) => textOf(data) || undefined, success: 200 },
  idValid: { way: 'PLAIN_GET', path: '/idValid', pick: anyData, success: 200 },
} satisfies Record<string, Call<unknown>>

interface Options {
  token?: string
  /** A code that the app has words of its own for. */
  known?: readonly [code: number, text: TextKey]
}

const passwordOf = (pin: string) => Authenticator._rawPassword_to_verifyPassword(pin)

/** The client of the chat service's user endpoints. Its promises reject with a text. */
export class userAccountNetwork extends HttpRequestBase {
  static readonly ServerReturnCode = ServerReturnCode

  constructor(readonly ApiUrl: string) {
    super()
  }

  private call<T>(call: Call<T>, fields: Fields, { token, known }: Options = {}): Promise<T> {
    return new Promise((resolve, reject) => {
      const request = requestOf(
        this.ApiUrl,
        { ...call, keepsRefusal: true },
        fields,
        (result) => {
          if (!result.error) resolve(result.data)
          else reject(known && result.data?.code === known[0] ? _t(known[1]) : result.msg)
        },
        token,
      )
      this.pushRequest(request)
    })
  }
  private get registration(): Options {
    return { token: AppConfig.Settings.chat.CertificateNetworkHeaderToken }
  }

  checkLoginIDValid(username: string): Promise<unknown> {
    return this.call(calls.available, { username })
  }

  async registerUserAccount(username: string, pin: string): Promise<void> {
    const known = [ServerReturnCode.LogonIdIsOccupied, 'registerPage.logonIdIsOccupied'] as const
    await this.call(calls.register, { username, password: passwordOf(pin), nickname: username }, { known })
  }

  async loginUserAccount(LoginID: string, PIN: string): Promise<LoginRecord> {
    const known = [ServerReturnCode.LoginIdIsNotRegister, 'registerPage.loginIdIsNotRegister'] as const
    const granted = await this.call(calls.login, { username: LoginID, password: passwordOf(PIN) }, { known })
    return { LoginID, PIN, ...granted }
  }

  checkUserDetailsInfo(uid: string) {
    const known = [ServerReturnCode.LoginIdIsNotRegister, 'registerPage.foundNoAccount'] as const
    return this.call(calls.details, { uid }, { known })
  }

  certificateUserAccount(): Promise<string> {
    return this.call(calls.certificate, {}, this.registration)
  }
  checkUserPinCode(): Promise<unknown> {
    return this.call(calls.idValid, {}, this.registration)
  }
  modifyUserPinCode(): Promise<unknown> {
    return this.call(calls.idValid, {}, this.registration)
  }
}
