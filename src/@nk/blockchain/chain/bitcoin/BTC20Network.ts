import { AppConfig, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { Callback, Source } from '../../model'
import type { ChainDataSource } from '../../network/ChainDataSource'
import { ChainNetworkDescriptor, type NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { DataServerClient, historyOf } from '../../network/DataServerClient'
import { Pager } from '../evm/pager'
import type { Listed } from '../utxo/NorvikUtxoClient'

export interface ListQuestion {
  readonly address: string
  /** The ticker, exact in every letter. */
  readonly tokenName: string
  readonly currentTxList?: readonly Listed[]
}
export interface TokenHistory {
  readonly address: string
  readonly tokenName: string
  readonly transactionList: readonly Source[]
  /** Rows of the page, those of other tokens included. */
  readonly received: number
}

interface Row {
  readonly txid: string
  readonly valid: boolean
  readonly blockhash?: string
  readonly fee?: string | number
  readonly from?: string
  readonly to?: string
  readonly inscriptionId: string
  /** In whole tokens. */
  readonly amount: string
  /** Seconds. */
  readonly blocktime: number
  readonly height?: number
  readonly ticker: string
}
type Detail = { readonly detail?: readonly Row[] } | null

export function decodeBTC20TxData(row: Row) {
  if (!row.from || !row.to) return null
  const { ACCEPT, PENDING, FAIL } = BlockchainDef.TX_RECEIPT_STATUS
  return {
    Hash: row.txid,
    ReceiptStatus: !row.blockhash ? PENDING : row.valid ? ACCEPT : FAIL,
    TxFee: String(row.fee ?? 0),
    FromAddress: row.from,
    ToAddress: row.to,
    InscriptionId: row.inscriptionId,
    BTC20TokenAmount: row.amount,
    ...(row.blocktime > 0 && { Time: row.blocktime * 1000 }), // what waits for its block has none
    BlockNumber: row.blockhash ? Number(row.height ?? 0) : 0, // what waits has the height 4194303
    BlockHash: row.blockhash || null,
    IndexInBlock: 0,
  }
}
export const decodeBTC20TxListData = (rows: readonly (Row | null)[], tokenName: string) =>
  rows
    .map((row) => (row?.ticker === tokenName ? decodeBTC20TxData(row) : null))
    .filter((record) => record !== null)
    .map((record) => ({ ...record, isUpdateFromListApi: true }))

const PAGE = 20

/** The client of an indexer of BRC-20 tokens. */
export class BTC20ApiNetwork extends DataServerClient implements ChainDataSource {
  protected override readonly successCode = 0
  private readonly pager = new Pager<ListQuestion, TokenHistory>(PAGE, ({ address, tokenName }, page, callback) => {
    const path = `/address/${address}/brc20/${encodeURIComponent(tokenName)}/history`
    const range = { type: 'transfer', start: (page - 1) * PAGE, limit: PAGE }
    this.get(path, range, callback, (data: Detail) => {
      const rows = data?.detail ?? []
      const transactionList = historyOf(address, decodeBTC20TxListData(rows, tokenName))
      return { address, tokenName, transactionList, received: rows.length }
    })
  })

  protected override get identity() {
    return { Authorization: `Bearer ${this.token}` }
  }

  /** From a public explorer: the indexer doesn't tell. */
  getCurrentBlock(callback: Callback<number>): void {
    this.pushRequest<number>({
      model: 'GET',
      urls: [`${AppConfig.Settings.explorers.BTC}/api/blocks/tip/height`],
      callback: ({ error, msg, data }) =>
        callback({ error: error || !data, msg: error ? msg : '', data: data || null }),
    })
  }

  getBalance(
    address: string,
    ticker: string,
    callback: Callback<{ address: string; Symbol: string; balance: string }>,
  ) {
    const path = `/address/${address}/brc20/${encodeURIComponent(ticker)}/info`
    this.get(path, {}, callback, ({ availableBalance }: { availableBalance: string }) => {
      return { address, Symbol: ticker, balance: availableBalance }
    })
  }

  getTransactionList(question: ListQuestion, callback: Callback<TokenHistory>): void {
    this.pager.newer(question, callback)
  }
  getMoreTransactionList(question: ListQuestion, callback: Callback<TokenHistory>): void {
    this.pager.older(question, callback)
  }

  getTransaction(hash: string, callback: Callback<Source>, ticker = ''): void {
    if (!hash) return callback({ error: true, msg: 'invalid input parameters', data: null })
    const path = `/brc20/${encodeURIComponent(ticker)}/tx/${Tools.removeHexHeader(hash)}/history`
    const withConfirmations: Callback<ReturnType<typeof decodeBTC20TxData>> = (reply) => {
      const record = reply.data
      if (reply.error || !record)
        return callback({ error: true, msg: reply.msg || 'found no transaction!', data: null })
      this.getCurrentBlock(({ data: tip }) => {
        const ConfirmBlock = record.BlockNumber > 0 ? (tip ?? 0) - record.BlockNumber + 1 : 0
        callback({ error: false, msg: '', data: tip && ConfirmBlock > 0 ? { ...record, ConfirmBlock } : record })
      })
    }
    this.get(path, { type: 'inscribe-deploy', start: 0, limit: PAGE }, withConfirmations, (data: Detail) => {
      const row = data?.detail?.[0]
      return row ? decodeBTC20TxData(row) : null
    })
  }

  /** The transactions of a transfer go to Bitcoin's own server. */
  sendRawTx(_rawTx: string, callback: Callback<string>): void {
    callback({ error: true, msg: 'An indexer takes no transactions.', data: null })
  }
  urlToBrowserTransaction(hash: string): string | null {
    if (!this.BROWSER_URL) return null
    return `${this.BROWSER_URL}/tx/${Tools.removeHexHeader(hash)}${this.ChainID === 1 ? '/transfer' : ''}`
  }
}

export class BTC20Network extends ChainNetworkDescriptor {
  declare readonly Network: BTC20ApiNetwork | null
  static override readonly spec: NetworkSpec = {
    list: 'BTC20',
    names: { Mainnet: 1, Testnet3: 3 },
    keys: ['network', 'type', 'sourceConfig', 'browserUrl?', 'apiUrl?'],
    sources: {
      APIBTC20: {
        type: 'BTC20ApiNetwork',
        Client: BTC20ApiNetwork,
        needs: ['apiUrl'],
        same: ['network', 'type', 'sourceConfig'],
      },
      NorvikBTC20: { type: 'NorvikBTC20', needs: ['apiUrl'], same: null },
    },
    unchecked: true,
  }
}
