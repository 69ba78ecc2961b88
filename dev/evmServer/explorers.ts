import { type Hex, parseGwei, parseTransaction } from 'viem'
import { found } from '../replies.ts'
import type { Server, Servers } from '../servers.ts'
import { furtherWires } from './furtherWires.ts'
import { evmServer, type Options } from './index.ts'
import { type Fields, type Wire, wires } from './wires.ts'

// The explorers tell what a chain's data server knows, in their own words

type Row = Record<string, string | number | undefined>
const ALL = '1000000'

/** Asks a data server by the name of an operation. "Nothing found" gives null. */
const clientOf =
  (handle: Server, { paths }: Wire) =>
  async <T = Row[]>(operation: string, fields: Record<string, unknown>): Promise<T | null> => {
    const [path, [, names]] = Object.entries(paths).find(([, [known]]) => known === operation)!
    const sent = Object.fromEntries(Object.entries(fields).map(([name, value]) => [names?.[name] ?? name, value]))
    const reply = await handle(path, sent as Record<string, string>, { token: 'explorer' })
    const { code, message, data } = reply as { code: number; message: string; data: T | null }
    if (code === 500) throw new Error(message)
    return data
  }

const pageOf = (rows: Row[] | null, page = '1', size = ALL): Row[] =>
  (rows ?? []).slice((Number(page) - 1) * Number(size), Number(page) * Number(size))

/** Explorers write numbers as texts. */
const asTexts = (_key: string, value: unknown) => (typeof value === 'number' ? String(value) : value)
const explored = (result: Promise<unknown>) =>
  result.then(
    (data) =>
      Array.isArray(data) && data.length === 0
        ? { status: '0', message: 'No transactions found', result: [] }
        : { status: '1', message: 'OK', result: JSON.parse(JSON.stringify(data, asTexts)) as unknown },
    (error: Error) => ({ status: '0', message: error.message, result: null }),
  )

const common = ({ hash, time, gasPrice, gasLimit, gasUsed, cumulativeGasUsed, nonce, blockNumber }: Row) => ({
  txhash: hash,
  txtime: time,
  gasprice: gasPrice,
  gaslimit: gasLimit,
  gasused: gasUsed,
  cumulativegasused: cumulativeGasUsed,
  nonce,
  blocknum: blockNumber,
})

/** The explorer of KEP or JX, which answers under each of its paths alike. */
function chainExplorer(handle: Server, wire: Wire, paths: readonly string[]): Server {
  const ask = clientOf(handle, wire)
  const names = wire.internal!
  const lists: Record<string, [operation: string, type: string | undefined, rename: (row: Row) => Row]> = {
    txlist: [
      'list',
      wire.types.coin,
      (row) => ({ ...common(row), txfrom: row.from, txto: row.to, txvalue: row.value, status: row.status }),
    ],
    tokentx: [
      'list',
      wire.types.token,
      (row) => {
        const { from, to, value, contractAddress } = row
        return { ...common(row), erc20from: from, erc20to: to, erc20value: value, erc20address: contractAddress }
      },
    ],
    intxlist: [
      'internalList',
      undefined,
      (row) => ({
        id: row.id,
        txhash: row[names.hash],
        txtime: row[names.time],
        in_from: row[names.from],
        in_to: row[names.to],
        in_value: row[names.value],
        blocknum: row[names.height],
        blockhash: row[names.blockHash],
      }),
    ],
  }

  async function list({ action = '', address, contract, page, pagesize }: Fields) {
    if (!lists[action]) throw new Error('unknown action')
    const [operation, type, rename] = lists[action]
    return pageOf(await ask(operation, { address, token: contract, type, size: ALL }), page, pagesize).map(rename)
  }
  async function search({ name, contract }: Fields) {
    return pageOf(await ask('searchToken', { symbol: name, address: contract })).map((row) => ({
      name: row.tokenName,
      symbol: row.symbol,
      decimals: row.decimals,
      contractaddress: row.address,
      stablecoin: row.Version ?? 0,
      proxyaddress: row.ProxyContractAddress,
      storeaddress: row.StoreContractAddress,
    }))
  }
  return (path, fields) => (paths.includes(path) ? explored(fields.action ? list(fields) : search(fields)) : undefined)
}

/** Before the data servers of the two chains, taken from the given ones. */
export function chainExplorers(servers: Servers): Servers {
  const of = (path: keyof typeof furtherWires, ...paths: string[]) =>
    chainExplorer(servers[path]!, furtherWires[path], ['/chainapi/ChainData', ...paths])
  return {
    '/kep-explorer': of('/api/kep/v2', '/kepxtx/api.do', '/kepxtoken/api.do'),
    '/jx-explorer': of('/api/jxc/v1'),
  }
}

const LEAST_TIP = parseGwei('25')

/** Polygon's explorer in front of a real node, which starts with the first request. */
export function polygonServer(options: Omit<Options, 'wire'> = {}) {
  const wire: Wire = { ...wires.ethereum, chainId: 137, tokens: [], unlistedTokens: [], stableTokens: [] }
  const evm = evmServer({ ...options, wire })
  const ask = clientOf(evm.handle, wire)
  const call = (method: string, ...params: unknown[]) => ask<unknown>('rpc', { method, params })

  const actions: Record<string, (fields: Fields) => Promise<unknown>> = {
    'account.balance': async ({ address }) => (await ask('balance', { address })) ?? '0',
    async 'account.txlist'({ address, page, offset, startblock = '0', endblock = 'Infinity' }) {
      const rows = pageOf(await ask('list', { address, type: wire.types.coin, size: ALL }))
      const isWanted = ({ blockNumber }: Row) =>
        Number(blockNumber) >= Number(startblock) && Number(blockNumber) <= Number(endblock)
      return pageOf(rows.filter(isWanted), page, offset).map(({ time, gasLimit, confirmed, status, ...row }) => ({
        ...row,
        timeStamp: time,
        gas: gasLimit,
        confirmations: confirmed,
        txreceipt_status: Number(status),
      }))
    },
    // Those of a busy chain: the base fee of a node without traffic falls towards nothing
    'gastracker.gasoracle': async () => ({
      SafeGasPrice: 32,
      ProposeGasPrice: 35.5,
      FastGasPrice: 40,
      suggestBaseFee: 30.25,
    }),

    'proxy.eth_blockNumber': () => call('eth_blockNumber'),
    'proxy.eth_getTransactionCount': ({ address, tag }) => call('eth_getTransactionCount', address, tag),
    'proxy.eth_getTransactionByHash': ({ txhash }) => call('eth_getTransactionByHash', txhash),
    async 'proxy.eth_sendRawTransaction'({ hex }) {
      const { maxPriorityFeePerGas: tip = 0n } = parseTransaction(hex as Hex)
      if (tip < LEAST_TIP) throw new Error(`transaction underpriced: gas tip cap ${tip}, minimum needed ${LEAST_TIP}`)
      return ask('send', { raw: hex })
    },
    'proxy.eth_call': ({ to, data, tag }) => call('eth_call', { to, data }, tag),
    'proxy.eth_estimateGas': ({ from, to, value, data }) => call('eth_estimateGas', { from, to, value, data }),
  }

  const handle: Server = (path, fields) => {
    if (path === '/ethEstimateGas') return found('0x5208')
    if (path) return undefined
    const action = actions[`${fields.module}.${fields.action}`]
    if (!fields.apikey || !action)
      return { status: '0', message: 'NOTOK', result: action ? 'Invalid API Key' : 'Invalid action name' }
    if (fields.chainid !== '137') return { status: '0', message: 'NOTOK', result: 'Missing chainid parameter' }
    if (fields.module !== 'proxy') return explored(action(fields))
    return action(fields).then(
      (result) => ({ jsonrpc: '2.0', id: 1, result }),
      ({ message }: Error) => ({ jsonrpc: '2.0', id: 1, error: { code: -32000, message } }),
    )
  }
  return { ...evm, handle }
}
