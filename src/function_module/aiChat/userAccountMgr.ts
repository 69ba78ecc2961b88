import { AppConfig, StoreMgr } from '@core/globals'
import { UserAccount, type AccountSource } from './UserAccount'
import { userAccountNetwork, type LoginRecord } from './userAccountNetwork'

/** Registration, log-in, and the accounts that this phone has stored. */
export class userAccountMgr {
  CurrentUser: UserAccount | null = null
  readonly CertificateNetwork = new userAccountNetwork(AppConfig.NetworkConfig.AiChat ?? '')

  get CurrentUserID(): string | null {
    return this.CurrentUser?.AccountID ?? null
  }

  isLoginIDSpellingCorrect(id: string): boolean {
    return /^[A-Za-z]\w{6,20}$/.test(id)
  }
  isLoginIDValid(id: string): Promise<unknown> {
    return this.CertificateNetwork.checkLoginIDValid(id)
  }
  isPasswordValid(pin: string | null | undefined): boolean {
    return !!pin && pin.length >= 6
  }

  userAccountWithInfo(info: AccountSource): UserAccount | null {
    return info.AccountID ? new UserAccount(info) : null
  }

  /** The account of a log-in: the one that this phone knows, or a new one. */
  accountOfLogin(login: LoginRecord): UserAccount {
    const stored = StoreMgr.UserAccountMgr.get(login.AccountID)
    const account = UserAccount.fromStored(stored ?? { AccountID: login.AccountID })
    account.updateLoginInfo(login)
    return account
  }

  async registerNewAccount({ LogonID, PIN }: { LogonID?: string; PIN?: string }): Promise<UserAccount> {
    if (!LogonID || !PIN) return Promise.reject('Not enough info for register')
    await this.CertificateNetwork.registerUserAccount(LogonID, PIN)
    const account = this.accountOfLogin(await this.CertificateNetwork.loginUserAccount(LogonID, PIN))
    return account.saveToDataBase() ? account : Promise.reject('register user account fail!')
  }

  /** Only asks the service. `aiChat.logIn` also makes the user the current one. */
  async loginUserAccount({ LoginID, PIN }: { LoginID?: string; PIN?: string }): Promise<LoginRecord> {
    if (!LoginID || !PIN) return Promise.reject('Not enough info for login')
    const login = await this.CertificateNetwork.loginUserAccount(LoginID, PIN)
    return { ...login, ...(await this.CertificateNetwork.checkUserDetailsInfo(login.AccountID)) }
  }

  async certificateUserAccount(account: UserAccount): Promise<UserAccount> {
    account.ServerCertification = await this.CertificateNetwork.certificateUserAccount()
    return account
  }

  removeAccountFromLocal(account: UserAccount | null | undefined): void {
    account?.removeFromDataBase()
  }

  async loadUserAccount(accountId: string): Promise<UserAccount> {
    const stored = StoreMgr.UserAccountMgr.get(accountId)
    return stored ? UserAccount.fromStored(stored) : Promise.reject('no db data for user id')
  }
}
