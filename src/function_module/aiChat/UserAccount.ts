import type { AuthenticationRecord } from '@core/authenticator'
import { deviceKey } from '@core/deviceKey'
import { APP_EVENT, sendAppEvent } from '@core/events'
import { Authenticator, RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { StoredModel } from '@nk/blockchain/model'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { walletIntro } from '@nk/blockchain/wallet/walletIntro'
import { walletList } from '@nk/blockchain/wallet/walletList'
import type { NewRecord } from '@store/storeMgr'
import { examinee } from './examinee'
import { takeFilled } from './records'
import type { LoginRecord, SocialProperties } from './userAccountNetwork'

type Stored = NewRecord<'UserAccountMgr'>
/** With the token and the authentication in the clear. */
export type AccountSource = Partial<Stored> & { SocialProperties?: SocialProperties | null }

/** No service is known for artists and artworks: what a record says of them is kept as it is. */
const artTexts = ['Artist', 'MyOwnArtworks', 'FavoriteArtworks', 'LikeArtworks', 'Drafts'] as const
const sealed = (text: string | null) => text && Tools.AESEncrypt(text, deviceKey())
const opened = (text: string | null | undefined) => text && Tools.AESDecrypt(text, deviceKey())
const notOffered = (what: string) => Promise.reject(new Error(`The chat service does not offer ${what}`))

/** The wallets of an account, the default one first. */
class accountWallets extends walletList {
  get WalletIntroList(): readonly walletIntro[] {
    return this.IntroList
  }
  /** Those that are on this phone. */
  get Wallets(): WalletAccount[] {
    return this.IntroList.flatMap(({ WalletID }) => RedEvave.walletWithID(WalletID) ?? [])
  }
  resortForDefaultWallet(wallet: WalletAccount): void {
    this.push({ ListKey: wallet.WalletID, Intro: wallet.Intro }, 'unshift')
  }
  cleanAll(): void {
    for (const key of this.keyList) this.popKey(key)
  }
}

/** A user of the chat service. */
export class UserAccount extends StoredModel<Stored> {
  declare AccountID: string | null
  declare LoginID: string | null
  declare DefaultWalletID: string | null
  declare DefaultWalletUniqueTag: string | null
  declare Authentication: examinee
  declare ServerCertification: string | null
  declare SocialProperties: SocialProperties | null
  declare WalletMgr: accountWallets
  declare private currentWalletID: string | null
  declare private art: Pick<Stored, (typeof artTexts)[number]>

  /** From a stored record, whose secrets are enciphered. One that can't be read counts as logged out. */
  static fromStored(stored: AccountSource): UserAccount {
    const ServerCertification = opened(stored.ServerCertification)
    return new UserAccount({ ...stored, ServerCertification, Authentication: opened(stored.Authentication) })
  }

  protected override setDefaults(): void {
    this.AccountID = this.LoginID = this.ServerCertification = this.SocialProperties = null
    this.currentWalletID = this.DefaultWalletID = this.DefaultWalletUniqueTag = null
    this.Authentication = new examinee()
    this.WalletMgr = new accountWallets()
    this.art = {}
  }

  override initWithSourceData(info: AccountSource): void {
    const texts = ['AccountID', 'LoginID', 'DefaultWalletID', 'DefaultWalletUniqueTag', 'ServerCertification'] as const
    takeFilled<UserAccount, (typeof texts)[number]>(this, info, ...texts)
    takeFilled(this.art, info, ...artTexts)
    this.currentWalletID = info.CurrentWalletID || this.currentWalletID
    if (info.WalletIntros) this.WalletMgr.introsFromJSON(info.WalletIntros)
    const authentication = Tools.JSONParse<AuthenticationRecord>(info.Authentication)
    if (authentication) this.Authentication = new examinee(authentication)
    this.takeProfile(info.SocialProperties)
  }

  private takeProfile(profile: SocialProperties | null | undefined) {
    if (profile) this.SocialProperties = { ...profile, LoginID: profile.LoginID || this.LoginID }
  }

  protected override get store() {
    return StoreMgr.UserAccountMgr
  }
  override get DBKey(): string | null {
    return this.AccountID
  }
  protected override record(): Stored | null {
    const { AccountID, LoginID, CurrentWalletID, DefaultWalletID, DefaultWalletUniqueTag, ServerCertification } = this
    if (!AccountID) return null
    return {
      AccountID,
      LoginID,
      CurrentWalletID,
      DefaultWalletID,
      DefaultWalletUniqueTag,
      WalletIntros: this.WalletMgr.introsToString(),
      // The stretched PIN in it is the very password that the service takes
      Authentication: sealed(this.Authentication.toString()),
      ServerCertification: sealed(ServerCertification),
      ...this.art,
    }
  }
  toJSON(): AccountSource {
    return { ...this.record(), SocialProperties: this.SocialProperties }
  }

  /** The wallet manager has loaded every wallet of this phone before there is any account. */
  async load(): Promise<this> {
    return this
  }

  /** Another PIN than the known one may be another person's: the wallets of the account are forgotten. */
  updateLoginInfo(info: Partial<LoginRecord>): void {
    if (info.AccountID !== this.AccountID) return
    takeFilled<UserAccount, 'LoginID' | 'ServerCertification'>(this, info, 'LoginID', 'ServerCertification')
    this.takeProfile(info.SocialProperties)
    if (!info.PIN || Authenticator.pinCodeVerity(this.Authentication, info.PIN)) return
    this.Authentication.PIN = info.PIN
    this.WalletMgr.cleanAll()
    this.currentWalletID = this.DefaultWalletID = null
    this.saveToDataBase()
  }

  get CurrentWalletID(): string | null {
    return this.currentWalletID
  }
  /** Nothing chooses the first wallet. */
  set CurrentWalletID(id: string | null) {
    if (id && !this.WalletMgr.checkoutIntro(id)) {
      console.log(`set CurrentWallet fail, not in wallet list (${id})`)
      return
    }
    this.currentWalletID = id || (this.WalletMgr.WalletIntroList[0]?.WalletID ?? null)
    this.saveToDataBase()
  }

  async setDefaultWallet(wallet: WalletAccount | null | undefined): Promise<void> {
    if (!wallet) return Promise.reject('empty wallet to set default')
    this.WalletMgr.resortForDefaultWallet(wallet)
    this.markDefaultWallet(wallet)
  }

  markDefaultWallet(wallet: WalletAccount | null | undefined): void {
    if (!wallet) return
    const { WalletID, UniqueTag } = wallet
    if (UniqueTag) this.DefaultWalletUniqueTag = UniqueTag
    const listed = this.WalletMgr.Wallets.find(
      (one) => one.WalletID === WalletID || (!!UniqueTag && one.UniqueTag === UniqueTag),
    )
    if (!listed || listed.WalletID === this.DefaultWalletID) return
    this.DefaultWalletID = listed.WalletID
    this.WalletMgr.resortForDefaultWallet(listed)
    this.saveToDataBase()
    sendAppEvent(APP_EVENT.hadChangeDefaultWallet, listed)
  }

  saveArtworkListToDataBase(): void {
    const { Artist: _, ...lists } = this.art
    this.updatePureProperty(lists)
  }
  toFavoriteArtwork = () => notOffered('artworks')
  toUnFavoriteArtwork = () => notOffered('artworks')
  toLikeArtwork = () => notOffered('artworks')
  toUnlikeArtwork = () => notOffered('artworks')

  toFollowingPerson(uid: string): Promise<string> {
    if (uid === this.AccountID) return Promise.resolve('0')
    return this.SocialProperties ? notOffered('follows') : Promise.reject('SocialProperties is null')
  }
  toUnFollowingPerson(uid: string): Promise<string> {
    return this.toFollowingPerson(uid)
  }
}
