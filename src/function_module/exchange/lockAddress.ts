import { _t, AppConfig } from '@core/globals'
import { Tools } from '@core/tools'
import { hear } from '@nk/blockchain/network/hear'
import { ExchangeNetwork } from './ExchangeNetwork'
import { type ExchangeSwitch, type LiveSetting, ManagerNetwork } from './ManagerNetwork'
import { yieldOf } from './records'
import { dataOf, isAgreed } from './ServiceClient'
import { services } from './services'
import type { T2TDExchanger } from './T2TDExchanger'

/** What one server says of a pair, in the list that has named its address. */
async function termsAt(base: string, { ExchangeTag, pair }: T2TDExchanger): Promise<Partial<LiveSetting>> {
  if (services[pair.family].lockAccounts) {
    const client = new ExchangeNetwork(pair.family, base)
    return { LockAddress: await dataOf<string[]>((done) => client.queryLockAddress(ExchangeTag, done)) }
  }
  const { Settings } = await dataOf<ExchangeSwitch>((done) => new ManagerNetwork([base]).getExchangeSwitch(done))
  return Settings.find(({ Tag }) => Tag === ExchangeTag) ?? {}
}

/**
 * Before money goes where the service says: whichever server has named the address, those that answer now must. The one
 * that did may keep silent. So for the rate of a pair that has it from the same list: none may name a better one.
 */
export async function confirmLockAddress(exchanger: T2TDExchanger): Promise<void> {
  const { ExchangeTag, pair, ServerAPI } = exchanger
  const { lockAccounts, rates } = services[pair.family]
  const [lock] = exchanger.LockAddress
  const bases = lockAccounts ? ServerAPI : (AppConfig.NetworkConfig.T2TDExchangeApiUrl ?? [])
  const own = (await AppConfig.SupportT2TDExchangeSettings).find(({ Tag }) => Tag === ExchangeTag)
  if (bases.length < 2 || own?.LockAddress.length) return
  const answers = await hear(bases.map((base) => termsAt(base, exchanger)))
  if (answers.length === 0) throw new Error(_t('common.noAnswer'))
  const isFair = (terms: Partial<LiveSetting>) => !!rates || yieldOf(terms).lte(yieldOf(exchanger))
  const agreeing = answers.filter((terms) => Tools.isSameAddress(terms.LockAddress?.[0], lock) && isFair(terms))
  if (!isAgreed(agreeing, answers)) throw new Error(_t('T2TExchange.addressesDiffer'))
}
