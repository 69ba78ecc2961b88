import { _t, AppConfig } from '@core/globals'
import { Tools } from '@core/tools'
import { hear } from '@nk/blockchain/network/hear'
import { type ExchangeSwitch, ManagerNetwork } from './ManagerNetwork'
import { dataOf, isAgreed } from './ServiceClient'
import { services } from './services'
import type { T2TDExchanger } from './T2TDExchanger'

/**
 * Before money goes where the service says: whichever server has named the address, those that answer now must. The one
 * that did may keep silent.
 */
export async function confirmLockAddress({ ExchangeTag, LockAddress: [lock], pair }: T2TDExchanger): Promise<void> {
  const bases = AppConfig.NetworkConfig.T2TDExchangeApiUrl ?? []
  const own = (await AppConfig.SupportT2TDExchangeSettings).find(({ Tag }) => Tag === ExchangeTag)
  if (bases.length < 2 || own?.LockAddress.length || services[pair.family].lockAccounts) return
  const questions = bases.map((base) =>
    dataOf<ExchangeSwitch>((done) => new ManagerNetwork([base]).getExchangeSwitch(done)),
  )
  const answers = await hear(questions)
  if (answers.length === 0) throw new Error(_t('common.noAnswer'))
  const agreeing = answers.filter(({ Settings }) =>
    Settings.some(({ Tag, LockAddress: [named] }) => Tag === ExchangeTag && Tools.isSameAddress(named, lock)),
  )
  if (!isAgreed(agreeing, answers)) throw new Error(_t('T2TExchange.addressesDiffer'))
}
