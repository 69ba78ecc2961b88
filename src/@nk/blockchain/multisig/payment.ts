import { BigNumber } from '@core/bigNumber'
import { RedEvave } from '@core/globals'
import { lineOf } from '../chain/evm/source'
import { NorvikDAduriToken } from '../chain/evm/token'
import type { NorvikDAduriTransaction } from '../chain/evm/transaction'
import { registered } from '../chain/registry'
import { supportTokenInfo } from '../chain/offeredCoins'
import { createCoinWithInfo, mainCoinsOfChain } from '../chain/supportedCoins'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { isSoundRow } from '../coin/soundRows'
import { ask, type Source } from '../model'
import type { ChainDataSource, LastNft, NftPage } from '../network/ChainDataSource'
import { isNft, type NFT } from '../wallet/NFTHolder'
import { type Candidate, type Checked, checkRequest, type SignRequest } from './check'
import { callOf, isOneOfAKind } from './order'

/** A payment as a sign request tells it. Nothing ties that to the hash. */
export interface ClaimedPayment {
  readonly FromAddress: string
  readonly ToAddress: string
  /** For an NFT its name. */
  readonly TokenSymbol: string
  /** Absent for an NFT that exists once. */
  readonly AmountDefaultUnit?: string
  readonly ImageUrl?: string
  /** What a payment of the chain's coin calls. */
  readonly ContractData?: string
}
export interface PaymentSignRequest extends SignRequest {
  readonly Transaction: ClaimedPayment
}
export interface PaymentCandidate extends Candidate {
  readonly transaction: NorvikDAduriTransaction<object>
}

const symbolOf = (coin: BlockChainCoin): string => (isNft(coin) ? (coin.Name ?? '') : coin.Symbol)

export function describePayment(transaction: NorvikDAduriTransaction<object>): ClaimedPayment {
  const { FromAddress, ToAddress, Coin: coin } = transaction
  return {
    FromAddress,
    ToAddress,
    TokenSymbol: coin ? symbolOf(coin) : transaction.TokenSymbol,
    ...(!isOneOfAKind(coin) && { AmountDefaultUnit: transaction.AmountString().defaultUnit }),
    ...(isNft(coin) && coin.HttpImageUrl && { ImageUrl: coin.HttpImageUrl }),
    ...(coin?.isGasToken && transaction.ContractData && { ContractData: transaction.ContractData }),
  }
}

/** The payment that the request's hash stands for, if it is the one that the request tells of. */
export async function checkPayment(request: PaymentSignRequest): Promise<Checked<PaymentCandidate> | null> {
  const checked = await checkRequest(request, paymentsLike(request.BelongToChain ?? '', request.Transaction))
  await checked?.transaction.checkBeforeSigning()
  return checked
}

async function* paymentsLike(chain: string, claim: ClaimedPayment): AsyncGenerator<PaymentCandidate> {
  for await (const coins of coinsAt(chain, claim.FromAddress))
    for (const coin of coins) {
      const transaction = symbolOf(coin) === claim.TokenSymbol && transferOf(coin, claim)
      if (transaction) yield { account: claim.FromAddress, call: callOf(transaction), transaction }
    }
}

function transferOf(coin: BlockChainCoin, { ToAddress, AmountDefaultUnit: amount, ContractData }: ClaimedPayment) {
  if (isOneOfAKind(coin) !== (amount === undefined)) return null
  if (isNft(coin)) return coin.createTransfer(ToAddress, amount ?? 0, 0, 0)
  if (!(coin instanceof NorvikDAduriToken)) return null
  const smallest = BigNumber(amount!).div(coin.formatValue('1').defaultUnit)
  const data = coin.isGasToken ? (ContractData ?? null) : null
  return coin.createNewTransaction(ToAddress, smallest, 0, 0, data, 0, true) as NorvikDAduriTransaction | null
}

/** A server may repeat itself. */
const MOST_PAGES = 20

/** Any number of strangers' may have come after the one that is sent. */
async function* nftPages(client: ChainDataSource, address: string): AsyncGenerator<readonly object[]> {
  let lastNft: LastNft | undefined
  for (let page = 0; page < MOST_PAGES; page++) {
    const { nftInfoList } = await ask<NftPage>((callback) =>
      lastNft
        ? client.getMoreNftTokenList!({ address, lastNft }, callback)
        : client.getNftTokenList!({ address }, callback),
    )
    if (nftInfoList.length === 0) return
    yield nftInfoList
    lastNft = nftInfoList.at(-1) as LastNft
    if (!client.getMoreNftTokenList) return
  }
}

/** What an address may send, as coins of no wallet. The server is asked only once what the phone knows is used up. */
async function* coinsAt(chain: string, Address: string): AsyncGenerator<readonly BlockChainCoin[]> {
  const owner = { BelongToChain: chain, Address, WalletID: null }
  const build = (infos: readonly object[]) =>
    (infos as Source[]).filter(isSoundRow).flatMap((info) => createCoinWithInfo({ ...info, ...owner }) ?? [])
  const { tokens = {}, nfts } = registered.get(chain) ?? {}

  yield mainCoinsOfChain(chain, owner)
  for (const Contract of Object.keys(tokens))
    yield build(supportTokenInfo(Contract, RedEvave.CurrentWallet).map((info) => ({ Contract, ...info })))
  yield RedEvave.Blockchain.multisigModuleOfChain(chain)?.heldAccount(Address)?.HoldingNFToken ?? []

  const client = lineOf(chain)?.Network
  if (client?.getAllAttentionTokenList)
    yield build(await ask<object[]>((callback) => client.getAllAttentionTokenList!(Address, callback)).catch(() => []))
  if (!nfts || !client?.getNftTokenList) return
  const held: NFT[] = []
  for await (const infos of nftPages(client, Address)) {
    const page = build(infos).filter(isNft)
    held.push(...page)
    yield page
  }
  // Where the server has no name, the requester has it from the NFT's own metadata. That of a stranger's may never come
  const unnamed = held.filter(({ Name, TokenID }) => Name === `#${TokenID}`)
  const asked = new Map(unnamed.map((nft) => [nft, nft.getMetadata()]))
  while (asked.size > 0) {
    const named = await Promise.race(asked.values())
    asked.delete(named)
    yield [named]
  }
}
