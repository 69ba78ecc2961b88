import { AppConfig } from '@core/globals'
import type { MultilineRequest } from '@core/httpRequest'
import { internalFields, InternalListClient } from '../evm/internalClient'
import type { EvmNetwork } from '../evm/network'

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
