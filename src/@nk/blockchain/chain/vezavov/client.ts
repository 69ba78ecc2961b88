import { AppConfig } from '@core/globals'
import type { MultilineRequest } from '@core/httpRequest'
import type { Callback } from '../../model'
import { ExplorerClient } from '../evm/explorerClient'
import { internalFields, InternalListClient } from '../evm/internalClient'
import type { EvmNetwork } from '../evm/network'
import type { ListQuery, ListReply } from '../evm/source'

/** The JX server has one base, and takes reads and broadcasts in one queue. */
export class NorvikVEZavovNetwork extends InternalListClient {
  protected override readonly internal = { path: '/internaltxlist', fields: internalFields.lowerCase }

  constructor(line: EvmNetwork) {
    super(line)
    const bases = [line.ApiUrl || AppConfig.NetworkConfig.JX?.[0]?.apiUrl || []].flat()
    if (line.NetworkName === 'Mainnet') this.ApiUrl = bases.slice(0, 1)
  }

  override pushRequestSerial<T>(request: MultilineRequest<T>): void {
    this.pushRequest(request)
  }
}

/** The JX explorer answers everything at one address. */
export class JXBrowserNetwork extends ExplorerClient {
  constructor(line: EvmNetwork) {
    const url = `${AppConfig.NetworkConfig.JXExplorer}/chainapi/ChainData`
    super(line, { transactions: url, internal: url, tokens: url })
  }

  /** One long page, whatever is known already. */
  override getTransactionList({ address }: ListQuery, callback: Callback<ListReply>): void {
    this.coinPage(address, 1, callback, 100)
  }
}
