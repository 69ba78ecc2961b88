import { type Source, unlessRefused } from '../model'
import { hearServers } from '../network/hear'
import type { BlockChainCoin } from './BlockChainCoin'
import { BlockchainTransaction } from './BlockchainTransaction'

/** So many of the newest payments with somebody are compared. */
const NEWEST = 10

/** The details of a Bitcoin payment name each address whose coins it has spent, and each that got some. */
const partiesOf = (one: BlockchainTransaction): string[] => {
  const crystals = [...(one.InputCrystals ?? []), ...(one.OutputCrystals ?? [])]
  return [one.ShowFromAddress, one.ShowToAddress, ...crystals.flatMap(({ OwnerAddress }) => OwnerAddress ?? [])]
}
/** Its details are those of the call that has carried it out. */
const isOrder = (one: BlockchainTransaction) => one.BelongToWallet?.isMultisigAccount && one.TxDirection() === 'SEND'

/**
 * Whether a server denies that one of these coins has paid somebody, or got money from there. But for what was sent from here,
 * only servers tell that: one that lies names itself, or makes the payment up, and waits for the address to be paid again.
 */
export async function isPartyDenied(
  coins: readonly BlockChainCoin[],
  isParty: (address: string) => boolean,
): Promise<boolean> {
  const isWithIt = (one: BlockchainTransaction | null) => !!one && partiesOf(one).some(isParty)
  const isTold = (one: BlockchainTransaction) => !one.isLocalSendTx && isWithIt(one) && !isOrder(one)
  const others = coins.filter((coin) => !isParty(coin.toHumanAddress(coin.Address ?? ''))) // all that came there names it
  const told = others.flatMap((coin) => coin.Transactions.filter(isTold)).toSorted(BlockchainTransaction.sortCompare)
  const denials = told.slice(0, NEWEST).map(async (payment) => {
    const answers = await hearServers(payment.RunInNetwork, async ({ Network }) => {
      const details: Source | null = await unlessRefused(payment.askForDetails(Network!))
      // Somebody else may have had the tokens sent
      const parts = [details ?? [], details?.RC20Txs ?? []].flat() as Source[]
      return parts.some((part) => isWithIt(payment.Coin!.newTransaction(part)))
    })
    return !answers.every(Boolean)
  })
  return (await Promise.all(denials)).some(Boolean)
}
