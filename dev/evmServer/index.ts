import {
  BaseError,
  createTestClient,
  erc20Abi,
  http,
  isAddress,
  parseTransaction,
  parseUnits,
  publicActions,
  walletActions,
  type Address,
  type Hex,
} from 'viem'
import { placeStakePool } from '../contracts/apeStake.ts'
import { contract } from '../contracts/index.ts'
import { layersOf, stableTokenFaucet } from '../contracts/stableToken.ts'
import { placeMultisigContracts } from '../contracts/multisig.ts'
import { failure, found } from '../replies.ts'
import type { Server } from '../servers.ts'
import { Ledger, type MinedTransaction, type Transfer } from './ledger.ts'
import { nftIndex } from './nfts.ts'
import { sendAndMine, startNode } from './node.ts'
import { operationOf, wires, type Fields, type Wire } from './wires.ts'

export interface Options {
  wire?: Wire
  /** Pays an address when its balance is first asked for. */
  faucet?: boolean
  /** Milliseconds between blocks; without it `mine` makes them. */
  blockTime?: number
}

type Amounts = { coin?: string; token?: string }

const nothing = { code: 1000, message: 'nothing found', data: null }
/**
 * One page of rows that stand newest first: those before or after the row that the request names. Where a reorganisation has
 * taken that one back, its height tells the place.
 */
function pageOf<Row extends { hash: string; blockNumber?: number; height?: number }>(
  rows: Row[],
  { size, direction, height, last }: Fields,
): Row[] {
  const isNewer = direction === 'asc' && height !== undefined
  const isThere = rows.some(({ hash }) => hash === last)
  const isLower = (row: Row) => Number(row.blockNumber ?? row.height) <= Number(height)
  const below = rows.findIndex(isLower)
  const gap = !last || isThere ? -1 : below < 0 ? rows.length : below
  const first = gap < 0 ? rows.findIndex(({ hash }) => hash === last) : gap
  const after = gap < 0 ? rows.findLastIndex(({ hash }) => hash === last) + 1 : gap
  return isNewer ? rows.slice(0, first).slice(-Number(size)) : rows.slice(after).slice(0, Number(size))
}

/** The data server of an EVM chain in front of a real node, which starts with the first request. */
export function evmServer({ wire = wires.ethereum, faucet = false, blockTime = 0 }: Options = {}) {
  const welcomes = new Map<string, Promise<void>>()
  let chain: ReturnType<typeof open> | undefined

  async function open() {
    const node = await startNode({ chainId: wire.chainId, blockTime })
    const client = createTestClient({ mode: 'anvil', transport: http(node.url), pollingInterval: 20 })
      .extend(publicActions)
      .extend(walletActions)
    const [bank] = (await client.getAddresses()) as [Address]
    await client.setBalance({ address: bank, value: parseUnits('1000000000', 18) })
    const { abi } = await contract('Token')
    const write = (address: Address, functionName: string, ...args: unknown[]) =>
      client.writeContract({ account: bank, chain: null, abi, address, functionName, args, gas: 1_000_000n })
    for (const { address, name, symbol, decimals, kind = 'Token' } of [
      ...wire.tokens,
      ...(wire.unlistedTokens ?? []),
    ]) {
      await client.setCode({ address, bytecode: (await contract(kind)).code })
      await write(address, 'setUp', name, symbol, decimals)
      await write(address, 'mint', bank, parseUnits('1000000000', decimals))
    }
    await placeMultisigContracts(client)
    if (wire.stakePool) await placeStakePool(client, wire.stakePool)
    await client.mine({ blocks: 1 })
    return { node, client, bank, write, ledger: new Ledger(client) }
  }
  const started = () => (chain ??= open())
  const nfts = nftIndex(started)
  const stableFaucets = (wire.stableTokens ?? []).map((token) => stableTokenFaucet(token))
  const stableAt = (address = '') => stableFaucets.find(({ token }) => token.address === address.toLowerCase())

  /** Pays by real transactions and mines them: whole coins, and units of the tokens. */
  async function pay(
    to: string,
    { coin = '10', token = '1000' }: Amounts = {},
    tokens = wire.tokens.slice(0, 1),
  ): Promise<void> {
    const { client, bank, write } = await started()
    const address = to as Address
    const value = parseUnits(coin, 18)
    const sends: (() => Promise<Hex>)[] = []
    if (value > 0n) sends.push(() => client.sendTransaction({ account: bank, chain: null, to: address, value }))
    for (const { address: contractAddress, decimals } of tokens) {
      const units = parseUnits(token, decimals)
      if (units > 0n) sends.push(() => write(contractAddress, 'transfer', address, units))
    }
    await sendAndMine(client, sends)
  }

  function welcome(address: string): Promise<void> | undefined {
    const key = address.toLowerCase()
    if (faucet && !welcomes.has(key)) welcomes.set(key, greet(address))
    return welcomes.get(key)
  }
  async function greet(address: string) {
    await pay(address, {}, wire.tokens)
    // A wallet in a browser outlives this chain, and knows which nonces it has used
    const nonce = Math.floor(Date.now() / 10_000)
    if (blockTime) await (await started()).client.setNonce({ address: address as Address, nonce })
  }

  function welcomeTo(token: string, address: string): Promise<void> | undefined {
    const key = `${token} ${address}`.toLowerCase()
    const unlisted = wire.unlistedTokens?.find((one) => one.address === token.toLowerCase())
    if (faucet && unlisted && !welcomes.has(key)) welcomes.set(key, pay(address, { coin: '0' }, [unlisted]))
    return welcomes.get(key)
  }

  const none = (empty: unknown) => (wire.terse ? found(empty) : nothing)

  const answers: Record<string, (fields: Fields) => Promise<unknown>> = {
    async block() {
      const { ledger } = await started()
      return found(Number(ledger.height))
    },

    async balance({ address }) {
      const { client } = await started()
      if (!isAddress(address!, { strict: false })) return failure('invalid address')
      await welcome(address)
      const balance = await client.getBalance({ address, blockTag: 'latest' })
      return balance > 0n ? found(String(balance)) : none('0')
    },

    async nonce({ address, pending }) {
      const { client } = await started()
      const blockTag = pending === 'true' ? 'pending' : 'latest'
      const nonce = await client.getTransactionCount({ address: address as Address, blockTag })
      return nonce > 0 ? found(nonce) : none(0)
    },

    async list({ address = '', token = '', type, ...place }) {
      const { ledger } = await started()
      if (type !== wire.types.coin && type !== wire.types.token) return failure('unknown type')
      const own = address.toLowerCase()
      const rows = ledger.transactions
        .flatMap((transaction) => {
          if (type === wire.types.coin) {
            return transaction.from === own || transaction.to === own ? [coinRow(transaction, ledger.height)] : []
          }
          return transaction.transfers
            .filter(({ from, to }) => from === own || to === own)
            .filter(({ contractAddress }) => contractAddress === token.toLowerCase())
            .map((transfer) => tokenRow(transaction, ledger.height, transfer))
        })
        .toReversed()
      const page = pageOf(rows, place)
      return page.length > 0 ? found(page) : none([])
    },

    async internalList({ address = '', type, ...place }) {
      const { ledger } = await started()
      if (type !== undefined && type !== wire.types.coin) return failure('unknown type')
      const rows = ledger.transactions
        .flatMap(({ hash, time, blockNumber, blockHash, internal }) =>
          internal.map(({ from, to, value }, index) => {
            return {
              hash,
              time: Number(time),
              height: Number(blockNumber),
              blockHash,
              from,
              to,
              value: String(value),
              index,
            }
          }),
        )
        .map((row, id) => ({ ...row, id }))
        .filter(({ from, to }) => [from, to].some((party) => party === address.toLowerCase()))
      const names = Object.entries({ ...wire.internal, id: 'id' })
      const page = pageOf(rows.toReversed(), place).map((row) =>
        Object.fromEntries(names.map(([field, name]) => [name, Reflect.get(row, field)])),
      )
      return page.length > 0 ? found(page) : nothing
    },

    async detail({ hash = '' }) {
      const { client, ledger } = await started()
      const mined = ledger.find(hash)
      if (mined) return found(coinRow(mined, ledger.height))
      const waiting = await client.getTransaction({ hash: hash as Hex }).catch(() => null)
      if (!waiting) return failure('transaction not found')
      const { from, to, value, gas, gasPrice, maxFeePerGas, nonce } = waiting
      const row = { hash, from, to, value: String(value), gasLimit: String(gas), nonce, status: 'pending' }
      return found({ ...row, gasPrice: String(gasPrice ?? maxFeePerGas), time: Math.floor(Date.now() / 1000) })
    },

    async send({ raw = '' }) {
      const { client } = await started()
      const serializedTransaction = (raw.startsWith('0x') ? raw : `0x${raw}`) as Hex
      // The node takes a transaction for another chain without an error and never mines it.
      if (parseTransaction(serializedTransaction).chainId !== wire.chainId)
        return failure('invalid chain id for signer')
      const hash = await client.sendRawTransaction({ serializedTransaction })
      return found(wire.terse ? null : hash)
    },

    async gasPrice() {
      const { client } = await started()
      return found(String(await client.getGasPrice()))
    },

    gasEstimate: async () => found('0x5208'),

    async tokenBalance({ address, token }) {
      await welcome(address!)
      await welcomeTo(token!, address!)
      // A contract that asks for its own tokens gets none, nor their roles
      if (faucet && address !== token) await stableAt(token)?.give((await started()).client, address!)
      const balance = await balanceOf(token as Address, address as Address)
      return balance > 0n ? found(String(balance)) : nothing
    },

    async heldTokens({ address = '' }) {
      const { ledger } = await started()
      const transfers = ledger.transactions.flatMap((transaction) => transaction.transfers)
      const received = transfers.filter(({ to }) => to === address.toLowerCase())
      const held = []
      for (const token of new Set(received.map(({ contractAddress }) => contractAddress))) {
        const balance = await balanceOf(token, address as Address)
        if (balance > 0n) held.push({ ...(await describe(token)), balance: String(balance) })
      }
      return found(held)
    },

    async searchToken({ symbol, address }) {
      const { ledger } = await started()
      if (address) {
        const token = await describe(address as Address).catch(() => null)
        return found(token ? [token] : [])
      }
      const seen = ledger.transactions.flatMap(({ transfers }) => transfers.map((transfer) => transfer.contractAddress))
      const tokens = await Promise.all([...new Set(seen)].map(describe))
      const wanted = symbol?.toLowerCase() ?? ''
      return found(tokens.filter((token) => `${token.symbol} ${token.tokenName}`.toLowerCase().includes(wanted)))
    },

    async nfts(fields) {
      if (faucet) await nfts.welcome(fields.address!, fields.host!)
      const rows = await nfts.held(fields)
      return rows.length > 0 ? found(rows) : nothing
    },

    async nftHistory(fields) {
      const rows = await nfts.history(fields)
      const timed = rows.map((row) => ({ ...row, time: row.time * (wire.nftTimeUnits ?? 1) }))
      return rows.length > 0 ? found(timed) : nothing
    },

    async rpc({ method = '', params }) {
      const { node } = await started()
      const call = wire.callMethod === method ? 'eth_call' : method
      return found(await node.call<unknown>(call, ...(params as unknown as unknown[])))
    },
  }

  async function balanceOf(token: Address, owner: Address): Promise<bigint> {
    const { client } = await started()
    return client.readContract({ abi: erc20Abi, address: token, functionName: 'balanceOf', args: [owner] })
  }

  async function describe(address: Address) {
    const { client } = await started()
    const read = (functionName: 'name' | 'symbol' | 'decimals') =>
      client.readContract({ abi: erc20Abi, address, functionName })
    const [tokenName, symbol, decimals] = await Promise.all([read('name'), read('symbol'), read('decimals')])
    const stable = stableAt(address)?.token
    const layers = stable?.version
      ? { Version: stable.version }
      : stable && { Version: 1, ProxyContractAddress: address, StoreContractAddress: layersOf(stable).store }
    return { tokenName: String(tokenName), symbol: String(symbol), decimals: Number(decimals), address, ...layers }
  }

  const coinRow = (transaction: MinedTransaction, height: bigint) => ({
    hash: transaction.hash,
    time: Number(transaction.time),
    from: transaction.from,
    to: transaction.to ?? undefined,
    value: String(transaction.value),
    gasPrice: String(transaction.gasPrice),
    gasLimit: String(transaction.gas),
    gasUsed: String(transaction.gasUsed),
    cumulativeGasUsed: String(transaction.cumulativeGasUsed),
    nonce: transaction.nonce,
    status: transaction.succeeded ? '0x1' : '0x0',
    blockNumber: Number(transaction.blockNumber),
    blockHash: transaction.blockHash,
    confirmed: Number(height - transaction.blockNumber) + 1,
    contractAddress: transaction.createdContract ?? undefined,
    logs: transaction.logs,
    [wire.transfers.list]: transaction.transfers.map(transferRow),
  })

  const transferRow = ({ index, value, ...transfer }: Transfer) => ({
    ...transfer,
    value: String(value),
    [wire.transfers.index]: index,
  })

  const tokenRow = (transaction: MinedTransaction, height: bigint, transfer: Transfer) => ({
    ...coinRow(transaction, height),
    ...transferRow(transfer),
    [wire.transfers.topIndex]: transfer.index,
  })

  const handle: Server = async (path, fields, headers) => {
    const request = operationOf(wire, path, fields)
    if (!request) return undefined
    if (!headers.token) return failure('no token')
    try {
      await (await started()).ledger.update()
      return await answers[request.operation]!({ ...request.fields, host: headers.host })
    } catch (error) {
      // The node's own words, without those of the library around them
      if (error instanceof BaseError && error.details) return failure(error.details)
      return failure(error instanceof Error ? error.message : String(error))
    }
  }

  return {
    handle,
    pay,
    mintNft: nfts.mint,
    async mine(blocks = 1): Promise<void> {
      await (await started()).client.mine({ blocks })
    },
    /** The node itself, to ask what really happened. */
    client: async () => (await started()).client,
    nodeUrl: async () => (await started()).node.url,
    async close(): Promise<void> {
      if (chain) (await chain).node.close()
    },
  }
}
