import { _t, AppConfig, BlockchainDef } from '@core/globals'
import { fetchForeign, type Fields } from '@core/httpRequest'
import { LIMIT } from '@core/spans'
import { reasonOf, Tools } from '@core/tools'
import { isSoundRow, type Row } from '../../coin/soundRows'
import { answer, type Callback, RefusedError, UncertainError, unlessRefused } from '../../model'
import { transactionId } from '../../network/DataServerClient'
import { BlockchainTools } from '../abiTools'
import { AbiLib, ERC20 } from './abi'
import type { EvmServerClient } from './client'
import type { EvmNetwork, Verified } from './network'
import { needed, text, type TransactionInfo, whole } from './rows'
import type { BalanceReply, ListQuery, ListReply, NonceReply, RpcRequest, TokenBalanceReply } from './source'

/** A gateway says so when the node behind it gave no answer. */
const INTERNAL_ERROR = -32603

/** One call of a node's JSON-RPC interface. No message tells the address, which may hold the user's key. */
async function callNode<T>(url: string, method: string, params: readonly unknown[]): Promise<T> {
  const response = await fetchForeign(url, {
    method: 'POST',
    // Nodes allow a page no other header
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ jsonrpc: '2.0', id: 1, method, params }),
    signal: AbortSignal.timeout(LIMIT.patient),
  }).catch((cause: unknown) => Promise.reject(new UncertainError(_t('common.noAnswer'), { cause })))
  const { result, error } = Object(await response.json().catch(() => null)) as { result?: T; error?: Row }
  if (error) throw new (error.code === INTERNAL_ERROR ? UncertainError : RefusedError)(text(error.message))
  if (result === undefined) throw new UncertainError(_t('common.unclearAnswer'))
  return result
}

/** A number in a node's hexadecimal form, as decimal text. */
export function quantity(value: unknown): string {
  if (/^0x[\da-f]{1,64}$/i.test(String(value))) return BigInt(value as string).toString()
  throw new UncertainError(_t('common.unclearAnswer'))
}

export function decodeWeb3TxData(transaction: Row) {
  const { ACCEPT, PENDING } = BlockchainDef.TX_RECEIPT_STATUS
  const BlockNumber = whole(transaction.blockNumber)
  return {
    Hash: needed(transaction, 'hash'),
    FromAddress: needed(transaction, 'from'),
    ToAddress: text(transaction.to) ?? '',
    Amount: quantity(transaction.value),
    RawTxData: text(transaction.raw) ?? null,
    ReceiptStatus: BlockNumber ? ACCEPT : PENDING,
    BlockNumber,
    BlockHash: text(transaction.blockHash) ?? null,
    IndexInBlock: whole(transaction.transactionIndex),
    GasPrice: quantity(transaction.gasPrice ?? transaction.maxFeePerGas),
    GasLimit: quantity(transaction.gas),
    ContractData: transaction.input === '0x' ? '' : text(transaction.input),
    Nonce: whole(transaction.nonce),
  }
}

export function decodeWeb3TxReceiptData(receipt: Row) {
  const { ACCEPT, FAIL } = BlockchainDef.TX_RECEIPT_STATUS
  const hasSucceeded = receipt.status === '0x1'
  return {
    Hash: needed(receipt, 'transactionHash'),
    IndexInBlock: whole(receipt.transactionIndex),
    BlockHash: text(receipt.blockHash),
    BlockNumber: whole(receipt.blockNumber),
    GasUsed: quantity(receipt.gasUsed),
    CumulativeGasUsed: quantity(receipt.cumulativeGasUsed),
    ReceiptStatus: hasSucceeded ? ACCEPT : FAIL,
    ContractStatus: text(receipt.status),
    ...(hasSucceeded && { ContractRunLogs: receipt.logs }),
  }
}

/** What a client tells its descriptor of the node. `isChainIDSame` is absent when the node gave no id. */
interface NodeReport {
  readonly error: boolean
  readonly message: string
  readonly isChainIDSame?: boolean
}

/** Unlike a server's client, this one gives an empty text with a failure. */
const tell = <T>(callback: Callback<T>, result: Promise<T>, success = ''): void =>
  answer<T>((reply) => callback(reply.error ? { ...reply, data: '' as T } : { ...reply, msg: success }), result)

/**
 * A chain's client for a line to a node. The node gives the chain's state and takes the payments; histories and lists
 * of tokens stay with the data server, where the network has one.
 */
export function overNode(Server: typeof EvmServerClient) {
  return class extends Server {
    /** The node's, −1 until it has answered. */
    override ChainID = -1
    RpcChainID: number | null = null
    readonly RpcUrl: string

    constructor(private readonly line: EvmNetwork) {
      super(line)
      this.RpcUrl = line.RpcUrl || AppConfig.Settings.nodes.Ethereum
      if (!line.ApiUrl) this.ApiUrl = line.configuredBases
      // A node that later names another chain must not get signatures that hold there
      if (line.config.chainId) this.ChainID = line.config.chainId
      else void this.learnChainID()
    }

    override get isNetworkValid(): boolean {
      return this.line.BrowserAPIChainID > 0
    }
    private get hasServer(): boolean {
      return this.requestUrl().length > 0
    }
    private call<T = Row | null>(method: string, ...params: readonly unknown[]): Promise<T> {
      return callNode<T>(this.RpcUrl, method, params)
    }
    private async amount(method: string, ...params: readonly unknown[]): Promise<string> {
      return quantity(await this.call(method, ...params))
    }

    // The chain

    /** Signatures need the chain id (EIP-695). Old nodes tell only the network id, which on some forks is Ethereum's. */
    private async idOfNode(): Promise<number> {
      const chainId = await unlessRefused(this.call('eth_chainId'))
      const id = whole(chainId ?? (await this.call('net_version')))
      if (id <= 0) throw new UncertainError(_t('common.unclearAnswer'))
      return id
    }
    getChainID(callback: Callback<number>): void {
      tell(callback, this.idOfNode())
    }

    /** A node of another chain than the line's name promises is reported, not refused. */
    async learnChainID(): Promise<NodeReport> {
      try {
        const id = await this.idOfNode()
        // Unless the user has agreed to it, which keeps the id in the line
        if (!this.isNetworkValid && (this.line.constructor as typeof EvmNetwork).networkNameForChainID(id))
          throw new Error(`A node of a network without a name says that it serves chain ${id}`)
        this.ChainID = id
        const isChainIDSame = this.ChainID === this.line.BrowserAPIChainID
        return { error: !isChainIDSame, message: `The node serves chain ${this.ChainID}`, isChainIDSame }
      } catch (error) {
        const message = 'eth web3 get id error: ' + reasonOf(error)
        console.log(message)
        return { error: true, message }
      }
    }

    verifyRpc(callback?: (verified: Verified) => void): void {
      const expected = { isNetworkValid: this.isNetworkValid, chainID: this.line.BrowserAPIChainID }
      this.getChainID(({ error, msg, data }) => {
        if (error) console.log('verify rpc error: ' + msg)
        else this.RpcChainID = data!
        callback?.({ ...expected, isRpcValid: !error, rpcChainID: error ? -1 : data! })
      })
    }

    override getCurrentBlock(callback: Callback<number>): void {
      const height = this.call('eth_getBlockByNumber', 'latest', false).then((block) => Number(quantity(block?.number)))
      tell(callback, height)
    }

    override callRpc(request: RpcRequest, callback: Callback<unknown>): void {
      if (this.hasServer || !request) super.callRpc(request, callback)
      else tell(callback, this.call(request.method, ...request.params))
    }

    protected override currentGasPrice(): Promise<unknown> {
      return this.hasServer ? super.currentGasPrice() : this.amount('eth_gasPrice')
    }

    // Addresses

    /** While it catches up, a node tells of earlier blocks: there an address may have had nothing, and paid nothing. */
    private async unlessBehind(told: Promise<string>): Promise<string> {
      const amount = await told
      if (amount !== '0') return amount
      const progress = await this.call('eth_syncing').catch(() => null) // some gateways don't tell
      // Others call it syncing, too, when only an index isn't ready
      if (Number(progress?.currentBlock) < Number(progress?.highestBlock))
        throw new UncertainError(_t('common.noAnswer'))
      return amount
    }

    override getBalance(address: string, callback: Callback<BalanceReply>): void {
      const asked = this.unlessBehind(this.amount('eth_getBalance', address, 'latest'))
      const reply = asked.then((balance) => ({ address, balance }))
      tell(callback, reply)
    }

    override getTransactionCount(address: string, callback: Callback<NonceReply>): void {
      tell(callback, this.nonceAt('latest', address))
    }
    override getTransactionCountWithPending(address: string, callback: Callback<NonceReply>): void {
      if (this.hasServer) super.getTransactionCountWithPending(address, callback)
      else tell(callback, this.nonceAt('pending', address))
    }
    private async nonceAt(block: string, address: string): Promise<NonceReply> {
      // Every payment begins here, and its signature needs the id. The node may have been away at the start.
      if (this.ChainID < 0) await this.learnChainID()
      return { address, nonce: Number(await this.unlessBehind(this.amount('eth_getTransactionCount', address, block))) }
    }

    /** A node keeps no histories: without a server the coin knows only what was sent from here. */
    protected override list(query: ListQuery, cursor: Fields, callback: Callback<ListReply>): void {
      if (this.hasServer) return super.list(query, cursor, callback)
      const { address, contractAddress } = query
      callback({ error: false, msg: '', data: { address, contractAddress, transactionList: [] } })
    }

    // Transactions

    override getTransaction(hash: string, callback: Callback<TransactionInfo>): void {
      let msg = 'tx pending'
      const details = async (): Promise<object> => {
        const row = await this.call('eth_getTransactionByHash', hash)
        if (!row) throw new RefusedError('Found no tx info for txHash:' + hash)
        const transaction = decodeWeb3TxData(row)
        if (!transaction.BlockNumber) return transaction
        const mined = { ...transaction, ...(await this.receiptOf(transaction.Hash)) }
        try {
          const ConfirmBlock = Number(await this.amount('eth_blockNumber')) - mined.BlockNumber
          msg = 'Success'
          return { ...mined, ConfirmBlock }
        } catch (error) {
          msg = 'No confirm block number: ' + reasonOf(error)
          return mined
        }
      }
      tell((reply) => callback(reply.error ? reply : { ...reply, msg }), details() as Promise<TransactionInfo>)
    }
    /** The node knows the transaction, so no failure here says otherwise. */
    private async receiptOf(hash: string) {
      const receipt = await this.call('eth_getTransactionReceipt', hash).catch(() => null)
      if (!Tools.isSameAddress(text(receipt?.transactionHash), hash))
        throw new UncertainError(_t('common.unclearAnswer'))
      return decodeWeb3TxReceiptData(receipt!)
    }

    override sendRawTx(rawTx: string, callback: Callback<string>): void {
      if (!rawTx) return callback({ error: true, msg: 'null input raw tx data', data: '' })
      const hash = this.call('eth_sendRawTransaction', Tools.addHexHeader(rawTx)).then(transactionId)
      tell<string>((reply) => callback({ ...reply, msg: reply.msg || 'send eth tx fail.' }), hash, 'Success')
    }

    override getEstimatedGas(transaction: unknown, callback: Callback<string | number>): void {
      tell(callback, this.amount('eth_estimateGas', transaction).then(Number), 'Success')
    }

    // Tokens

    private async askToken(to: string, methodName: string, ...values: readonly unknown[]): Promise<string> {
      const entry = BlockchainTools.abiFromListWithName(ERC20, methodName)!
      const result = await this.call<string>('eth_call', { to, data: AbiLib.encodeMethod(entry, values) }, 'latest')
      // Where no contract stands, a node answers without data
      if (result === '0x') throw new RefusedError('get empty token information')
      return methodName === 'balanceOf' ? quantity(result) : String(AbiLib.decodeMethod(entry, result)[0])
    }

    getERC20TokenBalance(address: string, contractAddress: string, callback: Callback<TokenBalanceReply>): void {
      const asked = this.unlessBehind(this.askToken(contractAddress, 'balanceOf', address))
      const reply = asked.then((balance) => ({ address, contractAddress, balance }))
      tell(callback, reply)
    }
    override getContractTokenBalance(address: string, contract: string, callback: Callback<TokenBalanceReply>): void {
      if (this.hasServer) super.getContractTokenBalance(address, contract, callback)
      else this.getERC20TokenBalance(address, contract, callback)
    }

    override searchTokenWithContractAddress(address: string, callback: Callback<object[]>): void {
      if (address && this.chain.util!.isValidatdAduriAddress(address)) tell(callback, this.tokenAt(address))
      else callback({ error: true, msg: 'search erc20 token with invalid address.', data: [] })
    }
    private async tokenAt(ContractAddress: string): Promise<object[]> {
      const Name = await this.askToken(ContractAddress, 'name')
      const symbol = await this.askToken(ContractAddress, 'symbol')
      const Decimal = Number(await this.askToken(ContractAddress, 'decimals'))
      const token = { Name, Symbol: symbol, Decimal, ContractAddress, Network: this.NetworkName }
      if (!Name || !symbol || !isSoundRow(token)) throw new RefusedError('get empty token information')
      const Support = this.chain.tokens![this.wire.standards[0]!]!.Support!
      return [new Support(token)]
    }
  }
}

export type EvmNodeClient = InstanceType<ReturnType<typeof overNode>>
