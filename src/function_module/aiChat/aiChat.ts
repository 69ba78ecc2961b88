import { loadDeviceKey } from '@core/deviceKey'
import { StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { Chat } from './Chat'
import { ChatMgr, type ChatEntry } from './ChatMgr'
import { socialPersonnelMgr } from './socialPersonnelMgr'
import { UserAccount, type AccountSource } from './UserAccount'
import { userAccountMgr } from './userAccountMgr'

/** The root of the chat: who is logged in, and that user's chats. */
export class aiChat {
  static readonly ASYNC_STORE_KEY = 'AIChatStoreKey'

  readonly UserAccountMgr = new userAccountMgr()
  readonly SocialPersonnelMgr = new socialPersonnelMgr(this.UserAccountMgr.CertificateNetwork)
  ChatMgr = new ChatMgr()

  get CurrentUser(): UserAccount | null {
    return this.UserAccountMgr.CurrentUser
  }
  get ServerCertification(): string | null {
    return this.CurrentUser?.ServerCertification ?? null
  }

  /** Brings back the user of the last run. Never rejects. */
  async load(): Promise<void> {
    try {
      await loadDeviceKey()
      const { CurrentUser: user } = await this.loadSettingFromStore()
      // The account's own record is the newer one: it is written at every change
      if (user?.AccountID) this.use(UserAccount.fromStored({ ...user, ...StoreMgr.UserAccountMgr.get(user.AccountID) }))
    } catch (error) {
      console.error('aiChat load error: ', error)
    }
  }

  /** Makes the user the current one, also for the next run. */
  async logIn(info: { LoginID?: string; PIN?: string }): Promise<UserAccount> {
    const account = this.UserAccountMgr.accountOfLogin(await this.UserAccountMgr.loginUserAccount(info))
    account.saveToDataBase()
    this.use(account)
    await Promise.all([this.saveSettingToStore(), StoreMgr.flushed()])
    return account
  }

  /** Forgets the token. The account and its chats stay for the next log-in. */
  logOut(): void {
    const account = this.CurrentUser
    if (!account) return
    account.ServerCertification = null
    account.saveToDataBase()
    this.use(null)
    void this.saveSettingToStore()
  }

  private use(account: UserAccount | null) {
    this.UserAccountMgr.CurrentUser = account
    const UID = account?.SocialProperties?.UID
    this.ChatMgr = new ChatMgr(UID ? (StoreMgr.InstantMessgaerMgr.get(UID) ?? { UID }) : null)
  }

  async saveSettingToStore(): Promise<void> {
    try {
      const data = JSON.stringify({ CurrentUser: JSON.stringify(this.CurrentUser) })
      await StoreMgr.AppAsyncStore.save({ key: aiChat.ASYNC_STORE_KEY, data })
    } catch (error) {
      console.error('%cZIVover async store error: ', 'background: red; color: white', error)
    }
  }

  async loadSettingFromStore(): Promise<{ CurrentUser?: AccountSource | null }> {
    const text = await StoreMgr.AppAsyncStore.load({ key: aiChat.ASYNC_STORE_KEY }).catch(() => null)
    const inner = Tools.JSONParse<{ CurrentUser?: string }>(text)?.CurrentUser
    return inner ? { CurrentUser: Tools.JSONParse<AccountSource>(inner) } : {}
  }

  getChatList(): ChatEntry[] {
    return this.ChatMgr.debug_getChatList()
  }

  updateChatListFromNetWork(): Promise<Chat[]> {
    return this.ServerCertification
      ? this.ChatMgr.updateChatListFromNetWork()
      : Promise.reject('No ServerCertification')
  }
}
