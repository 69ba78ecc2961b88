import { AppConfig, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import { readRows } from '../../coin/soundRows'
import { answer, type Callback, type Source } from '../../model'
import type { ChainDataSource } from '../../network/ChainDataSource'
import { ChainNetworkDescriptor, type NetworkConfig, type NetworkSpec } from '../../network/ChainNetworkDescriptor'
import {
  DataServerClient,
  existing,
  historyOf,
  type ServerLine,
  transactionId,
  wholeNumber,
} from '../../network/DataServerClient'
import { CURSOR } from '../../network/paging'
import { type NodeConfig, NodeRpcClient } from '../utxo/NodeRpcClient'
import { type Listed, pageFields } from '../utxo/NorvikUtxoClient'

export interface TokenBalance {
  readonly address: string
  readonly propertyId: number
  /** In the smallest unit. */
  readonly balance: string
}
export interface ListQuestion {
  readonly address: string
  readonly propertyID: number
  /** What the maker's server pages by; a node takes the number of the page. */
  readonly currentTxList?: readonly Listed[]
  readonly page?: number
}
export interface TokenHistory {
  readonly address: string
  readonly propertyID: number
  readonly transactionList: readonly Source[]
}
/** Where the balances and transfers of Omni tokens come from. */
export interface OmniSource extends ChainDataSource {
  getBalance(address: string, propertyId: number, callback: Callback<TokenBalance>): void
  getTransactionList(question: ListQuestion, callback: Callback<TokenHistory>): void
  getMoreTransactionList(question: ListQuestion, callback: Callback<TokenHistory>): void
}

interface Row {
  readonly txId: string
  readonly confirmed: string | number
  readonly fee: string | number
  readonly sendingAddress: string
  readonly referenceAddress: string
  readonly propertyId: string | number
  readonly amount: string | number
  /** Seconds. */
  readonly txTime?: number
  readonly blockNumber?: string | number
  readonly blockHash?: string
  /** False: it has its block, but has moved nothing. */
  readonly valid?: boolean
}

export function decodeOmniTxData(row: Row) {
  const { ACCEPT, PENDING, FAIL } = BlockchainDef.TX_RECEIPT_STATUS
  const confirmed = Number(row.confirmed)
  return {
    Hash: row.txId,
    ReceiptStatus: row.valid === false ? FAIL : confirmed > BlockchainDef.TX_CONFIRMATION_BLOCK ? ACCEPT : PENDING,
    TxFee: String(row.fee),
    FromAddress: row.sendingAddress,
    ToAddress: row.referenceAddress,
    PropertyID: Number(row.propertyId),
    OmniTokenAmount: String(row.amount),
    Time: row.txTime ? row.txTime * 1000 : Date.now(),
    BlockNumber: Number(row.blockNumber ?? 0),
    BlockHash: row.blockHash ?? null,
    IndexInBlock: 0,
    ConfirmBlock: Math.max(0, confirmed),
    isPoolTx: confirmed < 0,
  }
}
/** The transfers of one token, as rows of its history. */
export const decodeOmniTxListData = (rows: unknown, propertyID: number) =>
  readRows(rows, (row: Row) =>
    Number(row.propertyId) === propertyID ? { ...decodeOmniTxData(row), isUpdateFromListApi: true } : null,
  )

/** The client of the maker's Omni data server. */
export class NorvikOmniNetwork extends DataServerClient implements OmniSource {
  getCurrentBlock(callback: Callback<number>): void {
    this.get('/latestblocknum', {}, callback, Number)
  }
  getBalance(owner: string, propertyId: number, callback: Callback<TokenBalance>): void {
    const address = Tools.removeHexHeader(owner)
    const fields = { propertyid: propertyId, usdtAddress: address }
    this.post('/balance', fields, callback, (balance: string) => ({
      address,
      propertyId,
      balance: wholeNumber(balance),
    }))
  }
  getTransactionList(question: ListQuestion, callback: Callback<TokenHistory>): void {
    this.list(question, 'newer', callback)
  }
  getMoreTransactionList(question: ListQuestion, callback: Callback<TokenHistory>): void {
    this.list(question, 'older', callback)
  }
  private list(
    { address, propertyID, currentTxList: held }: ListQuestion,
    way: 'newer' | 'older',
    callback: Callback<TokenHistory>,
  ) {
    const fields = { address, propertyid: propertyID, size: 20, ...pageFields(held, way) }
    const read = (rows: unknown) => {
      const transactionList = historyOf(address, decodeOmniTxListData(rows, propertyID))
      return { address, propertyID, transactionList }
    }
    this.page('/transactionlist', fields, CURSOR, callback, read, { held, isMixed: true })
  }
  getTransaction(hash: string, callback: Callback<Source>): void {
    if (!hash) return callback({ error: true, msg: 'invalid input parameters', data: null })
    const fields = { transactionHash: Tools.removeHexHeader(hash) }
    this.post('/transactioninfo', fields, callback, (row: Row | null) => decodeOmniTxData(existing(row)))
  }
  sendRawTx(rawTx: string, callback: Callback<string>): void {
    const fields = { signedTransactionData: Tools.removeHexHeader(rawTx) }
    this.send('/sendRawTransactione', fields, callback, transactionId)
  }
  urlToBrowserTransaction(hash: string): string | null {
    return this.BROWSER_URL && `${this.BROWSER_URL}/tx/${Tools.removeHexHeader(hash)}`
  }
}

interface NodeTransfer {
  readonly txid: string
  readonly fee: string
  readonly sendingaddress: string
  readonly referenceaddress: string
  readonly propertyid: number
  /** Only plain transfers have one. */
  readonly amount?: string
  readonly valid?: boolean
  readonly confirmations: number
  readonly blocktime?: number
  readonly block?: number
  readonly blockhash?: string
}

/** Nodes write amounts of divisible tokens with all 8 decimals, others without. */
const smallest = (amount: string) => BigInt(amount.replace('.', '')).toString()
const rowOfNode = (transfer: NodeTransfer): Row => ({
  txId: transfer.txid,
  confirmed: transfer.confirmations || -1,
  fee: smallest(transfer.fee),
  sendingAddress: transfer.sendingaddress,
  referenceAddress: transfer.referenceaddress,
  propertyId: transfer.propertyid,
  amount: smallest(transfer.amount ?? '0'),
  valid: transfer.valid,
  txTime: transfer.blocktime,
  blockNumber: transfer.block,
  blockHash: transfer.blockhash,
})
const PAGE = 20

/** The user's own Omni node, which has to watch the wallet's address. */
export class OmniRPCNetwork implements OmniSource {
  readonly ChainID: number
  private readonly node: NodeRpcClient
  private readonly BROWSER_URL: string | null

  constructor({ ChainID, SourceConfig, BrowserUrl }: ServerLine & Pick<ChainNetworkDescriptor, 'SourceConfig'>) {
    this.ChainID = ChainID
    this.node = new NodeRpcClient((SourceConfig ?? {}) as NodeConfig)
    this.BROWSER_URL = BrowserUrl || AppConfig.Settings.explorers.OMNI || null
  }
  get isNetworkValid(): boolean {
    return this.ChainID > 0
  }

  getCurrentBlock(callback: Callback<number>): void {
    answer(callback, this.node.call<number>('getblockcount'))
  }
  getBalance(address: string, propertyId: number, callback: Callback<TokenBalance>): void {
    const balance = this.node.call<{ balance: string }>('omni_getbalance', address, propertyId)
    answer(
      callback,
      balance.then((reply) => ({ address, propertyId, balance: smallest(reply.balance) })),
    )
  }
  getTransactionList({ address, propertyID, page = 0 }: ListQuestion, callback: Callback<TokenHistory>): void {
    const transfers = this.node.call<NodeTransfer[]>('omni_listtransactions', address, PAGE, page * PAGE)
    const list = transfers.then((rows) => decodeOmniTxListData(rows.map(rowOfNode), propertyID))
    answer(
      callback,
      list.then((transactionList) => ({ address, propertyID, transactionList })),
    )
  }
  getMoreTransactionList(question: ListQuestion, callback: Callback<TokenHistory>): void {
    this.getTransactionList(question, callback)
  }
  getTransaction(hash: string, callback: Callback<Source>): void {
    const transfer = this.node.call<NodeTransfer>('omni_gettransaction', Tools.removeHexHeader(hash))
    answer(
      callback,
      transfer.then((reply) => decodeOmniTxData(rowOfNode(reply))),
    )
  }
  sendRawTx(rawTx: string, callback: Callback<string>): void {
    answer(callback, this.node.call<string>('sendrawtransaction', Tools.removeHexHeader(rawTx)))
  }
  urlToBrowserTransaction(hash: string): string | null {
    return this.BROWSER_URL && `${this.BROWSER_URL}/tx/${Tools.removeHexHeader(hash)}`
  }
}

export class OmniNetwork extends ChainNetworkDescriptor {
  declare readonly Network: OmniSource | null
  static override readonly spec: NetworkSpec = {
    list: 'OMNI',
    names: { Mainnet: 1, Testnet3: 3 },
    keys: ['network', 'type', 'sourceConfig', 'browserUrl?', 'apiUrl?'],
    sources: {
      Rpc: {
        type: 'OmniRpcDataSource',
        Client: OmniRPCNetwork,
        needs: ['apiUrl'],
        same: ['network', 'type', 'sourceConfig'],
      },
      NorvikOmni: {
        type: 'NorvikOmniNetwork',
        Client: NorvikOmniNetwork,
        needs: ['apiUrl'],
        same: ['network', 'apiUrl'],
      },
    },
    unchecked: true,
  }
  static override defaultTestNetworkList(): readonly NetworkConfig[] {
    const sourceConfig = AppConfig.Settings.nodes.OmniTest
    return [{ network: 'Testnet3', type: 'OmniRpcDataSource', sourceConfig, apiUrl: `http://${sourceConfig.host}` }]
  }
}
