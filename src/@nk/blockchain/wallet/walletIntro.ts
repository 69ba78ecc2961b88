import type { WalletType } from '../chain/registry'

export interface Keyed {
  readonly ListKey: string | null
}
export interface Intro extends Keyed {
  toJSON(): object
}

/** The short form of something that is kept in a list without being loaded. */
export class introBase implements Intro {
  UID: string | null = null
  get ListKey(): string | null {
    return this.UID
  }
  toJSON(): object {
    return { UID: this.UID }
  }
  toString(): string {
    return JSON.stringify(this.toJSON())
  }
}

/** What lists of wallets show. */
export class walletIntro extends introBase {
  WalletType: WalletType | null = null
  WalletID: string | null = null
  UniqueTag: string | null = null
  isCreateByMySelf?: boolean
  Name = 'Wallet'
  Describe: string | null = null
  /** A picture of this build: never stored. */
  Avatar: string | null = null

  constructor(source: Partial<Pick<walletIntro, (typeof stored)[number] | 'Avatar'>> = {}) {
    super()
    for (const field of [...stored, 'Avatar'] as const)
      if (source[field] || source[field] === false) Object.assign(this, { [field]: source[field] })
  }
  override get ListKey(): string | null {
    return this.WalletID
  }
  override toJSON(): object {
    return Object.fromEntries(stored.map((field) => [field, this[field]]))
  }
}
const stored = ['WalletType', 'WalletID', 'UniqueTag', 'isCreateByMySelf', 'Name', 'Describe'] as const
