import { contractAccount, type EvmLine } from '../chain/evm/source'
import { type Source, unlessRefused } from '../model'
import type { ChainNetworkDescriptor } from '../network/ChainNetworkDescriptor'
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
/** In the smallest unit, as the owner of its coin sees it. */
const amountOf = (one: BlockchainTransaction): bigint =>
  BigInt(one.AmountString(one.spendsOutputs ? one.Coin?.Address : undefined).minimumUnit)
/** The details of what a contract account has paid in its chain's coin are those of the call that has carried it out. */
function toldBy(server: ChainNetworkDescriptor, payment: BlockchainTransaction): Promise<Source | null> {
  const isOrder = payment.Coin?.isGasToken && payment.TxDirection() === 'SEND'
  const contract = isOrder && contractAccount(payment.BelongToWallet)?.MultisigNetwork
  return contract
    ? contract.paidBy(payment.Hash, server as EvmLine)
    : unlessRefused(payment.askForDetails(server.Network!))
}

/**
 * Whether a server denies that one of these coins has paid somebody, or got money from there, or tells of less. But for what was
 * sent from here, only servers tell that: one that lies names itself, or makes the payment up, and waits for the address to be paid
 * again. Anybody can send a little, and list transfers of nothing in the name of others.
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
    const isOfCoin = ({ ContractAddress: contract }: Source) =>
      (contract ? coin.toMachineAddress(String(contract)) : null) === coin.ContractAddress
    const answers = await hearServers(payment.RunInNetwork, async (server) => {
      const details = await toldBy(server, payment)
      // Somebody else may have had the tokens sent, and anybody can have worthless ones move besides
      const parts = ([details ?? [], details?.RC20Txs ?? []].flat() as Source[]).filter(isOfCoin)
      const payments = parts.flatMap((part) => coin.newTransaction(part) ?? [])
      return payments.some((one) => isWithIt(one) && amountOf(one) >= amountOf(payment))
    })
    return !answers.every(Boolean)
  })
  return (await Promise.all(denials)).some(Boolean)
}
