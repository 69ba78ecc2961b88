import { AppConfig } from '@core/globals'
import { Tools } from '@core/tools'
import { answer, type Callback, RefusedError, type Source } from '../../model'
import type { ChainNetworkDescriptor } from '../../network/ChainNetworkDescriptor'
import { type ServerLine, transactionId, wholeNumber } from '../../network/DataServerClient'
import { tokenUnits } from '../units'
import { UNSERVED } from './altChain'
import { type Row, statusOf } from './explorerRows'
import { type NodeConfig, NodeRpcClient } from './NodeRpcClient'
import type { AddressOperation, PartialSource } from './NorvikUtxoClient'

export type NodeLine = ServerLine & Pick<ChainNetworkDescriptor, 'SourceConfig'>

/** Without its index of transactions a node can only say that one is not in its pool. */
const NOT_ON_CHAIN = /No such mempool or blockchain transaction/i
const INVALID = 'invalid input parameters'

const smallest = (coins: unknown) => (coins === undefined ? undefined : tokenUnits.defaultToMiniToken(String(coins), 8))

/** A node's transaction in the names of the models. It has no inputs and outputs: a payment keeps those that it knows. */
const nodeTransaction = (row: Row): Source => ({
  Hash: row.txid,
  ...statusOf(row.confirmations),
  TxFee: smallest(row.fee),
  FromAddress: row.sendingaddress,
  ToAddress: row.referenceaddress,
  TypeInt: row.type_int,
  PropertyID: row.propertyid,
  OmniTokenAmount: smallest(row.amount),
  Time: Number(row.blocktime ?? 0) * 1000,
  BlockNumber: Number(row.block ?? 0),
  BlockHash: row.blockhash ?? null,
  IndexInBlock: row.positioninblock ?? 0,
})

/** The user's own node. It takes and tells transactions, but knows nothing of addresses beyond their Omni tokens. */
export class NodeSource implements PartialSource {
  readonly lacks: readonly AddressOperation[] = [
    'getBalance',
    'getUnspentList',
    'getTransactionList',
    'getMoreTransactionList',
  ]
  readonly BCHRpc: NodeRpcClient | null
  readonly BROWSER_URL: string | null
  readonly ChainID: number
  /** Between the explorer's address and a transaction's hash. */
  protected readonly link: string = '/tx/'

  /** `builtIn` serves a line that names no node. */
  constructor({ ChainID, SourceConfig, BrowserUrl, spec }: NodeLine, builtIn?: NodeConfig) {
    const isMain = ChainID === 1
    const config = (SourceConfig as NodeConfig | undefined) ?? builtIn
    this.ChainID = isMain ? 1 : UNSERVED
    this.BCHRpc = config ? new NodeRpcClient(config) : null
    this.BROWSER_URL = (isMain && (BrowserUrl || AppConfig.Settings.explorers[spec.list])) || null
  }
  get isNetworkValid(): boolean {
    return this.ChainID > 0 && this.BCHRpc !== null
  }

  getCurrentBlock(callback: Callback<number>): void {
    this.use(callback, async (node) => Number(wholeNumber(await node.call('getblockcount'))))
  }
  /** Of an Omni token, not of the coin. */
  getBalance(owner: string, propertyId: number, callback: Callback<Source> = () => {}): void {
    this.use(callback, async (node) => {
      if (!owner || !(propertyId > 0)) throw new RefusedError(INVALID)
      const address = Tools.removeHexHeader(owner)
      return { ...(await node.call<Row>('omni_getbalance', address, propertyId)), address, propertyId }
    })
  }
  getTransaction(hash: string, callback: Callback<Source>): void {
    this.use(callback, async (node) => {
      if (!hash) throw new RefusedError(INVALID)
      const row = await node
        .call<Row | null>('getrawtransaction', Tools.removeHexHeader(hash), 1)
        .catch((error: Error) => {
          throw NOT_ON_CHAIN.test(error.message) ? error : new Error(error.message)
        })
      if (!row) throw new Error('found no transaction!')
      return nodeTransaction(row)
    })
  }
  sendRawTx(rawTx: string, callback: Callback<string>): void {
    this.use(callback, async (node) =>
      transactionId(await node.call('sendrawtransaction', Tools.removeHexHeader(rawTx))),
    )
  }
  urlToBrowserTransaction(hash: string): string | null {
    return this.BROWSER_URL && this.BROWSER_URL + this.link + Tools.removeHexHeader(hash)
  }

  private use<T>(callback: Callback<T>, question: (node: NodeRpcClient) => Promise<T>): void {
    answer(callback, this.BCHRpc ? question(this.BCHRpc) : Promise.reject(new RefusedError('BCHRpc is null')))
  }
}

/** BCH and BCHA share their built-in node. */
export class BchRPCNetwork extends NodeSource {
  constructor(line: NodeLine) {
    super(line, AppConfig.Settings.nodes.BCH)
  }
}
