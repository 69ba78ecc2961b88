import { BaseError, isAddress, parseTransaction, type Address, type Hex } from 'viem'
import { layersOf, stableTokenFaucet } from '../contracts/stableToken.ts'
import { failure, found } from '../replies.ts'
import type { Server } from '../servers.ts'
import { openChain, type EvmChain } from './chain.ts'
import { faucetOf } from './faucet.ts'
import { nftIndex } from './nfts.ts'
import { coinRow, internalRows, pageOf, tokenRow } from './rows.ts'
import { operationOf, wires, type Fields, type Wire } from './wires.ts'

export interface Options {
  wire?: Wire
  /** Pays an address when its balance is first asked for. */
  faucet?: boolean
  /** Milliseconds between blocks; without it `mine` makes them. */
  blockTime?: number
}

const nothing = { code: 1000, message: 'nothing found', data: null }

/** The data server of an EVM chain in front of a real node, which starts with the first request. */
export function evmServer({ wire = wires.ethereum, faucet: hasFaucet = false, blockTime = 0 }: Options = {}) {
  let chain: Promise<EvmChain> | undefined
  const started = () => (chain ??= openChain(wire, blockTime))
  const faucet = hasFaucet ? faucetOf(started, wire, blockTime) : null
  const nfts = nftIndex(started)
  const stableFaucets = (wire.stableTokens ?? []).map((token) => stableTokenFaucet(token))
  const stableAt = (address = '') => stableFaucets.find(({ token }) => token.address === address.toLowerCase())

  const none = (empty: unknown) => (wire.terse ? found(empty) : nothing)

  const answers: Record<string, (fields: Fields) => Promise<unknown>> = {
    async block() {
      const { ledger } = await started()
      return found(Number(ledger.height))
    },

    async balance({ address }) {
      const { client } = await started()
      if (!isAddress(address!, { strict: false })) return failure('invalid address')
      await faucet?.welcome(address)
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
            return transaction.from === own || transaction.to === own ? [coinRow(wire, transaction, ledger.height)] : []
          }
          return transaction.transfers
            .filter(({ from, to }) => from === own || to === own)
            .filter(({ contractAddress }) => contractAddress === token.toLowerCase())
            .map((transfer) => tokenRow(wire, transaction, ledger.height, transfer))
        })
        .toReversed()
      const page = pageOf(rows, place)
      return page.length > 0 ? found(page) : none([])
    },

    async internalList({ address = '', type, ...place }) {
      const { ledger } = await started()
      if (type !== undefined && type !== wire.types.coin) return failure('unknown type')
      const rows = internalRows(ledger.transactions).filter(({ from, to }) =>
        [from, to].some((party) => party === address.toLowerCase()),
      )
      const names = Object.entries({ ...wire.internal, id: 'id' })
      const page = pageOf(rows.toReversed(), place).map((row) =>
        Object.fromEntries(names.map(([field, name]) => [name, Reflect.get(row, field)])),
      )
      return page.length > 0 ? found(page) : nothing
    },

    async detail({ hash = '' }) {
      const { client, ledger } = await started()
      const mined = ledger.find(hash)
      if (mined) return found(coinRow(wire, mined, ledger.height))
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
      const { client, balanceOf } = await started()
      await faucet?.welcome(address!)
      await faucet?.welcomeTo(token!, address!)
      // A contract that asks for its own tokens gets none, nor their roles
      if (faucet && address !== token) await stableAt(token)?.give(client, address!)
      const balance = await balanceOf(token as Address, address as Address)
      return balance > 0n ? found(String(balance)) : nothing
    },

    async heldTokens({ address = '' }) {
      const { ledger, balanceOf } = await started()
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

  async function describe(address: Address) {
    const token = await (await started()).describe(address)
    const stable = stableAt(address)?.token
    const layers = stable?.version
      ? { Version: stable.version }
      : stable && { Version: 1, ProxyContractAddress: address, StoreContractAddress: layersOf(stable).store }
    return { ...token, ...layers }
  }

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
    pay: async (...payment: Parameters<EvmChain['pay']>): Promise<void> => (await started()).pay(...payment),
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
