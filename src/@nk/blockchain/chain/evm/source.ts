import { _t, RedEvave } from '@core/globals'
import { type Callback, LateAnswer, type Source } from '../../model'
import type { MultisigAccount } from '../../multisig/multisigModule'
import type { ChainDataSource } from '../../network/ChainDataSource'
import type { Doubts } from '../../network/DataServerClient'
import type { ChainNetworkDescriptor } from '../../network/ChainNetworkDescriptor'
import type { ListedTransaction } from '../../network/paging'
import type { WalletAccount } from '../../wallet/WalletAccount'

export interface BalanceReply {
  readonly address: string
  readonly balance: string
}
export interface TokenBalanceReply extends BalanceReply {
  readonly contractAddress: string
}
export interface NonceReply {
  readonly address: string
  readonly nonce: number
}
export interface ListReply {
  readonly address: string
  readonly contractAddress?: string
  readonly transactionList: readonly Source[]
  /** How many rows an explorer's page had, where some were left out. */
  readonly received?: number
}

export interface ListQuery {
  readonly address: string
  /** For a token's history. */
  readonly contractAddress?: string
  /** Newest first. */
  readonly currentTxList?: readonly ListedTransaction[]
  /** Whether the coin has no use for a row. */
  readonly leavesOut?: (row: Source) => boolean
}
type List = (query: ListQuery, callback: Callback<ListReply>) => void

export interface RpcRequest {
  readonly jsonrpc: '2.0'
  readonly method: string
  readonly params: readonly unknown[]
  readonly id: number
}

/** What the models of the EVM family ask of a chain's source. An operation that a source lacks is absent. */
export interface EvmDataSource extends ChainDataSource {
  getBalance(address: string, callback: Callback<BalanceReply>, doubts?: Doubts<BalanceReply>): void
  getTransactionCount(address: string, callback: Callback<NonceReply>): void
  getTransactionCountWithPending?(address: string, callback: Callback<NonceReply>): void
  getTransactionList: List
  getMoreTransactionList?: List
  getInternalTransactionList?: List
  getMoreInternalTransactionList?: List
  getContractTokenBalance(
    address: string,
    contractAddress: string,
    callback: Callback<TokenBalanceReply>,
    doubts?: Doubts<TokenBalanceReply>,
  ): void
  getContractTokenTransactionList: List
  getMoreContractTokenTransactionList?: List
  callRpc(request: RpcRequest, callback: Callback<unknown>): void
  /** The height, but on TRON. */
  getCurrentBlock?(callback: Callback<unknown>): void
}

/** A descriptor of an EVM chain, or of one that speaks like it. */
export type EvmLine = ChainNetworkDescriptor & {
  readonly Network: EvmDataSource | null
  readonly BrowserAPIChainID?: number
}

/** The line of a chain: the wallet's, or else the app's. */
export const lineOf = (chain: string, wallet?: WalletAccount | null): EvmLine | null =>
  (wallet?.networks ?? RedEvave.Blockchain).getNetworkOfChain(chain) as EvmLine | null

/** The answer to a question that goes to the app's line. Once the app has moved, it is about another network. */
export async function onAppLine<Answer>(chain: string, answer: Promise<Answer>): Promise<Answer> {
  const line = lineOf(chain)
  const value = await answer
  if (line && !line.servesSameChain(lineOf(chain))) throw new LateAnswer(_t('common.noAnswer'))
  return value
}

/** A wallet that is a contract on the chain counts its payments itself. */
export const contractAccount = (wallet: WalletAccount | null): MultisigAccount | null =>
  wallet?.isDAduriMultisigAccount ? (wallet as MultisigAccount) : null
