import type { MultisigConfig } from '@app/okuwallet/baseAppConfig'
import { _t, RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { chainAddressToMachineAddress } from '../chain/blockchainTools'
import type { NorvikDAduriMainToken } from '../chain/evm/coin'
import { NorvikDAduriMultisigAccount } from './account'
import { entriesOf, multisigChains } from './chains'
import { multisigAccountCreator } from './creator'
import { multisigAccountManager } from './manager'
import { isSameSetting, NorvikDAduriMultisigNetwork, type PartnerSetting } from './network'
import { autoName, type Partner } from './partners'

export type MultisigAccount = NorvikDAduriMultisigAccount

/** What makes an account on this phone. */
export interface AccountInfo {
  readonly Name: string
  readonly Address: string
  readonly Partners: readonly Partner[]
  readonly Threshold: number
  readonly isConfirmed: boolean
  /** A share code has none. */
  readonly Version?: string
}

/** The multisig accounts of one chain: makes, finds and loads them. */
export class multisigModule {
  constructor(readonly BelongToChain: string) {}

  private get row() {
    return multisigChains.get(this.BelongToChain)!
  }
  /** Of equal versions the one listed first. */
  private get newestFirst(): MultisigConfig[] {
    return entriesOf(this.BelongToChain).toSorted((a, b) => Tools.compareVersion(b.Version, a.Version))
  }

  accountCreator(PayToken: NorvikDAduriMainToken): multisigAccountCreator | null {
    const [newest] = this.newestFirst
    return newest ? new multisigAccountCreator(this, newest, PayToken) : null
  }
  /** Null where no contract lists a partner's accounts. */
  accountManager(PayToken: NorvikDAduriMainToken): multisigAccountManager | null {
    if (!this.row.hasManager || !PayToken.Address) return null
    return new multisigAccountManager(this.BelongToChain, PayToken.Address, () => PayToken.RunInNetwork)
  }

  /** The contracts of the entry whose factory has made the address; null when none has. */
  async originOf(address: string): Promise<NorvikDAduriMultisigNetwork | null> {
    for (const config of this.newestFirst) {
      const network = new NorvikDAduriMultisigNetwork(this.BelongToChain, config)
      if (await network.isProxy(address)) return network
    }
    return null
  }

  /** What the chain says of an account; null when no factory of the build has made one there. */
  async accountAt(address: string): Promise<(PartnerSetting & { readonly Version: string }) | null> {
    for (const config of this.newestFirst) {
      const setting = await new NorvikDAduriMultisigNetwork(this.BelongToChain, config).settingOf(address)
      if (setting) return { ...setting, Version: config.Version }
    }
    return null
  }

  // Accounts on this phone

  multisigAccountWithInfo(info: object): MultisigAccount {
    return new NorvikDAduriMultisigAccount({ ...info, BelongToChain: this.BelongToChain })
  }
  /** Null when the account's record is gone. */
  loadMultisigAccountWithKey(walletID: string): MultisigAccount | null {
    const record = StoreMgr[`${this.row.stores}AccountMgr`].get(walletID)
    return record && this.multisigAccountWithInfo(record)
  }
  heldAccount(address: string): MultisigAccount | null {
    return RedEvave.WalletMgr.MultisigAccountMgr.accountWithKey({ Chain: this.BelongToChain, Address: address })
  }

  /** With its default coins; not saved yet. Of what a code tells, the chain must say the same. */
  async newMultisigAccountWithInfo(info: AccountInfo): Promise<MultisigAccount> {
    const Address = chainAddressToMachineAddress(this.BelongToChain, info.Address)
    const known = info.Version ? info : await this.accountOfCode(info)
    const identity = {
      WalletID: `msa:${Tools.genUUID(24)}`,
      UniqueTag: Tools.toHash(`${Address}@${this.BelongToChain}`),
    }
    const Name = RedEvave.WalletMgr.freeName(info.Name)
    const account = this.multisigAccountWithInfo({ ...known, ...identity, Address, Name })
    account.createDefaultCoinToAccount()
    return account
  }
  private async accountOfCode(info: AccountInfo): Promise<AccountInfo> {
    const onChain = await this.accountAt(info.Address)
    if (!onChain) throw new Error(_t('MultisigEToken.notOnChain'))
    const claimed = { Partners: info.Partners.map(({ Address }) => Address), Threshold: info.Threshold }
    if (!isSameSetting(claimed, onChain)) throw new Error(_t('MultisigEToken.falseCode'))
    return { ...info, Version: onChain.Version, isConfirmed: true }
  }

  /** Saves and lists a new account. One that was listed meanwhile stays, with its coins and orders. */
  async addAccount(info: AccountInfo): Promise<MultisigAccount> {
    const account = await this.newMultisigAccountWithInfo(info)
    if (!(await account.saveWhole())) throw new Error('The account could not be saved')
    const held = this.heldAccount(account.Address)
    if (held) account.discard()
    else RedEvave.WalletMgr.recordMultisigAccount(account)
    return held ?? account
  }

  /** The accounts on the chain that have this partner, but for those that the user holds or has removed. */
  async findAccountsOfPartner(partner: string): Promise<AccountInfo[]> {
    if (!this.row.hasManager) return []
    const { BelongToChain: Chain } = this
    const manager = new multisigAccountManager(Chain, partner)
    const found: AccountInfo[] = []
    for (const { config, list } of await manager.getCreatedAccountAddressList())
      for (const Address of list) {
        if (this.heldAccount(Address) || RedEvave.WalletMgr.MultisigAccountMgr.isInUnShowList({ Chain, Address }))
          continue
        const setting = await manager.getCreatedAccountDetailInfo(config, Address).catch(() => null)
        if (!setting?.Partners.some((address) => Tools.isSameAddress(address, partner))) continue
        const Partners = setting.Partners.map((address) => ({ Address: address }))
        const { Version } = config
        found.push({
          Name: autoName(Address),
          Address,
          Partners,
          Threshold: setting.Threshold,
          Version,
          isConfirmed: true,
        })
      }
    return found
  }
}
