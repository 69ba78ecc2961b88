import { _t, AppConfig } from '@core/globals'
import { hear } from '@nk/blockchain/network/hear'
import { type ExchangeSwitch, ManagerNetwork } from './ManagerNetwork'
import { dataOf } from './ServiceClient'
import { services } from './services'
import type { T2TDExchanger } from './T2TDExchanger'

/**
 * Before money goes where the service says. Reads race its servers, so one that lies can speak for all: where several
 * answer, two must name the address.
 */
export async function confirmLockAddress({ ExchangeTag, LockAddress: [lock], pair }: T2TDExchanger): Promise<void> {
  const bases = AppConfig.NetworkConfig.T2TDExchangeApiUrl ?? []
  const own = (await AppConfig.SupportT2TDExchangeSettings).find(({ Tag }) => Tag === ExchangeTag)
  if (bases.length < 2 || own?.LockAddress.length || services[pair.family].lockAccounts) return
  const questions = bases.map((base) =>
    dataOf<ExchangeSwitch>((done) => new ManagerNetwork([base]).getExchangeSwitch(done)),
  )
  const answers = await hear(questions)
  const agreeing = answers.filter(({ Settings }) =>
    Settings.some(({ Tag, LockAddress: [named] }) => Tag === ExchangeTag && named === lock),
  )
  if (answers.length > 1 && agreeing.length < 2) throw new Error(_t('T2TExchange.addressesDiffer'))
}
