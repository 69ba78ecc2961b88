import { int, opt, text, type Fields, type Names, type RecordType } from '../recordManager'
import { tokenInfo } from './holding'

/**
 * Tokens beyond those of the build. They belong to no wallet. `Origin` is null where the user added one, "found" where
 * it came by itself, and "removed" once the user has deleted it, so that it doesn't come again.
 */
export const supported = (chainId: number) => ({ ...tokenInfo, Network: text(''), ChainID: int(chainId) })

const names = { getToken: 'find', pushToken: 'push', updateToken: 'update', deleteToken: 'delete' } as const

const origin = { Origin: opt(text) }

export const catalogue = <F extends Fields, N extends Names>(fields: F, list: N) =>
  ({
    key: 'ContractAddress',
    fields: { ...fields, ...origin },
    names: { ...names, ...list },
    criteria: [['Network'], ['Name'], ['Symbol']],
  }) satisfies RecordType<F & typeof origin, string, typeof names & N>

export const bitcoinCatalogue = {
  SupportBTC20Token: catalogue({ ...supported(1), InscriptionId: text }, { getAllBTC20: 'list' }),
}
