import { afterAll, beforeAll, expect, test } from 'vitest'
import { AppConfig } from '@core/globals'
import { openWorld } from '@test/world'
import { listen } from '../../../../../dev/servers.ts'
import { readBroadcast } from '../../../../../dev/tronServer/broadcast.ts'
import { sendPayment } from '../../payment/send'
import { ask } from '../../model'
import { TRC20Token, TronTRX } from './coin/coins'
import { addressToContractHex } from './address'
import { TronNetwork } from './network'
import type { TronscanOrgNetwork } from './publicSources'
import { tokenInfos } from './tokenInfos'

const [ann, bob] = ['TUzD1rsJtHzx5zQzzLgzmmaKUDzcDAU6KD', 'TB8JBJdVX7FSU9WsGPyvQ1i6gGWAhut65r']
const { USDT } = tokenInfos.TRC20

let made = 0
const payment = (toAddress: string, more: object = {}) => ({
  hash: String(++made).padStart(64, '0'),
  timestamp: 1_700_000_000_000 + made,
  block: made,
  ownerAddress: 'TSender',
  toAddress,
  amount: '5',
  contractRet: 'SUCCESS',
  confirmed: true,
  cost: { fee: 100 },
  contractData: {},
  ...more,
})
const payments = (to: string, count: number) => Array.from({ length: count }, () => payment(to)).toReversed()

/** Newest first. */
const histories: Record<string, { hash: string }[]> = { [ann]: payments(ann, 70), [bob]: payments(bob, 40) }
const accounts: Record<string, object> = {
  [ann]: {
    balances: [
      { tokenName: 'other', balance: '9' },
      { tokenName: 'trx', balance: '2500000' },
    ],
    trc20token_balances: [{ tokenId: USDT.ContractAddress, balance: '7000000' }],
    bandwidth: { freeNetLimit: 600, freeNetRemaining: 330 },
  },
  [bob]: { balances: [] },
}
const grid = (type: string, value: string) => {
  const place = { transaction_id: String(++made).padStart(64, '0'), block_timestamp: 1_700_000_000_000 }
  return { ...place, from: bob, to: ann, type, value, token_info: { symbol: 'USDT', decimals: 6 } }
}

let answer: unknown
let asked: Record<string, unknown>
let server: Awaited<ReturnType<typeof listen>>
let client: TronscanOrgNetwork
const coinOf = (Address: string) => new TronTRX({ WalletID: '0test', Address })
const tokenOf = (Address: string) => new TRC20Token({ ...USDT, WalletID: '0test', Address })

beforeAll(async () => {
  server = await listen({
    '/scan': (path, fields) => {
      const { address = '', start, limit, hash } = (asked = fields)
      if (path === '/account') return accounts[address]
      if (path === '/transaction') return { data: histories[address]!.slice(Number(start)).slice(0, Number(limit)) }
      if (path === '/transaction-info') return histories[ann]!.find((row) => row.hash === hash) ?? {}
      return path === '/block/latest' ? { timestamp: Date.now(), number: 0x18700, hash: 'ab'.repeat(32) } : answer
    },
    '/grid': (path, fields) => {
      if (fields.method === 'eth_gasPrice') return { result: '0x64' }
      asked = { path, ...fields }
      return answer
    },
  })
  const { wallet } = await openWorld()
  AppConfig.NorvikChainNetworkUpdateInterval = 0
  AppConfig.Settings.nodes.TronGrid = AppConfig.Settings.nodes.TronRpc = `${server.url}/grid`
  const line = new TronNetwork({ type: 'TronscanDataSource', network: 'Mainnet', apiUrl: `${server.url}/scan` })
  wallet.setNetwork('TronNetwork', line)
  client = wallet.TronNetwork!.Network as TronscanOrgNetwork
  client.RequestInterval = 0
})
afterAll(() => server.close())

test('balances of TRX and of a token, held or not', async () => {
  const [coin, ...others] = [coinOf(ann), tokenOf(ann), coinOf(bob), tokenOf(bob)] as const
  coin.BelongToWallet!.HoldingChainCoin = [coin]
  await coin.getBalance()
  expect([coin.Balance.trx, coin.FreeNetRemaining]).toEqual(['2.5', 330])
  for (const other of others) await other.getBalance()
  expect(others.map(({ Balance }) => Balance.defaultUnit)).toEqual(['7', '0', '0'])

  coin['_dealQueryBalanceReturn']({ address: ann, balance: '1', accountInfo: undefined })
  expect([coin.Balance.sun, coin.FreeNetLimit]).toEqual(['1', 600])
})

const older = async (coin: TronTRX) => {
  coin.OlderListUpdateTime = null
  return (await coin.getMoreTransactionList()).length
}
const newer = async (coin: TronTRX) => (await coin.getTransactionList()).length

test('two addresses turn their own pages, also past rows that are no payments, and leave no gap', async () => {
  histories[ann]![40] = payment(ann, { contractData: { contract_address: USDT.ContractAddress } })
  const [first, second] = [coinOf(ann), coinOf(bob)]

  expect([await newer(first), await newer(second)]).toEqual([30, 30])
  expect([await older(first), await older(second), await older(first)]).toEqual([59, 40, 69])

  histories[ann]!.unshift(...payments(ann, 45))
  histories[bob]!.unshift(...payments(bob, 1))
  expect([await newer(first), await newer(second)]).toEqual([114, 41])
  await newer(first)
  expect(asked.start).toBe('0')
})

test('a token’s history comes from TronGrid, without approvals and without older pages', async () => {
  const token = tokenOf(ann)
  answer = { success: true, data: [grid('Transfer', '7000000'), grid('Approval', '9'.repeat(70)), { from: bob }] }
  expect(await token.getTransactionList()).toMatchObject([{ Amount: '7000000', ReceiptStatus: 1, TokenDecimal: 6 }])
  expect(asked).toMatchObject({
    path: `/v1/accounts/${ann}/transactions/trc20`,
    contract_address: USDT.ContractAddress,
  })
  expect(token.couldGetMoreTransactionList).toBe(false)
  answer = { success: false, message: 'too many requests' }
  await expect(token.getTransactionList()).rejects.toThrow('too many requests')
})

test.each([
  [
    { result: 'SUCCESS', confirmed: false },
    { ReceiptStatus: 1, ConfirmBlock: 0 },
  ],
  [{ confirmations: 19 }, { ReceiptStatus: 1, ConfirmBlock: 19 }],
  [{ contractRet: 'OUT_OF_ENERGY' }, { ReceiptStatus: 2, ConfirmBlock: 6, ContractStatus: '0x0' }],
  [{ confirmed: false }, { ReceiptStatus: undefined }],
  [
    { tokenType: 'trc10', contractData: { asset_name: '1002000' } },
    { TxType: 'TRC10 Tx', TRC10ID: '1002000' },
  ],
  [
    { tokenType: 'trc10', contractData: { asset_name: '_' } },
    { TxType: 'TronTRX Tx', Amount: '5' },
  ],
  [
    { contractData: { contract_address: bob }, trc20TransferInfo: [{ amount_str: '1' }, { amount_str: '2' }] },
    { TxType: 'TRC20 Tx', RC20Txs: [{ InnerIndex: 0 }, { InnerIndex: 1, Amount: '2' }] },
  ],
])('the details of %j', async (fields, expected) => {
  const row = payment(ann, fields)
  histories[ann]!.push(row)
  expect(await ask((callback) => client.getTransaction(row.hash, callback))).toMatchObject(expected)
})

test('a payment goes out under its own id; only a clear no takes it back', async () => {
  const coin = coinOf(ann)
  await coin.getBalance()
  const privateKey = new Uint8Array(32).fill(5)
  const pay = async (amount: string, reply: object) => {
    const transaction = coin.createNewTransaction(bob, amount)!
    await transaction.constructTransaction({ nodeName: 'Tron TRX', privateKey, publicKey: privateKey })
    answer = reply
    return { ...(await sendPayment(transaction)), isKept: coin.Transactions.includes(transaction) }
  }
  const taken = await pay('1', { success: true })
  const { id, raw, signers } = readBroadcast(String(asked.transaction))
  expect([taken.data, raw.ref_block_bytes, signers]).toEqual([id, '8700', [ann]])
  expect(await pay('2', { success: false, message: 'balance is not sufficient' })).toMatchObject({
    data: 'balance is not sufficient',
    isKept: false,
  })
  expect(await pay('3', {})).toMatchObject({ error: true, isUncertain: true, isKept: true })
})

test('the node tells what a token’s transfer takes, and whether it would fail', async () => {
  answer = { jsonrpc: '2.0', id: 1, result: '0x1fbf3' } // 130,035: the receiver’s first USDT
  expect(await tokenOf(ann).getEstimatedFee(bob, '5')).toBe('13.0035')
  answer = { jsonrpc: '2.0', id: 1, error: { code: -32000, message: 'REVERT opcode executed', data: '{}' } }
  await expect(tokenOf(ann).getEstimatedFee(bob, '5')).rejects.toThrow('expects this payment to fail')
  const transfer = `0xa9059cbb${addressToContractHex(bob).slice(2).padStart(64, '0')}${'5'.padStart(64, '0')}`
  const [from, to] = [ann, USDT.ContractAddress!].map(addressToContractHex)
  expect(asked).toMatchObject({ path: '/jsonrpc', method: 'eth_estimateGas', params: [{ from, to, data: transfer }] })
})

test('contracts are asked without a block, and what is not offered fails at once', async () => {
  const coin = coinOf(ann)
  answer = { result: '0x10' }
  expect(await coin.callRpcMethod('eth_estimateGas', [{ to: bob }, 'latest'])).toBe('0x10')
  expect(asked).toMatchObject({ path: '/jsonrpc', params: [{ to: bob }] })
  answer = { error: { message: 'REVERT' } }
  await expect(coin.callRpcMethod('eth_call', [])).rejects.toThrow('REVERT')

  await expect(client.getRecommendedGasPrices()).rejects.toThrow('not code for this now')
  await expect(ask((callback) => client.getTransaction('unknown', callback))).rejects.toThrow('No tx data')
})
