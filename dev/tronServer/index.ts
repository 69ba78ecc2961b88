import { toFunctionSelector } from 'viem'
import type { Server } from '../servers.ts'

type Chain = Awaited<ReturnType<(typeof import('./chain.ts'))['startChain']>>
type Fields = Parameters<Server>[1]

const PAGE = 30
const success = (data: unknown) => ({ code: 200, message: 'success', data })
const nothing = { code: 1000, message: 'no data', data: null }

/** Addresses in JSON-RPC calls may begin with TRON's 41. */
const toEvmCall = (value: unknown): unknown =>
  JSON.parse(JSON.stringify(value), (key, each) =>
    key === 'from' || key === 'to' ? String(each).replace(/^(0x)?(41)?(?=.{40}$)/, '0x') : each,
  )

function page(chain: Chain, { addr, tokenAddress, type, size, blockDir, lastTxId }: Fields) {
  const rows = chain.rows().filter(
    (row) =>
      (row.from === addr || row.to === addr) &&
      (type === 'trc20' ? row.type === '2' && row.contractAddress === tokenAddress : row.type === '0'),
  )
  const first = rows.findIndex(({ hash }) => hash === lastTxId)
  const last = rows.findLastIndex(({ hash }) => hash === lastTxId)
  if (blockDir === 'asc')
    return rows
      .slice(0, first < 0 ? undefined : first)
      .toReversed()
      .slice(0, Number(size))
  return rows.slice(last + 1, last + 1 + Number(size || PAGE))
}

/** TRON's data server over a real EVM node. With a faucet each new address finds 1000 TRX and 1000 USDT. */
export function tronServer({ faucet = false, blockTime = 0 } = {}) {
  let started: Promise<Chain> | undefined
  // The chain's own library is big: it waits for the first request.
  const start = () => (started ??= import('./chain.ts').then(({ startChain }) => startChain(blockTime)))
  const welcomed = new Set<string>()

  async function welcome(chain: Chain, address: string) {
    if (!faucet || welcomed.has(address)) return
    welcomed.add(address)
    const { USDT } = await import('./chain.ts')
    await chain.pay(address, 1_000_000_000n)
    await chain.pay(address, 1_000_000_000n, USDT)
  }

  const operations: Record<string, (chain: Chain, fields: Fields) => unknown> = {
    '/latestblocknum': async (chain) => success(await chain.latestBlock()),
    '/balance': async (chain, { addr = '' }) => {
      await welcome(chain, addr)
      const balance = String(await chain.balance(addr))
      return success({ balance, freeNetLimit: 600, freeNetUsed: chain.usedBytes(addr) })
    },
    '/trc20tokenbalance': async (chain, { addr = '', tokenAddress = '' }) => {
      await welcome(chain, addr)
      return success(String(await chain.tokenBalance(addr, tokenAddress)))
    },
    '/transactionlist': (chain, fields) => {
      const rows = page(chain, fields)
      return rows.length > 0 ? success(rows) : nothing
    },
    '/transactioninfo': (chain, { transactionHash }) => {
      const row = chain.rows().find(({ hash }) => hash === transactionHash)
      return row ? success(row) : nothing
    },
    '/sendRawTransactione': async (chain, { signedTransactionData = '' }) =>
      success(await chain.broadcast(signedTransactionData)),
    '/estimateenergy': async (chain, { owner_address, contract_address, function_selector, parameter }) => {
      const { toEvm } = await import('./chain.ts')
      const data = toFunctionSelector(function_selector!) + parameter
      const call = { from: toEvm(owner_address!), to: toEvm(contract_address!), data }
      return success({ energy_required: Number(await chain.call('eth_estimateGas', call)) })
    },
    '/account/permission': (chain, { addr = '' }) => {
      const { owner, actives } = chain.permissionsOf(addr)
      return success({ ownerPermission: owner, activePermissions: actives })
    },
    '/fee': () => success({ safeLow: 50, standard: 100 }),
    '/rpc': async (chain, { method = '', params }) =>
      success(await chain.call(method, ...(toEvmCall(params) as unknown[]))),
  }

  let last: Promise<unknown> = Promise.resolve()
  /** One after another, since each answer first enters what has been mined. */
  const inTurn = <T>(work: (chain: Chain) => Promise<T>): Promise<T> => {
    const turn = last.then(start).then(async (chain) => {
      await chain.settle()
      return work(chain)
    })
    last = turn.catch(() => undefined)
    return turn
  }

  const handle: Server = (path, fields) => {
    const operation = operations[path]
    return (
      operation &&
      inTurn(async (chain) => operation(chain, fields)).catch((error: Error) => ({ code: 500, message: error.message }))
    )
  }
  return {
    handle,
    /** Gives sun, or smallest units of a token, at once. */
    pay: (address: string, amount: bigint, token?: string) => inTurn((chain) => chain.pay(address, amount, token)),
    mine: (blocks = 1) => inTurn((chain) => chain.call('anvil_mine', `0x${blocks.toString(16)}`)),
    close: async () => (await started)?.close(),
  }
}
