import { _t, AppConfig } from '@core/globals'
import { Tools } from '@core/tools'
import { hear } from '@nk/blockchain/network/hear'
import { type ExchangeSwitch, type LiveSetting, ManagerNetwork } from './ManagerNetwork'
import { yieldOf } from './records'
import { dataOf, isAgreed } from './ServiceClient'
import { services } from './services'
import type { T2TDExchanger } from './T2TDExchanger'

/**
 * Before money goes where the service says: whichever server has named the address, those that answer now must. The one
 * that did may keep silent. So for the rate of a pair that has it from the same list: none may name a better one.
 */
export async function confirmLockAddress(exchanger: T2TDExchanger): Promise<void> {
  const { ExchangeTag, pair } = exchanger
  const [lock] = exchanger.LockAddress
  const bases = AppConfig.NetworkConfig.T2TDExchangeApiUrl ?? []
  const own = (await AppConfig.SupportT2TDExchangeSettings).find(({ Tag }) => Tag === ExchangeTag)
  if (bases.length < 2 || own?.LockAddress.length || services[pair.family].lockAccounts) return
  const questions = bases.map((base) =>
    dataOf<ExchangeSwitch>((done) => new ManagerNetwork([base]).getExchangeSwitch(done)),
  )
  const answers = await hear(questions)
  if (answers.length === 0) throw new Error(_t('common.noAnswer'))
  const isFair = (terms: LiveSetting) => !!services[pair.family].rates || yieldOf(terms).lte(yieldOf(exchanger))
  const agreeing = answers.filter(({ Settings }) =>
    Settings.some((one) => one.Tag === ExchangeTag && Tools.isSameAddress(one.LockAddress[0], lock) && isFair(one)),
  )
  if (!isAgreed(agreeing, answers)) throw new Error(_t('T2TExchange.addressesDiffer'))
}
