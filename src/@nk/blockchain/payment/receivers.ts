import { Tools } from '@core/tools'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'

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
