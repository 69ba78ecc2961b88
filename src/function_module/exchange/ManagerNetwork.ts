import { pairOfTag } from './pairTable'
import { decimal, decodeServerOrderInfo, type OrderRecord, rowsOf, word, words } from './records'
import { accepted, type Done, report, ServiceClient } from './ServiceClient'

/** A pair that the service offers now. */
export interface LiveSetting {
  readonly Tag: string | undefined
  readonly LockAddress: readonly string[]
  readonly ProvideAddress: readonly string[]
  /** Of a pair whose family has no rate request. */
  readonly ExchangeRate: string | undefined
  readonly ExchangeFee: string | undefined
}
export interface ExchangeSwitch {
  readonly ExchangeSwitch: boolean
  readonly Settings: readonly LiveSetting[]
}

/** What the manager asks of the exchange service, across all pairs. */
export class ManagerNetwork extends ServiceClient {
  constructor(bases: readonly string[]) {
    super(bases, true)
  }

  getExchangeSwitch(done: Done<ExchangeSwitch>): void {
    report(this.settings(), done)
  }
  private async settings(): Promise<ExchangeSwitch> {
    const { enabled, pairs } = Object(accepted(await this.read('get_exchange_settings')))
    const Settings = rowsOf(pairs).map((pair) => ({
      Tag: word(pair.tag),
      LockAddress: words(pair.lockAddress),
      ProvideAddress: words(pair.provideAddress),
      ExchangeRate: decimal(pair.rate),
      ExchangeFee: decimal(pair.fee),
    }))
    return { ExchangeSwitch: enabled === true, Settings }
  }

  getExchangeHistoryWithWid(wid: string, page: number, pageSize: number): Promise<OrderRecord[]> {
    return this.history('get_history_by_wid', { wid, page, pageSize })
  }
  getExchangeHistoryWithAddress(list: readonly string[], page: number, pageSize: number): Promise<OrderRecord[]> {
    return this.history('get_history_by_addresses', { addresses: JSON.stringify(list), page, pageSize })
  }
  /** Each row names its pair, and has the members of that pair's family. */
  private async history(method: string, fields: Record<string, unknown>): Promise<OrderRecord[]> {
    return rowsOf(accepted(await this.read(method, fields))).flatMap((row) => {
      const pair = pairOfTag(row.tag)
      return (pair && decodeServerOrderInfo(pair.family, row)) ?? []
    })
  }
}
