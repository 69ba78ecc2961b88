import { failure } from '../replies.ts'
import type { Server } from '../servers.ts'
import { stableToken } from './stableToken.ts'

type Chain = Awaited<ReturnType<(typeof import('./chain.ts'))['startChain']>>
type Fields = Parameters<Server>[1]

const success = (data: unknown) => ({ code: 200, message: 'success', data })
const nothing = { code: 1000, message: 'no data', data: null }

/** Addresses in JSON-RPC calls may begin with TRON's 41. */
const toEvmCall = (value: unknown): unknown =>
  JSON.parse(JSON.stringify(value), (key, each) =>
    key === 'from' || key === 'to' ? String(each).replace(/^(0x)?(41)?(?=.{40}$)/, '0x') : each,
  )

async function page(chain: Chain, { addr, tokenAddress, type, size = '30', blockDir, lastTxId }: Fields) {
  const rows = (await chain.rows()).filter(
    (row) =>
      (row.from === addr || row.to === addr) &&
      (type === 'trc20'
        ? row.type === '2' && row.contractAddress === tokenAddress
        : row.type === '0' || (row.type === 'call' && row.to === addr)),
  )
  const isLast = ({ hash }: { hash: string }) => hash === lastTxId
  if (blockDir !== 'asc') return rows.slice(rows.findLastIndex(isLast) + 1).slice(0, Number(size))
  const newer = rows.some(isLast) ? rows.slice(0, rows.findIndex(isLast)) : rows
  return newer.slice(-Number(size)).toReversed()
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
    await chain.pay(address)
  }

  const operations: Record<string, (chain: Chain, fields: Fields) => unknown> = {
    '/latestblocknum': async (chain) => success(await chain.latestBlock()),
    '/balance': async (chain, { addr = '' }) => {
      await welcome(chain, addr)
      return (await chain.isOpen(addr)) ? success(await chain.account(addr)) : nothing
    },
    '/trc20tokenbalance': async (chain, { addr = '', tokenAddress = '' }) => {
      await welcome(chain, addr)
      if (faucet && tokenAddress === stableToken.ContractAddress) await chain.giveStableToken(addr)
      return success(String(await chain.tokenBalance(addr, tokenAddress)))
    },
    '/transactionlist': async (chain, fields) => {
      const rows = await page(chain, fields)
      return rows.length > 0 ? success(rows) : nothing
    },
    '/transactioninfo': async (chain, { transactionHash }) => {
      const row = (await chain.rows()).find(({ hash }) => hash === transactionHash)
      return row ? success(row) : nothing
    },
    '/sendRawTransactione': async (chain, { signedTransactionData = '' }) =>
      success(await chain.broadcast(signedTransactionData)),
    '/estimateenergy': async (chain, { owner_address, contract_address, function_selector, parameter }) =>
      success({
        energy_required: await chain.energyOf(owner_address!, contract_address!, function_selector!, parameter!),
      }),
    '/account/permission': (chain, { addr = '' }) => {
      const { owner, actives } = chain.permissionsOf(addr)
      return success({ ownerPermission: owner, activePermissions: actives })
    },
    '/fee': () => success({ safeLow: 50, standard: 100 }),
    '/rpc': async (chain, { method = '', params }) => success(await chain.rpc(method, toEvmCall(params) as unknown[])),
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

  const handle: Server = (path, fields, headers) => {
    const operation = operations[path]
    if (!operation) return undefined
    if (!headers.token) return failure('no token')
    return inTurn(async (chain) => operation(chain, fields)).catch((error: Error) => failure(error.message))
  }
  return {
    handle,
    pay: (...payment: Parameters<Chain['pay']>) => inTurn((chain) => chain.pay(...payment)),
    mine: (blocks = 1) => inTurn((chain) => chain.mine(blocks)),
    /** The chain itself, to ask what really happened. */
    chain: start,
    close: async () => (await started)?.node.close(),
  }
}
