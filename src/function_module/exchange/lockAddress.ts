import { _t, AppConfig } from '@core/globals'
import { Tools } from '@core/tools'
import { agreeing } from '@nk/blockchain/network/agree'
import { ExchangeNetwork } from './ExchangeNetwork'
import { type ExchangeSwitch, ManagerNetwork } from './ManagerNetwork'
import { dataOf } from './ServiceClient'
import { services } from './services'
import type { T2TDExchanger } from './T2TDExchanger'

/** What one server names, in the list that has named the address of the pair. */
async function addressAt(base: string, { ExchangeTag, pair }: T2TDExchanger): Promise<string | undefined> {
  if (services[pair.family].lockAccounts) {
    const client = new ExchangeNetwork(pair.family, base)
    return (await dataOf<string[]>((done) => client.queryLockAddress(ExchangeTag, done)))[0]?.toLowerCase()
  }
  const { Settings } = await dataOf<ExchangeSwitch>((done) => new ManagerNetwork([base]).getExchangeSwitch(done))
  return Settings.find(({ Tag }) => Tag === ExchangeTag)?.LockAddress[0]?.toLowerCase()
}

/** Before money goes where the service says, which stands on no screen: two servers must name the address where there are two. */
export async function confirmLockAddress(exchanger: T2TDExchanger): Promise<void> {
  const { ExchangeTag, pair, ServerAPI } = exchanger
  const [lock] = exchanger.LockAddress
  const bases = services[pair.family].lockAccounts ? ServerAPI : (AppConfig.NetworkConfig.T2TDExchangeApiUrl ?? [])
  const own = (await AppConfig.SupportT2TDExchangeSettings).find(({ Tag }) => Tag === ExchangeTag)
  if (bases.length < 2 || own?.LockAddress.length) return
  const agreed = await agreeing(bases, (base) => addressAt(base, exchanger))
  if (!Tools.isSameAddress(agreed?.answer, lock)) throw new Error(_t('T2TExchange.addressesDiffer'))
}
