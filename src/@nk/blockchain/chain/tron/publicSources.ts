import { AppConfig, BlockchainDef } from '@core/globals'
import type { Fields } from '@core/httpRequest'
import { Tools } from '@core/tools'
import { answer, type Callback, type Source } from '../../model'
import { countOf, failure, historyOf, type ServerLine, wholeNumber } from '../../network/DataServerClient'
import { JsonClient, NOT_OFFERED, notOffered } from '../account/JsonClient'
import { Pager } from '../evm/pager'
import type { ListReply, RpcRequest } from '../evm/source'
import { NorvikDAduriUtil } from '../evm/util'
import { addressFromHex, addressToContractHex } from './address'
import { readBlock, readPermissions, refusalInWords } from './client'
import type { Permission, Permissions, TronBalance, TronBlock, TronListQuery, TronTokenBalance } from './client'
import { names } from './names'

const PAGE_SIZE = 30

type Text = string | number
type TxInfo = Source & { Hash: string; FromAddress: string; ToAddress: string }

interface ScanRow {
  hash: string
  timestamp: Text
  block: Text
  ownerAddress: string
  toAddress?: string
  amount?: Text
  tokenType?: string
  result?: string
  contractRet?: string
  confirmed?: boolean
  confirmations?: Text
  cost: Record<string, number | undefined>
  contractData: { contract_address?: string; asset_name?: string; amount?: Text }
  trc20TransferInfo?: Fields[]
}
interface ScanAccount {
  balances: { tokenName: string; balance: Text }[]
  trc20token_balances?: { tokenId: string; balance: Text }[]
  bandwidth?: { freeNetLimit: number; freeNetRemaining: number }
  ownerPermission?: Permission
  activePermissions?: Permission[]
}
interface GridRow {
  transaction_id: string
  block_timestamp: Text
  from: string
  to: string
  value: string
  type: string
  token_info: Fields
  internal_transactions?: (Fields & { callValueInfo?: { callValue?: number }[] })[]
}
interface GridPage {
  success: boolean
  message?: string
  data: GridRow[]
  meta?: { fingerprint?: string }
}

const { TRXTX, TRC10TX, TRC20TX } = names.TX_TYPE
const JSON_BODY = { 'Content-Type': 'application/json' }

function receiptOf({ result, contractRet, confirmed }: ScanRow): number | undefined {
  const { ACCEPT, FAIL } = BlockchainDef.TX_RECEIPT_STATUS
  // A call that has run out of energy is confirmed, too
  if ([result, contractRet].some((outcome) => outcome && outcome !== 'SUCCESS')) return FAIL
  return result || confirmed ? ACCEPT : undefined
}

/** The explorer counts TRX among the TRC10 tokens, under this id. */
const TRX_ID = '_'

function movedBy({ contractData, tokenType, amount, trc20TransferInfo = [] }: ScanRow) {
  const Amount = String(amount ?? contractData.amount ?? 0)
  const { asset_name: TRC10ID, contract_address } = contractData
  // Anybody may issue a token: it must not pass for TRX
  if (TRC10ID && TRC10ID !== TRX_ID && !contract_address) return { TxType: TRC10TX, Amount, TRC10ID }
  if (tokenType === 'trc10' || !contract_address) return { TxType: TRXTX, Amount }
  const RC20Txs = trc20TransferInfo.map((transfer, InnerIndex) => ({
    Amount: transfer.amount_str,
    ContractAddress: transfer.contract_address,
    FromAddress: transfer.from_address,
    ToAddress: transfer.to_address,
    TokenName: transfer.name,
    TokenSymbol: transfer.symbol,
    Decimal: transfer.decimals,
    InnerIndex,
  }))
  return { TxType: TRC20TX, RC20Txs }
}

const fromScan = (row: ScanRow): TxInfo => ({
  Hash: row.hash,
  Time: Number(row.timestamp),
  FromAddress: row.ownerAddress,
  ToAddress: row.toAddress || '0x0',
  BlockNumber: Number(row.block),
  ContractStatus: row.contractRet === 'SUCCESS' ? '0x1' : '0x0',
  ReceiptStatus: receiptOf(row),
  ConfirmBlock: Number(row.confirmations) || (row.confirmed ? BlockchainDef.TX_CONFIRMATION_BLOCK : 0),
  Cost: {
    NetUsage: row.cost.net_usage,
    NetFee: row.cost.net_fee,
    EnergyUsage: row.cost.energy_usage,
    EnergyFee: row.cost.energy_fee,
    EnergyUsageTotal: row.cost.energy_usage_total,
    OriginEnergyUsage: row.cost.origin_energy_usage,
    Fee: row.cost.fee,
  },
  ...movedBy(row),
})

const fromGrid = ({ token_info: token, ...row }: GridRow): TxInfo => ({
  Hash: row.transaction_id,
  Time: Number(row.block_timestamp),
  FromAddress: row.from,
  ToAddress: row.to,
  Amount: row.value,
  Type: row.type,
  ContractStatus: '0x1',
  ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.ACCEPT,
  TokenInfo: { Name: token.name, Symbol: token.symbol, Decimals: token.decimals, ContractAddress: token.address },
  InternalTransactions: row.internal_transactions?.map((inner) => ({
    InternalFromAddress: addressFromHex(String(inner.caller_address)),
    InternalToAddress: addressFromHex(String(inner.transferTo_address)),
    InternalTxId: inner.hash,
    Note: inner.note,
    InternalAmount: inner.callValueInfo?.[0]?.callValue || 0,
  })),
})

/** Leaves out, with a log line, the rows that can't be read. */
const decodeRows = <Row>(rows: readonly Row[], decode: (row: Row) => TxInfo): TxInfo[] =>
  rows.flatMap((row) => {
    try {
      return decode(row)
    } catch (error) {
      console.log('error: ', error)
      return []
    }
  })

const rpcResult = ({ result, error }: { result?: unknown; error?: { message?: string } }) => {
  if (error) throw new Error(error.message || 'error')
  return result
}

type TokenQuery = TronListQuery & { fingerprint?: string }
type TokenList = ListReply & { fingerprint: string }

/** The TronGrid API, which has the histories of TRC20 tokens that Tronscan lacks. */
export class TronGridNetwork extends JsonClient {
  readonly API_URL = AppConfig.Settings.nodes.TronGrid

  /** The newest page, or the one that a reply's `fingerprint` names. */
  getContractTokenTransactionList(query: TokenQuery, callback: Callback<TokenList>): void {
    const { address, contractAddress, fingerprint = '' } = query
    const url = `${this.API_URL}/v1/accounts/${encodeURIComponent(address)}/transactions/trc20`
    const data = { address, fingerprint, limit: PAGE_SIZE, search_internal: true, contract_address: contractAddress }
    this.request({ model: 'GET', url, data }, callback, (page: GridPage) => {
      if (!page.success) throw new Error(page.message || 'error')
      // An approval moves nothing, whatever its value
      const transfers = decodeRows(page.data, fromGrid).filter(({ Type }) => Type !== 'Approval')
      const transactionList = historyOf(address, transfers)
      return { address, contractAddress, transactionList, fingerprint: page.meta?.fingerprint ?? '' }
    })
  }
}

/** The API of the Tronscan explorer. */
export class TronscanOrgNetwork extends JsonClient {
  readonly API_URL: string
  readonly BROWSER_URL = AppConfig.Settings.explorers.TRX || null
  readonly ChainID = 1
  readonly isNetworkValid = true
  readonly gridAPI = new TronGridNetwork()
  private readonly pager = new Pager(PAGE_SIZE, ({ address }, page, callback) => {
    const query = { address, sort: '-timestamp', count: 'true', limit: PAGE_SIZE, start: (page - 1) * PAGE_SIZE }
    this.get('/transaction', query, callback, ({ data: rows }: { data: ScanRow[] }) => {
      const payments = decodeRows(rows, fromScan).filter(({ TxType }) => TxType === TRXTX)
      const transactionList = historyOf(address, payments).map((row) => ({ ...row, isUpdateFromListApi: true }))
      return { address, transactionList, received: rows.length }
    })
  })

  constructor({ ApiUrl }: Pick<ServerLine, 'ApiUrl'>) {
    super()
    this.API_URL = [ApiUrl].flat()[0] || AppConfig.Settings.nodes.Tronscan
  }

  private get<D, T>(path: string, data: Fields, callback: Callback<T>, read: (data: D) => T): void {
    this.request({ model: 'GET', url: this.API_URL + path, data }, callback, read)
  }
  private post<D, T>(url: string, data: Fields, callback: Callback<T>, read: (data: D) => T): void {
    this.request({ model: 'POST', url, headers: JSON_BODY, data }, callback, read)
  }

  getCurrentBlock(callback: Callback<TronBlock>): void {
    this.get('/block/latest', {}, callback, (block: TronBlock & { number: number }) =>
      readBlock({ ...block, blockNum: block.number }),
    )
  }

  getBalance(address: string, callback: Callback<TronBalance>): void {
    this.get('/account', { address }, callback, ({ balances, bandwidth }: ScanAccount) => {
      const balance = wholeNumber(balances.findLast(({ tokenName }) => tokenName === 'trx')?.balance ?? 0)
      const { freeNetLimit = 5000, freeNetRemaining = 0 } = bandwidth ?? {}
      return { address, balance, accountInfo: { balance, freeNetLimit, freeNetRemaining } }
    })
  }
  getContractTokenBalance(address: string, contractAddress: string, callback: Callback<TronTokenBalance>): void {
    this.get('/account', { address }, callback, ({ trc20token_balances: tokens }: ScanAccount) => {
      const balance = wholeNumber(tokens?.find(({ tokenId }) => tokenId === contractAddress)?.balance ?? 0)
      return { address, contractAddress, balance, accountInfo: { balance, freeNetLimit: 600, freeNetRemaining: 0 } }
    })
  }
  getAccountPermission(address: string, callback: Callback<Permissions | null>): void {
    this.get('/account', { address }, callback, readPermissions)
  }
  /** The chain has no nonces. */
  getTransactionCount(address: string, callback: Callback<{ address: string; nonce: number }>): void {
    callback({ error: false, msg: '', data: { address, nonce: 0 } })
  }

  getTransactionList(query: TronListQuery, callback: Callback<ListReply>): void {
    this.pager.newer(query, callback)
  }
  getMoreTransactionList(query: TronListQuery, callback: Callback<ListReply>): void {
    this.pager.older(query, callback)
  }
  getContractTokenTransactionList(query: TokenQuery, callback: Callback<TokenList>): void {
    this.gridAPI.getContractTokenTransactionList(query, callback)
  }
  getMoreContractTokenTransactionList = this.getContractTokenTransactionList

  getTransaction(hash: string, callback: Callback<TxInfo>): void {
    this.get('/transaction-info', { hash }, callback, (row: ScanRow) => {
      const [info] = decodeRows([row], fromScan)
      if (!info) throw new Error('No tx data')
      return info
    })
  }

  /** Takes a transaction without telling its id. */
  sendRawTx(transaction: string, callback: Callback<string>): void {
    this.post(
      `${this.API_URL}/broadcast`,
      { transaction },
      refusalInWords(callback),
      (reply: Omit<GridPage, 'data'>) => {
        if (reply.success) return ''
        if (reply.success === undefined && !reply.message) throw new TypeError('neither taken nor refused')
        throw new Error(reply.message || 'error')
      },
    )
  }

  callRpc(request: RpcRequest | null, callback: Callback<unknown>): void {
    if (!request?.method) return callback(failure('callRpc with empty name.'))
    // TRON's nodes take no block with an estimate
    const params = request.method === 'eth_estimateGas' ? request.params.slice(0, -1) : request.params
    this.post(`${AppConfig.Settings.nodes.TronRpc}/jsonrpc`, { ...request, params }, callback, rpcResult)
  }

  /** The energy that a call takes. Only the node tells it. */
  getEstimatedGas(call: Fields, callback: Callback<number>): void {
    const [from, to] = [call.owner_address, call.contract_address].map((one) => addressToContractHex(String(one)))
    const data = `0x${Tools.toHash(String(call.function_selector)).slice(0, 8)}${String(call.parameter)}`
    const energy = NorvikDAduriUtil.callRpcMethod(this, 'eth_estimateGas', [{ from, to, data }, 'latest'])
    answer(callback, energy.then(countOf))
  }

  searchTokenWithName(term: string, callback: Callback<object[]>): void {
    if (!term) return callback({ ...failure('search erc20 token with empty name.'), data: [] })
    this.get('/search', { term }, callback, (found: { desc: string; value: string }[]) =>
      found.map(({ desc, value }) => {
        const words = value.split(' ')
        return { tokenType: desc, tokenAddress: words.pop(), tokenDesc: words.join(',') }
      }),
    )
  }
  searchTokenWithContractAddress = notOffered
  getRecommendedGasPrices = () => Promise.reject(new Error(NOT_OFFERED))

  urlToBrowserTransaction(hash: string): string | null {
    return this.BROWSER_URL && `${this.BROWSER_URL}/transaction/${hash}`
  }
}
