import { _t, BlockchainDef } from '@core/globals'
import type { Fields } from '@core/httpRequest'
import { MINUTE } from '@core/spans'
import { Tools } from '@core/tools'
import { readRows } from '../../coin/soundRows'
import { ask, type Callback, type Source } from '../../model'
import type { GasPrices } from '../../network/ChainDataSource'
import {
  countOf,
  DataServerClient,
  type Doubts,
  existing,
  hashOf,
  historyOf,
  isNoResult,
  resultOf,
  type ServerLine,
  transactionId,
  wholeNumber,
} from '../../network/DataServerClient'
import { anchorOf, CURSOR, type ListedTransaction } from '../../network/paging'
import { names } from './names'

export interface TronBlock {
  /** In milliseconds. */
  timestamp: number
  blockNum: number
  hash: string
}
export interface TronAccount {
  balance: string
  freeNetLimit: number
  freeNetRemaining: number
}
export interface TronBalance {
  address: string
  balance: string
  /** Absent where the source knows nothing of the account. */
  accountInfo?: TronAccount
}
export interface TronTokenBalance extends TronBalance {
  contractAddress: string
}
export interface TronListQuery {
  address: string
  contractAddress?: string
  /** Newest first. Only rows that came from a list are known to the server's paging. */
  currentTxList?: readonly ListedTransaction[]
  /** Whether the coin has no use for a row. */
  leavesOut?: (row: Source) => boolean
}
export interface TronList {
  address: string
  contractAddress?: string
  transactionList: TronTxInfo[]
}
export interface Permission {
  threshold: number
  keys: { address: string; weight: number }[]
}

export interface Permissions {
  OwnerPermission?: Permission
  ActivePermissions?: Permission[]
}

/** What a transaction cost; fees are in sun. */
export interface Cost {
  /** The source gives only totals. */
  NoInfo?: boolean
  NetUsage?: number
  NetFee?: number
  EnergyUsage?: number
  EnergyFee?: number
  EnergyUsageTotal?: number
  OriginEnergyUsage?: number
  Fee?: number
}
export interface TokenTransfer {
  Amount: string
  ContractAddress: string
  FromAddress: string
  ToAddress: string
  TokenName: string
  TokenSymbol: string
  Decimal: number
  InnerIndex: number
}
/** A transaction in the names of the models. */
export type TronTxInfo = {
  Hash: string
  Time: number
  FromAddress: string
  ToAddress: string
  Amount: string
  BlockNumber: number
  BlockHash: string
  ConfirmBlock: number
  ContractStatus: string
  ReceiptStatus: number
  Cost: Cost
  TxType?: string
  ContractAddress?: string
  InnerIndex?: number
  ContractRunLogs?: unknown
  RC20Txs?: TokenTransfer[]
  isUpdateFromListApi?: boolean
}

type Text = string | number
interface Row {
  hash: string
  time: Text
  from: string
  to?: string
  value?: Text
  blockNumber?: Text
  blockHash: string
  confirmed?: Text
  status?: Text
  netfee?: number
  energyusagetotal?: number
  fee?: number
  type?: Text
  contractAddress?: string
  txIndex?: Text
  logs?: unknown
  tokenName: string
  symbol: string
  decimals: Text
}

interface Energy {
  energy_required: number
}

const PAGE_SIZE = 30
/** A payment that is tied to an older block may expire before it leaves. */
const OUTDATED = 10 * MINUTE
const noAccount = { balance: '0', freeNetLimit: 0, freeNetRemaining: 0 }
const { TRXTX, TRC10TX, TRC20TX } = names.TX_TYPE
const txTypes: Readonly<Record<string, string>> = { 0: TRXTX, 1: TRC10TX, 2: TRC20TX }

/** Null, and a log line, for a row that can't be read. */
export function decodeNorvikTRXTxData(row: Row): TronTxInfo | null {
  try {
    const { ACCEPT, FAIL, PENDING } = BlockchainDef.TX_RECEIPT_STATUS
    // Old blocks tell no outcome, and what waits for its block has none
    const status = Tools.addHexHeader(String(row.status ?? (Number(row.blockNumber) > 0 ? '0x1' : '')))
    const info: TronTxInfo = {
      Hash: row.hash,
      Time: Number(row.time) * 1000,
      FromAddress: row.from,
      ToAddress: row.to ?? '0x0',
      Amount: String(row.value ?? '0'),
      BlockNumber: Number(row.blockNumber ?? 0),
      BlockHash: row.blockHash,
      ConfirmBlock: Number(row.confirmed ?? 0),
      ContractStatus: status,
      ReceiptStatus: status === '0x1' ? ACCEPT : ['0x0', '0x2'].includes(status) ? FAIL : PENDING,
      Cost: { NoInfo: true, NetFee: row.netfee, EnergyUsageTotal: row.energyusagetotal, Fee: row.fee },
      TxType: txTypes[String(row.type)],
    }
    if (status === '0x1' && row.logs) info.ContractRunLogs = row.logs
    if (!row.contractAddress) return info
    const place = { ContractAddress: row.contractAddress, InnerIndex: Number(row.txIndex ?? 0) }
    if (info.TxType === TRC20TX) {
      const { Amount, FromAddress, ToAddress } = info
      const token = { TokenName: row.tokenName, TokenSymbol: row.symbol, Decimal: Number(row.decimals) }
      info.RC20Txs = [{ Amount, FromAddress, ToAddress, ...place, ...token }]
    }
    return { ...info, ...place }
  } catch (error) {
    console.log('error: ', error)
    return null
  }
}

function readDetails(row: Row | null): TronTxInfo {
  const info = decodeNorvikTRXTxData(existing(row))
  if (!info) throw new TypeError('No tx data')
  return info
}

/** Signatures name the block. Some servers give its time in seconds. */
export const readBlock = ({ timestamp, blockNum, hash }: TronBlock): TronBlock => ({
  timestamp: countOf(timestamp) * (countOf(timestamp) < 1e11 ? 1000 : 1),
  blockNum: countOf(blockNum),
  hash: hashOf(hash),
})

/** Or the phone's clock is wrong: then every server's block is as good. */
const isOutdated = ({ timestamp }: TronBlock) => Math.abs(Date.now() - timestamp) > OUTDATED

export const readPermissions = (data: { ownerPermission?: Permission; activePermissions?: Permission[] } | null) =>
  data && {
    ...(data.ownerPermission && { OwnerPermission: data.ownerPermission }),
    ...(data.activePermissions && { ActivePermissions: data.activePermissions }),
  }

/** Before its partners may sign. One server may not know yet that they do, and the owner would pay for that again. */
const hasNoPartners = (permissions: Permissions | null) =>
  !permissions?.ActivePermissions?.some(({ keys }) => keys.length > 1)

/**
 * What nodes refuse by a code, in a sentence of the app. A payment is valid for an hour, which its last look may stand open. And
 * the right key has signed it, so another app has given the account others.
 */
export const refusalInWords =
  <T>(callback: Callback<T>): Callback<T> =>
  (reply) => {
    const { error, msg = '' } = reply
    if (error && /transaction.expir/i.test(msg)) callback({ ...reply, msg: _t('sendTxPage.sendFail_TooLate') })
    else if (error && /sigerror|validate signature error/i.test(msg))
      callback({ ...reply, msg: _t('sendTxPage.sendFail_OtherKeys') })
    else callback(reply)
  }

const readEnergy = ({ energy_required }: Energy) => Number(wholeNumber(energy_required))

function readGasPrices(data: { safeLow: Text; standard: Text } | null): GasPrices {
  if (!data) throw new Error('pricesOfWei null')
  const safeLow = Number(data.safeLow)
  const prices = { safeLow, standard: Number(data.standard), fast: safeLow * 5, fastest: safeLow * 10 }
  if (Object.values(prices).includes(0)) throw new Error('pricesOfWei zero')
  return { ...prices, updateTime: Date.now() }
}

/** The client of the TRON data server. */
export class NorvikTRXNetwork extends DataServerClient {
  constructor(line: ServerLine) {
    super(line)
    if (!this.isNetworkValid) this.ApiUrl = [] // only the main network has servers
  }

  getCurrentBlock(callback: Callback<TronBlock>): void {
    this.get('/latestblocknum', {}, callback, readBlock, { isNothing: isOutdated })
  }

  getBalance(address: string, callback: Callback<TronBalance>, doubts?: Doubts<TronBalance>): void {
    const read = (data: { balance: Text; freeNetLimit: number; freeNetUsed?: number }) => {
      const { freeNetLimit, freeNetUsed = 0 } = data
      const balance = wholeNumber(data.balance)
      return { address, balance, accountInfo: { balance, freeNetLimit, freeNetRemaining: freeNetLimit - freeNetUsed } }
    }
    const nothing = { address, balance: '0', accountInfo: noAccount }
    this.post('/balance', { addr: address }, callback, read, { nothing, ...doubts })
  }

  getContractTokenBalance(
    address: string,
    contractAddress: string,
    callback: Callback<TronTokenBalance>,
    doubts?: Doubts<TronTokenBalance>,
  ): void {
    const reply = (balance: string, account: TronAccount = noAccount) => ({
      address,
      contractAddress,
      balance,
      accountInfo: { ...account, balance },
    })
    this.post<Text, TronTokenBalance>(
      '/trc20tokenbalance',
      { addr: address, tokenAddress: contractAddress },
      (token) => {
        if (token.error) return callback(token)
        // The free bandwidth belongs to the account; without it the balance is still good
        this.getBalance(address, (account) =>
          callback({ ...token, data: reply(token.data!.balance, account.data?.accountInfo) }),
        )
      },
      (balance) => reply(wholeNumber(balance)),
      { nothing: reply('0'), ...doubts },
    )
  }

  /** The chain has no nonces. */
  getTransactionCount(address: string, callback: Callback<{ address: string; nonce: number }>): void {
    callback({ error: false, msg: '', data: { address, nonce: 0 } })
  }

  getTransactionList(query: TronListQuery, callback: Callback<TronList>): void {
    this.listPage('trx', 'newer', query, callback)
  }
  getMoreTransactionList(query: TronListQuery, callback: Callback<TronList>): void {
    this.listPage('trx', 'older', query, callback)
  }
  getContractTokenTransactionList(query: TronListQuery, callback: Callback<TronList>): void {
    this.listPage('trc20', 'newer', query, callback)
  }
  getMoreContractTokenTransactionList(query: TronListQuery, callback: Callback<TronList>): void {
    this.listPage('trc20', 'older', query, callback)
  }

  private listPage(
    type: 'trx' | 'trc20',
    side: 'newer' | 'older',
    { address, contractAddress, currentTxList, leavesOut }: TronListQuery,
    answer: Callback<TronList>,
  ): void {
    const anchor = anchorOf(currentTxList, side)
    const fields = {
      addr: address,
      tokenAddress: contractAddress,
      size: PAGE_SIZE,
      type,
      blockDir: anchor && side === 'newer' ? 'asc' : 'desc',
      blockHeight: anchor?.BlockNumber,
      lastTxId: anchor?.Hash,
      // Without an anchor the server's own direction holds for older TRX rows
      ...(!anchor && side === 'older' && type === 'trx' && { blockDir: undefined }),
    }
    const reply = (transactionList: TronTxInfo[]) => ({ address, contractAddress, transactionList })
    const read = (rows: unknown) => {
      const listed = historyOf(address, readRows(rows, decodeNorvikTRXTxData))
      return reply(listed.map((info) => ({ ...info, isUpdateFromListApi: true })))
    }
    // Anybody may issue a token of the older kind, and send millions of it: it must not pass for TRX
    const isToken = ({ TxType }: Source) => type === 'trx' && TxType === TRC10TX
    const callback: Callback<TronList> = ({ data, ...rest }) =>
      answer({ ...rest, data: data && reply(data.transactionList.filter((row) => !isToken(row))) })
    const options = {
      nothing: reply([]),
      held: currentTxList,
      leavesOut: (row: Source) => isToken(row) || !!leavesOut?.(row),
    }
    this.page('/transactionlist', fields, CURSOR, callback, read, options)
  }

  getTransaction(hash: string, callback: Callback<TronTxInfo>): void {
    this.post('/transactioninfo', { transactionHash: hash }, callback, readDetails, { refusal: 1000 })
  }

  /** Answers with the transaction's id, where the server tells it. */
  sendRawTx(rawTx: string, callback: Callback<string>): void {
    const fields = { signedTransactionData: Tools.addHexHeader(rawTx) }
    this.send('/sendRawTransactione', fields, refusalInWords(callback), transactionId)
  }

  /** The energy that a contract call needs. */
  getEstimatedGas(request: Fields, callback: Callback<number>): void {
    this.post('/estimateenergy', request, callback, readEnergy, { json: true })
  }

  getAccountPermission(address: string, callback: Callback<Permissions | null>): void {
    this.get('/account/permission', { addr: address }, callback, readPermissions, { isNothing: hasNoPartners })
  }

  getRecommendedGasPrices(): Promise<GasPrices> {
    return ask((callback) => this.get('/fee', {}, callback, readGasPrices))
  }

  callRpc(request: object | null, callback: Callback<unknown>): void {
    if (request && Object.keys(request).length > 0)
      this.post('/rpc', { ...request }, callback, resultOf(request), { json: true, isNothing: isNoResult })
    else callback({ error: true, msg: 'callRpc with empty name.', data: null })
  }

  urlToBrowserTransaction(hash: string): string | null {
    return this.isNetworkValid && this.BROWSER_URL ? `${this.BROWSER_URL}/transaction/${hash}` : null
  }
  urlToBrowserToken(address: string): string | null {
    return this.isNetworkValid && this.BROWSER_URL ? `${this.BROWSER_URL}/token/${address}` : null
  }
}
