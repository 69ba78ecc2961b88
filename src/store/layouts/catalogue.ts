import { int, text, type Fields, type Names, type RecordType } from '../recordManager'
import { tokenInfo } from './holding'

/** Tokens that the user has added. They belong to no wallet. */
export const supported = (chainId: number) => ({ ...tokenInfo, Network: text(''), ChainID: int(chainId) })

const names = { getToken: 'find', pushToken: 'push', updateToken: 'update', deleteToken: 'delete' } as const

export const catalogue = <F extends Fields, N extends Names>(fields: F, list: N) =>
  ({
    key: 'ContractAddress',
    fields,
    names: { ...names, ...list },
    criteria: [['Network'], ['Name'], ['Symbol']],
  }) satisfies RecordType<F, string, typeof names & N>

export const bitcoinCatalogue = {
  SupportBTC20Token: catalogue({ ...supported(1), InscriptionId: text }, { getAllBTC20: 'list' }),
}
