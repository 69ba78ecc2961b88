import { Tools } from '@core/tools'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'

export type Call = BlockchainTransaction & { readonly ContractData?: string | null }
/** Its history shows what it did only as a call: neither an admin's action nor the order of a shared account. */
export const isCall = ({ ContractData, Amount }: Call): boolean => !!ContractData && Amount === '0'

type Paying = Pick<BlockchainTransaction, 'FromAddress' | 'OutputCrystals'>
/** What others than the sender get. OKU and others pay several at once. */
export const sharesOf = ({ FromAddress, OutputCrystals = [] }: Partial<Paying>) =>
  OutputCrystals.filter(({ OwnerAddress }) => !Tools.isSameAddress(OwnerAddress, FromAddress))
export const receiversOf = (payment: Partial<Paying> & Pick<BlockchainTransaction, 'ToAddress'>) => [
  payment.ToAddress,
  ...sharesOf(payment).map(({ OwnerAddress }) => OwnerAddress),
]
export const pays = (payment: BlockchainTransaction, receivers: readonly (string | null | undefined)[]) =>
  receiversOf(payment).some((to) => receivers.some((receiver) => Tools.isSameAddress(to, receiver)))

/** Tells which other payments claim the same: one of them all can arrive. */
export const isRivalOf =
  (payment: BlockchainTransaction) =>
  (other: BlockchainTransaction): boolean =>
    other.Hash !== payment.Hash && other.excludes(payment)

/** The history lists them by now. But who was told that nothing was sent may pay anew without having seen it there. */
export const arrived = new Set<BlockchainTransaction>()
