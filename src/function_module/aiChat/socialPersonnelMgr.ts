import type { SocialProperties, userAccountNetwork } from './userAccountNetwork'

/** The profiles of other users, asked once for each run of the app. */
export class socialPersonnelMgr {
  private known = new Map<string, SocialProperties>()
  private asking = new Map<string, Promise<SocialProperties>>()

  constructor(private readonly network: userAccountNetwork) {}

  personnelWithKeyLocal(uid: string): SocialProperties | null {
    return this.known.get(uid) ?? null
  }

  personnelWithKey(uid: string): Promise<SocialProperties> {
    const asking = this.asking.get(uid) ?? this.ask(uid).finally(() => this.asking.delete(uid))
    this.asking.set(uid, asking)
    return asking
  }

  /** What is known of a message's sender: at least the id. */
  checkoutInstance(uid: string): Pick<SocialProperties, 'UID'> & Partial<SocialProperties> {
    return this.personnelWithKeyLocal(uid) ?? { UID: uid }
  }

  private async ask(uid: string) {
    const { SocialProperties: profile } = await this.network.checkUserDetailsInfo(uid)
    this.known.set(uid, profile)
    return profile
  }
}
