import { type Source, unlessRefused } from '../model'
import { hearServers } from '../network/hear'
import type { BlockChainCoin } from './BlockChainCoin'
import type { BlockchainTransaction } from './BlockchainTransaction'

/** So many of the newest payments from there are compared. */
const NEWEST = 10

/** The details of a Bitcoin payment name each address whose coins it has spent. */
export const sendersOf = ({ ShowFromAddress, InputCrystals = [] }: BlockchainTransaction): string[] => [
  ShowFromAddress,
  ...InputCrystals.flatMap(({ OwnerAddress }) => OwnerAddress ?? []),
]

/**
 * Whether a server denies that the coin has got money from there. Who has paid is what servers say: one that lies names itself,
 * or makes the payment up, and waits to be paid back.
 */
export async function isPayerDenied(coin: BlockChainCoin, isPayer: (address: string) => boolean): Promise<boolean> {
  const isFromThere = (one: BlockchainTransaction | null) => !!one && sendersOf(one).some(isPayer)
  const received = coin.Transactions.filter((one) => isFromThere(one) && one.TxDirection(coin.Address) === 'RECEIPT')
  const asked = received.slice(0, NEWEST).map(async (payment) => {
    const told = await hearServers(payment.RunInNetwork, async ({ Network }) => {
      const details: Source | null = await unlessRefused(payment.askForDetails(Network!))
      // Somebody else may have had the tokens sent
      const parts = [details ?? [], details?.RC20Txs ?? []].flat() as Source[]
      return parts.some((part) => isFromThere(coin.newTransaction(part)))
    })
    return !told.every(Boolean)
  })
  return (await Promise.all(asked)).some(Boolean)
}
