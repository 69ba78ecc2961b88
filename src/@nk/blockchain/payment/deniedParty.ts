import { Tools } from '@core/tools'
import { contractAccount, type EvmLine } from '../chain/evm/source'
import { type Source, unlessRefused } from '../model'
import type { ChainNetworkDescriptor } from '../network/ChainNetworkDescriptor'
import { hearServers } from '../network/hear'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { BlockchainTransaction, type Crystal } from '../coin/BlockchainTransaction'

/** So many of the newest payments with somebody are compared. */
const NEWEST = 10

const ownersOf = (crystals: readonly Crystal[] = []) => crystals.flatMap(({ OwnerAddress }) => OwnerAddress ?? [])
/** The details of a Bitcoin payment name each address whose coins it has spent, and each that got some. */
export const payersOf = (one: BlockchainTransaction) => [one.ShowFromAddress, ...ownersOf(one.InputCrystals)]
const partiesOf = (one: BlockchainTransaction) => [...payersOf(one), one.ShowToAddress, ...ownersOf(one.OutputCrystals)]
/** Else a server that lies could borrow the hash of any payment of its own. */
const isPaidByUser = (one: BlockchainTransaction, { Address, ShowAddress }: BlockChainCoin) =>
  payersOf(one).some((payer) => Tools.isSameAddress(payer, Address) || Tools.isSameAddress(payer, ShowAddress))
/** The details of what a contract account has paid in its chain's coin are those of the call that has carried it out. */
function toldBy(
  server: ChainNetworkDescriptor,
  payment: BlockchainTransaction,
  isSent: boolean,
): Promise<Source | null> {
  const isOrder = payment.Coin?.isGasToken && isSent
  const contract = isOrder && contractAccount(payment.Coin!.BelongToWallet)?.MultisigNetwork
  return contract
    ? contract.paidBy(payment.Hash, server as EvmLine)
    : unlessRefused(payment.askForDetails(server.Network!))
}

/**
 * Whether a server denies that one of these coins has paid somebody, or got money from there. But for what was sent from here,
 * only servers tell that: one that lies names itself, or makes the payment up, and waits for the address to be paid again.
 */
export async function isPartyDenied(
  coins: readonly BlockChainCoin[],
  isParty: (address: string) => boolean,
): Promise<boolean> {
  const isWithIt = (one: BlockchainTransaction) => partiesOf(one).some(isParty)
  const isTold = (one: BlockchainTransaction) => !one.isLocalSendTx && isWithIt(one)
  const others = coins.filter((coin) => !isParty(coin.toHumanAddress(coin.Address ?? ''))) // all that came there names it
  const told = others.flatMap((coin) => coin.Transactions.filter(isTold)).toSorted(BlockchainTransaction.sortCompare)
  const denials = told.slice(0, NEWEST).map(async (payment) => {
    const coin = payment.Coin!
    const isSent = payment.TxDirection() === 'SEND'
    const answers = await hearServers(payment.RunInNetwork, async (server) => {
      const details = await toldBy(server, payment, isSent)
      // Somebody else may have had the tokens sent
      const parts = [details ?? [], details?.RC20Txs ?? []].flat() as Source[]
      const named = parts.flatMap((part) => coin.newTransaction(part) ?? []).filter(isWithIt)
      return named.some((one) => !isSent || isPaidByUser(one, coin))
    })
    return !answers.every(Boolean)
  })
  return (await Promise.all(denials)).some(Boolean)
}
