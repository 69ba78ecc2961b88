import type { MultisigConfig } from '@app/okuwallet/baseAppConfig'
import { Tools } from '@core/tools'
import type { EvmLine } from '../chain/evm/source'
import { entriesOf } from './chains'
import { NorvikDAduriMultisigNetwork, type PartnerSetting } from './network'

/** The accounts that the manager contract of one entry lists for a partner. */
export interface CreatedAccounts {
  readonly config: MultisigConfig
  readonly list: readonly string[]
}

/** Finds the accounts that name an address as a partner, under every entry of a chain. */
export class multisigAccountManager {
  /** How many addresses one read of the contract gives. */
  static readonly ManagerContractCheckFrameLen = 200

  private _CreatedAccountList: readonly CreatedAccounts[] = []

  constructor(
    readonly Chain: string,
    readonly UserAddress: string,
    private readonly line?: () => EvmLine | null,
  ) {}

  private network(config: MultisigConfig): NorvikDAduriMultisigNetwork {
    return new NorvikDAduriMultisigNetwork(this.Chain, config, this.line)
  }

  async updateCreatedAccountNumber(): Promise<number> {
    let count = 0
    for (const config of entriesOf(this.Chain)) count += await this.network(config).countAccounts(this.UserAddress)
    return count
  }

  /** The first frame of each entry that has accounts. */
  async getCreatedAccountAddressList(): Promise<readonly CreatedAccounts[]> {
    const found: CreatedAccounts[] = []
    for (const config of entriesOf(this.Chain))
      if ((await this.network(config).countAccounts(this.UserAddress)) > 0)
        found.push(await this.withNextFrame({ config, list: [] }))
    return (this._CreatedAccountList = found)
  }
  async getMoreCreatedAccountAddressList(): Promise<readonly CreatedAccounts[]> {
    const found: CreatedAccounts[] = []
    for (const known of this._CreatedAccountList) found.push(await this.withNextFrame(known))
    return (this._CreatedAccountList = found)
  }
  /** A frame that wasn't full is read again. */
  private async withNextFrame({ config, list }: CreatedAccounts): Promise<CreatedAccounts> {
    const size = multisigAccountManager.ManagerContractCheckFrameLen
    const frame = await this.network(config).listAccounts(this.UserAddress, Math.floor(list.length / size) * size + 1)
    const isNew = (address: string) => !list.some((known) => Tools.isSameAddress(known, address))
    return { config, list: [...list, ...frame.filter(isNew)] }
  }

  /** Anybody can put a contract on a partner's list: only what the entry's factory has made counts. */
  async getCreatedAccountDetailInfo(config: MultisigConfig, address: string): Promise<PartnerSetting> {
    const setting = await this.network(config).settingOf(address)
    if (!setting) throw new Error('get invalid info detail')
    return setting
  }
}
