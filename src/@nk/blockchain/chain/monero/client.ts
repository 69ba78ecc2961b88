import { _t, AppConfig, BlockchainDef } from '@core/globals'
import { readRows } from '../../coin/soundRows'
import { answer, ask, type Callback, type Source } from '../../model'
import type { GasPrices } from '../../network/ChainDataSource'
import {
  countOf,
  DataServerClient,
  existing,
  failure,
  type ServerLine,
  wholeNumber,
} from '../../network/DataServerClient'
import { anchorOf, CURSOR, type ListedTransaction } from '../../network/paging'
import type { AccountSource, BalanceReply } from '../account/AccountChain'
import type { ListReply } from '../evm/source'
import { MoneroUTXO } from './MoneroUTXO'

/** What the server is doing for an account. */
export type MoneroServerSyncState = 'Idle' | 'SyncingInput' | 'SyncingOutput'
export type ServerAccount =
  | { readonly isRegistered: false }
  | {
      readonly isRegistered: true
      readonly lastBlock: number | null
      /** In milliseconds. */
      readonly lastTime: number | null
      readonly syncing: MoneroServerSyncState | undefined
    }
export interface UnspentReply {
  readonly address: string
  readonly unspentList: readonly MoneroUTXO[]
  /** Piconero for each byte. */
  readonly feeRate: string
  readonly feeMask: number | undefined
}

interface Viewer {
  readonly Address: string
  readonly PrivateViewKey: string
}
interface Spender {
  readonly FromAddress: string
  readonly InputCrystals: readonly MoneroUTXO[]
}
interface HistoryQuery {
  readonly address: string
  readonly currentTxList?: readonly (ListedTransaction & { readonly ReceiptStatus?: number })[]
}

type Numeric = string | number
/** Only the account's own outputs stand in it. */
interface Row {
  readonly hash: string
  readonly timestamp: number
  readonly height: Numeric
  readonly isCoinBase?: boolean
  readonly fee?: Numeric
  readonly amount: Numeric
  readonly spent_utxos?: readonly { tx_pub_key: string; out_index: Numeric; amount: Numeric }[]
  readonly receive_utxos?: readonly { txno: Numeric; amount: Numeric }[]
}
type OutputRow = Readonly<
  Record<'amount' | 'global_index' | 'index', Numeric> & Record<'public_key' | 'rct' | 'tx_hash' | 'tx_pub_key', string>
>
interface Unspent {
  readonly utxoData?: readonly OutputRow[]
  readonly fee?: Numeric
  readonly mask?: Numeric
}

const PAGE_SIZE = 10
/** In piconero. Fees are rounded up to it: with a larger one, a server could have a payment cost any amount. */
const LARGEST_MASK = 10_000
/** In the server's spelling. */
const states = new Map<unknown, MoneroServerSyncState>([
  ['finsh', 'Idle'],
  ['updating-step1', 'SyncingInput'],
  ['step1_finish', 'SyncingOutput'],
  ['updating-step2', 'SyncingOutput'],
])

const registered = (info: { blocknumber?: Numeric; blocktimestamp?: Numeric; status: string }): ServerAccount => ({
  isRegistered: true,
  lastBlock: countOf(info.blocknumber || 0) || null,
  lastTime: countOf(info.blocktimestamp || 0) * 1000 || null,
  syncing: states.get(info.status),
})

export function TxDataToObject(row: Row, OwnerAddress: string): (Source & { BlockNumber: number }) | null {
  try {
    const spent = (row.isCoinBase ? [] : (row.spent_utxos ?? [])).map(({ tx_pub_key, out_index, amount }) => ({
      OwnerAddress,
      PublicKey: tx_pub_key,
      OutIndex: countOf(out_index),
      Piconero: wholeNumber(amount),
    }))
    const received = (row.receive_utxos ?? []).map(({ txno, amount }) => ({
      OwnerAddress,
      Piconero: wholeNumber(amount),
      TransactionHash: row.hash,
      OutIndex: countOf(txno),
    }))
    return {
      Hash: row.hash,
      Time: row.timestamp * 1000,
      BlockNumber: Number(row.height ?? 0),
      ...(row.isCoinBase ? { isCoinBase: true, FromAddress: 'CoinBase' } : { TxFee: wholeNumber(row.fee ?? 0) }),
      InputCrystals: spent,
      OutputCrystals: received,
      ToAddress: received[0]?.OwnerAddress ?? '',
      Amount: wholeNumber(String(row.amount).replace(/^-/, '')),
    }
  } catch (error) {
    console.log('error: ', error)
    return null
  }
}

const UtxoDataToObject = (row: OutputRow, OwnerAddress: string) =>
  new MoneroUTXO({
    OwnerAddress,
    Piconero: wholeNumber(row.amount),
    PublicKey: row.public_key,
    GlobalIndex: wholeNumber(row.global_index),
    RCT: row.rct,
    TransactionHash: row.tx_hash,
    TransactionPublicKey: row.tx_pub_key,
    OutIndex: countOf(row.index),
    // The row has no height
    BlockNumber: countOf(row.global_index),
  })

/** The server wants this list as JSON text inside the JSON of its request. */
const keyImages = (outputs: readonly MoneroUTXO[]): string =>
  JSON.stringify(
    outputs.map(({ SpendKeyImage, PublicKey, Piconero, TransactionPublicKey }) => ({
      keyimage: SpendKeyImage,
      voutkey: PublicKey,
      txnvalue: Piconero,
      pubkey: TransactionPublicKey,
    })),
  )

/** Anything but "OK" is the node's refusal, in a text of several fields. */
function accepted(verdict: unknown): string {
  if (verdict === 'OK') return ''
  if (typeof verdict !== 'string') throw new TypeError('no verdict')
  const reason = /reason=([^,]*),/.exec(verdict)?.[1] ?? ''
  throw new Error(reason === 'Sanity check failed' ? _t('XMRTokenPage.SanityCheckFailed') : reason)
}

/** The server that scans the chain for an account. It gets the view key, and never the spend key. */
export class NorvikMoneroNetwork extends DataServerClient implements AccountSource {
  constructor({ ApiUrl, spec }: ServerLine) {
    super({ NetworkName: '', ChainID: 1, ApiUrl, BrowserUrl: AppConfig.Settings.explorers.Monero, spec })
  }

  // The sync

  /** The scan begins at that block, or at that time in seconds, or else now. */
  register(info: Viewer & { FirstBlockNumber?: number; FirstDate?: number }, callback: Callback<number>): void {
    const { Address: address, PrivateViewKey: viewKey, FirstBlockNumber: blocknumber, FirstDate } = info
    const start = blocknumber ? { blocknumber } : { timestamp: FirstDate || Math.floor(Date.now() / 1000) }
    this.send('/registere', { address, viewKey, ...start }, callback, Number)
  }

  getAccountServerState(address: string, callback: Callback<ServerAccount>): void {
    this.post('/accountinfo', { address }, callback, registered, { nothing: { isRegistered: false } })
  }

  /** Has the server look for the outputs that the account has received. */
  synchronizeInputUtxo({ Address: address, PrivateViewKey: viewKey }: Viewer, callback: Callback<unknown>): void {
    this.post('/synchronize', { address, viewKey }, callback, (data) => data)
  }
  /** Has it find out by their key images which of them are spent. */
  synchronizeOutputUtxo(info: { Address: string; UTXO?: readonly MoneroUTXO[] }, callback: Callback<null>): void {
    if (!info.UTXO?.length) return callback(failure('No utxo to sync'))
    const fields = { address: info.Address, jsonStr: keyImages(info.UTXO) }
    this.post('/Keyimandutxo', fields, callback, () => null, { json: true })
  }

  // Balance, outputs and fees

  getCurrentBlock(callback: Callback<number>): void {
    this.get('/lastblock', {}, callback, (height) => Number(wholeNumber(height)))
  }
  getBalance(address: string, callback: Callback<BalanceReply>): void {
    this.post('/balance', { moneroAddress: address }, callback, (value) => ({ address, balance: wholeNumber(value) }))
  }
  getUnspentList(address: string, callback: Callback<UnspentReply>): void {
    this.post('/remainutxo', { moneroAddress: address }, callback, ({ utxoData, fee, mask }: Unspent) => ({
      address,
      unspentList: readRows(utxoData, (row: OutputRow) => UtxoDataToObject(row, address)),
      feeRate: wholeNumber(fee || 10_000),
      feeMask: Math.min(countOf(mask), LARGEST_MASK) || undefined,
    }))
  }

  /** The server tells its fee only with the outputs of some address. */
  async getRecommendedGasPrices(moneroAddress = AppConfig.Settings.monero.feeAddress): Promise<GasPrices> {
    const safeLow = await ask<number>((callback) =>
      this.post('/remainutxo', { moneroAddress }, callback, ({ fee }: Unspent) => countOf(fee)),
    )
    if (!safeLow) throw new Error('xmr fee data null')
    const standard = Math.floor((safeLow * 6) / 5)
    return { safeLow, standard, fast: safeLow * 2, fastest: safeLow * 4, updateTime: Date.now() }
  }

  /** Decoys from a random place. The caller checks them. */
  getFakeUnspentList(inputCount: number, mixin: number, callback: Callback<{ unspentList: unknown }>): void {
    const fields = { num: inputCount * mixin, startindex: crypto.getRandomValues(new Uint32Array(1))[0]! % 10_000 }
    this.post('/fakeutxo', fields, callback, (unspentList) => ({ unspentList }))
  }

  // History. Its rows tell their height; the tip makes confirmations and a state of that

  /** The page is longer by the pending rows, so that these come again. */
  getTransactionList({ address, currentTxList = [] }: HistoryQuery, callback: Callback<ListReply>): void {
    const { PENDING } = BlockchainDef.TX_RECEIPT_STATUS
    const settled = currentTxList.filter(({ ReceiptStatus }) => ReceiptStatus !== PENDING)
    const anchor = anchorOf(settled, 'newer')
    const size = PAGE_SIZE + (anchor ? currentTxList.length - settled.length : 0)
    answer(callback, this.list(address, { size, blockDir: anchor ? 'asc' : 'desc' }, anchor, currentTxList))
  }
  getMoreTransactionList({ address, currentTxList }: HistoryQuery, callback: Callback<ListReply>): void {
    const anchor = anchorOf(currentTxList, 'older')
    answer(callback, this.list(address, { size: PAGE_SIZE, blockDir: anchor && 'desc' }, anchor, currentTxList))
  }
  private async list(
    address: string,
    range: object,
    anchor: ListedTransaction | undefined,
    held: HistoryQuery['currentTxList'],
  ): Promise<ListReply> {
    const fields = { moneroAddress: address, ...range, blockHeight: anchor?.BlockNumber, lastTxId: anchor?.Hash }
    const read = (rows: unknown) => ({ transactionList: readRows(rows, (row: Row) => TxDataToObject(row, address)) })
    const { transactionList } = await ask<ReturnType<typeof read>>((callback) =>
      this.page('/txList', fields, CURSOR, callback, read, { held }),
    )
    const listed = transactionList.map((row) => ({ ...row, isUpdateFromListApi: true }))
    return { address, transactionList: await this.withConfirmations(listed) }
  }

  /** The server reads a transaction through the keys of the account at `address`. */
  getTransaction(txhash: string, callback: Callback<Source>, address = ''): void {
    const confirm: Callback<ReturnType<typeof TxDataToObject>> = ({ data: row, ...reply }) => {
      if (!row) return callback({ ...reply, data: null })
      answer(
        callback,
        this.withConfirmations([row]).then(([confirmed]) => confirmed!),
      )
    }
    const read = (row: Row | null) => existing(row && TxDataToObject(row, address))
    this.post('/txinfo', { address, txhash }, confirm, read, { refusal: 1000 })
  }

  /** Without the tip a row says nothing of its state: what was confirmed stays so. */
  private async withConfirmations(rows: (Source & { BlockNumber: number })[]): Promise<Source[]> {
    const tip = rows.length > 0 && (await ask<number>((callback) => this.getCurrentBlock(callback)).catch(() => null))
    if (!tip) return rows
    const { TX_CONFIRMATION_BLOCK, TX_RECEIPT_STATUS } = BlockchainDef
    return rows.map((row) => {
      const ConfirmBlock = row.BlockNumber > 0 ? Math.max(0, tip - row.BlockNumber) : 0
      const state = ConfirmBlock > TX_CONFIRMATION_BLOCK ? 'ACCEPT' : 'PENDING'
      return { ...row, ConfirmBlock, ReceiptStatus: TX_RECEIPT_STATUS[state] }
    })
  }

  /** With the key images of the inputs, so that the server knows which outputs go. */
  sendRawTx(txHex: string, callback: Callback<string>, spender?: Spender): void {
    const fields = { txHex, address: spender?.FromAddress, jsonStr: keyImages(spender?.InputCrystals ?? []) }
    this.send('/sendrawtransaction2', fields, callback, accepted, { json: true })
  }

  urlToBrowserTransaction(hash: string): string | null {
    return this.BROWSER_URL && `${this.BROWSER_URL}/tx/${hash}`
  }
}
