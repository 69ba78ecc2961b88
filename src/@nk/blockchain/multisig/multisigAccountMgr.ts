import { APP_EVENT, sendAppEvent } from '@core/events'
import { RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { multisigChains } from './chains'
import type { MultisigAccount } from './multisigModule'

interface HiddenKey {
  readonly Chain: string
  readonly Address: string
}
interface AccountKey extends HiddenKey {
  readonly WalletID: string
}

/** The multisig accounts that the user has bound, and those that were removed: these aren't offered again. */
export class multisigAccountMgr {
  static readonly ASYNC_STORE_KEY = 'BlockchainMultisigAccountMgrStoreKey'

  MultisigAccounts: readonly MultisigAccount[] = []
  MultisigAccountsKeys: readonly AccountKey[] = []
  UnShowMultisigAccountsKeys: readonly HiddenKey[] = []
  private unbuiltKeys: AccountKey[] = []

  async initDelay(): Promise<void> {
    const stored = await this.loadSettingFromStore()
    this.MultisigAccountsKeys = stored.MultisigAccountsKeys
    this.UnShowMultisigAccountsKeys = stored.UnShowMultisigAccountsKeys
  }

  async loadSettingFromStore() {
    const key = multisigAccountMgr.ASYNC_STORE_KEY
    const text = await StoreMgr.AppAsyncStore.load({ key }).catch(() => null) // nothing stored yet
    const stored = Tools.JSONParse<Record<string, string>>(text)
    const list = <K>(name: string): readonly K[] => Tools.JSONParse<K[]>(stored?.[name]) ?? []
    return {
      MultisigAccountsKeys: list<AccountKey>('MultisigAccountsKeys'),
      UnShowMultisigAccountsKeys: list<HiddenKey>('UnShowMultisigAccountsKeys'),
    }
  }

  saveSettingToStore(): void {
    const data = JSON.stringify({
      MultisigAccountsKeys: JSON.stringify(this._getMultisigAccountsKeys()),
      UnShowMultisigAccountsKeys: JSON.stringify(this.UnShowMultisigAccountsKeys),
    })
    StoreMgr.AppAsyncStore.save({ key: multisigAccountMgr.ASYNC_STORE_KEY, data }).catch((error: unknown) =>
      console.error('MultisigAccountMgr async store error: ', error),
    )
  }

  /** An account whose record is gone is forgotten. One that only can't be built now keeps its key for a later start. */
  async loadAccountsFromStore(): Promise<readonly MultisigAccount[]> {
    this.unbuiltKeys = []
    this.MultisigAccounts = [...this.MultisigAccountsKeys, ...this.unlistedKeys()].flatMap((key) => {
      try {
        const module = RedEvave.Blockchain.multisigModuleOfChain(key.Chain)
        if (module) return module.loadMultisigAccountWithKey(key.WalletID) ?? []
      } catch (error) {
        console.error('load multisig account from store error: ', error)
      }
      this.unbuiltKeys.push(key)
      return []
    })
    return this.MultisigAccounts
  }

  /** A kill or a full disk may have kept the key of a saved account from the list. */
  private unlistedKeys(): AccountKey[] {
    const records = Array.from(multisigChains.values()).flatMap(({ stores }) => {
      try {
        return StoreMgr[`${stores}AccountMgr`].list()
      } catch (error) {
        console.error('multisig accounts can not be read: ', error)
        return []
      }
    })
    return records
      .map(({ WalletID, BelongToChain: Chain, Address }) => ({ WalletID, Chain, Address }))
      .filter((key) => !this.MultisigAccountsKeys.some((listed) => this._isSameKey(listed, key)))
  }

  insertAccountRecord(
    account: MultisigAccount | null,
    atFront = false,
  ): null | { readonly error: true; readonly message: string } {
    if (!account) return null
    if (this.isDuplicateAccountInRecord(account)) return { error: true, message: 'duplicate account to record' }
    this.MultisigAccounts = atFront ? [account, ...this.MultisigAccounts] : [...this.MultisigAccounts, account]
    this.removeUnShowAccountRecord(this.keyOfAccount(account))
    this.saveSettingToStore()
    sendAppEvent(APP_EVENT.hadBindMultisigAccount, account)
    return null
  }

  removeAccountRecord(account: MultisigAccount): void {
    const key = this.keyOfAccount(account)
    this.MultisigAccounts = this.MultisigAccounts.filter((other) => !this._isSameKey(this.keyOfAccount(other), key))
    this.insertUnShowAccountRecord(key)
    this.saveSettingToStore()
    sendAppEvent(APP_EVENT.hadRemoveMultisigAccount, account)
  }

  accountWithKey(key: HiddenKey | null): MultisigAccount | null {
    return this.MultisigAccounts.find((account) => this._isSameKey(this.keyOfAccount(account), key)) ?? null
  }
  isDuplicateAccountInRecord(account: MultisigAccount): boolean {
    return this.accountWithKey(this.keyOfAccount(account)) !== null
  }
  keyOfAccount({ WalletID, BelongToChain: Chain, Address }: MultisigAccount): AccountKey | null {
    return WalletID && Chain && Address ? { WalletID, Chain, Address } : null
  }
  /** Chain and address tell accounts apart: one may come back under another wallet id. */
  _isSameKey(a: HiddenKey | null, b: HiddenKey | null): boolean {
    return !!a && !!b && a.Chain === b.Chain && Tools.isSameAddress(a.Address, b.Address)
  }
  _getMultisigAccountsKeys(): readonly AccountKey[] {
    this.unbuiltKeys = this.unbuiltKeys.filter((key) => !this.accountWithKey(key))
    this.MultisigAccountsKeys = [
      ...this.MultisigAccounts.flatMap((account) => this.keyOfAccount(account) ?? []),
      ...this.unbuiltKeys,
    ]
    return this.MultisigAccountsKeys
  }

  isInUnShowList(key: HiddenKey | null): boolean {
    return this.UnShowMultisigAccountsKeys.some((hidden) => this._isSameKey(hidden, key))
  }
  insertUnShowAccountRecord(key: HiddenKey | null): void {
    if (!key || this.isInUnShowList(key)) return
    const { Chain, Address } = key
    this.UnShowMultisigAccountsKeys = [...this.UnShowMultisigAccountsKeys, { Chain, Address }]
  }
  removeUnShowAccountRecord(key: HiddenKey | null): void {
    this.UnShowMultisigAccountsKeys = this.UnShowMultisigAccountsKeys.filter((hidden) => !this._isSameKey(hidden, key))
  }
}
