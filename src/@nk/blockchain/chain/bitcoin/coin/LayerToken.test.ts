import { AppConfig, RedEvave } from '@core/globals'
import { openWorld } from '@test/world'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { listen, type Server } from '../../../../../../dev/servers'
import { chainNetworkSet } from '../../../network/chainNetworkSet'
import { BTC20Token } from './BTC20Token'
import { omniPayload, OmniToken } from './OmniToken'
import { TransactionBTC20 } from './TransactionBTC20'
import { TransactionOmni } from './TransactionOmni'
import { samePayment } from '@nk/blockchain/payment/similar'

const home = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
const friend = '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2'
const server = vi.fn<Server>()
const owned = { Address: home, WalletID: '0test' }

beforeEach(async () => {
  server.mockReset()
  const { url, close } = await listen({ '': server })
  const { wallet } = await openWorld()
  owned.WalletID = wallet.WalletID
  AppConfig.NetworkUpdateInterval = 0
  AppConfig.Settings.explorers.BTC = url
  const [host, port] = url.replace('http://', '').split(':')
  const sourceConfig = { protocol: 'http', host, port, user: 'u', pass: 'p' }
  RedEvave.Blockchain.Network = new chainNetworkSet({
    BTC20Network: { network: 'Mainnet', type: 'BTC20ApiNetwork', apiUrl: url },
    OmniNetwork: { network: 'Mainnet', type: 'OmniRpcDataSource', apiUrl: url, sourceConfig },
  })
  RedEvave.Blockchain.BTC20Network!.Network!.RequestInterval = 0
  return close
})

const token = (ticker = 'ordi') =>
  new BTC20Token({ ...owned, Symbol: ticker, Decimal: 18, InscriptionId: `${ticker}i0` })
const row = (txid: string, from: string, to: string, amount: string, more = {}) => {
  const known = {
    inscriptionId: 'x',
    blocktime: 1_700_000_000,
    height: 5,
    blockhash: 'b',
    valid: true,
    ticker: 'ordi',
  }
  return { txid, from, to, amount, fee: 7, ...known, ...more }
}

describe('BRC-20 tokens', () => {
  it('count in smallest units what the indexer tells in whole ones', async () => {
    server.mockReturnValue({ code: 0, data: { availableBalance: '1.5' } })
    const ordi = token()
    expect(await ordi.getBalance()).toEqual({ defaultUnit: '1.5', minimumUnit: '1500000000000000000' })
    expect(server.mock.lastCall![0]).toBe(`/address/${home}/brc20/ordi/info`)
    expect(server.mock.lastCall![2].authorization).toMatch(/^Bearer /)
  })

  it('keep a ticker inside its part of the path', async () => {
    server.mockReturnValue({ code: 0, data: { availableBalance: '0' } })
    await token('a/b?').getBalance()
    expect(server.mock.lastCall![0]).toBe(`/address/${home}/brc20/a%2Fb%3F/info`)
  })

  it('show the balance after each transfer; failed and pending ones change nothing', async () => {
    const detail = [
      row('failed', home, friend, '9', { valid: false, blocktime: 1_700_000_005 }),
      row('waits', home, friend, '9', { blockhash: '', blocktime: 1_700_000_004 }),
      row('sent', home, friend, '2', { blocktime: 1_700_000_003 }),
      row('other', home, friend, '5', { ticker: 'ORDI' }),
      row('got', friend, home, '10', { blocktime: 1_700_000_002 }),
    ]
    server.mockReturnValue({ code: 0, data: { detail } })
    const ordi = token()
    const [newest] = await ordi.getTransactionList()
    expect(newest!.BalanceAtThatTime).toBeUndefined() // nobody has told what to go back from
    ordi._BalanceCache = '8000000000000000000'
    const history = await ordi.getTransactionList(true)
    const balances = history.map((tx) => [tx.Hash, tx.AmountString(tx.BalanceAtThatTime).defaultUnit])
    expect(balances).toEqual([
      ['failed', '8'],
      ['waits', '8'],
      ['sent', '8'],
      ['got', '10'],
    ])
  })

  it('stay paid as they were signed, whatever the indexer makes of a waiting transfer', async () => {
    const ordi = token()
    const rent = { FromAddress: home, ToAddress: friend, BTC20TokenAmount: '2000000000000000000', Time: Date.now() }
    const sent = { Hash: 'sent', RawTxData: '00', isLocalSendTx: true, Coin: ordi }
    ordi.Transactions = [new TransactionBTC20({ ...rent, ...sent })]
    const detail = [row('sent', home, home, '1', { blockhash: '', blocktime: 0, height: 0 })]
    server.mockReturnValue({ code: 0, data: { detail } })
    await ordi.getTransactionList()
    const again = new TransactionBTC20({ ...rent, Hash: 'again', Coin: ordi })
    expect(samePayment(again, ordi.Transactions)?.Hash).toBe('sent')
  })

  it('go where the history says, whatever the details of one server say', async () => {
    server.mockReturnValue({ code: 0, data: { detail: [row('sent', home, friend, '2')] } })
    const [transfer] = await token().getTransactionList()
    const detail = [row('sent', home, 'thief', '2')]
    server.mockImplementation((path) => (path.endsWith('/height') ? 840_000 : { code: 0, data: { detail } }))
    await transfer!.readDetails()
    await transfer!.readDetails()
    expect(transfer).toMatchObject({ ToAddress: friend, ConfirmBlock: expect.any(Number) })
  })

  it('are not held up by any number of waiting transfers that a server makes up', async () => {
    const waits = { blockhash: '', height: 0 }
    const made = Array.from({ length: 60 }, (_, n) => row(`made${n}`, home, friend, '0.1', waits))
    const detail = [row('arrives', friend, home, '1', waits), row('sent', home, friend, '2'), ...made]
    server.mockImplementation((path) => {
      if (path.endsWith('/info')) return { code: 0, data: { availableBalance: '8' } }
      return path.startsWith('/address/') ? { code: 0, data: { detail } } : { code: -1, msg: 'not found' }
    })
    const ordi = token()
    const history = await ordi.getTransactionList()
    expect(history.map(({ Hash }) => Hash)).toEqual(expect.arrayContaining(['arrives', 'sent', 'made0']))
    server.mockClear()
    await ordi.getBalance()
    expect(server.mock.calls.length).toBeLessThan(20)
  })

  it('keep their time and have no confirmations while they wait for a block', async () => {
    const waiting = row('waits', home, friend, '9', { blockhash: '', blocktime: 0, height: 4_194_303 })
    server.mockImplementation((path) => (path.endsWith('/height') ? 840_000 : { code: 0, data: { detail: [waiting] } }))
    const [transfer] = await token().getTransactionList()
    const { Time } = transfer!
    expect(Time).toBeGreaterThan(0)
    expect(await transfer!.updateTransactionInfo()).toMatchObject({ Time, ConfirmBlock: 0, state: 'pending' })
  })

  it('are paged each for itself, also two at one address', async () => {
    server.mockImplementation((path, { start }) => {
      const hashes = Array.from({ length: 20 }, (_, index) => `h${Number(start) + index}`)
      return {
        code: 0,
        data: { detail: hashes.map((hash) => row(hash, friend, home, '1', { ticker: path.split('/')[4] })) },
      }
    })
    const [ordi, twin, sats] = [token(), token(), token('sats')]
    const startOf = async (one: BTC20Token) => {
      one.OlderListUpdateTime = null
      await one.getMoreTransactionList()
      return server.mock.lastCall![1].start
    }
    expect([await startOf(ordi), await startOf(ordi), await startOf(twin), await startOf(sats)]).toEqual([
      '0',
      '20',
      '0',
      '0',
    ])
  })

  it('are not asked again right after a failure', async () => {
    AppConfig.NetworkUpdateInterval = 10_000
    server.mockReturnValue({ code: -1, msg: 'too many requests' })
    const ordi = token()
    for (const list of ['getMoreTransactionList', 'getTransactionList'] as const) {
      await expect(ordi[list]()).rejects.toThrow('too many requests')
      expect(await ordi[list]()).toEqual([])
    }
    expect(server).toHaveBeenCalledTimes(2)
  })
})

describe('Omni tokens', () => {
  it('write their transfers as Omni Layer reads them', () => {
    expect(omniPayload(31, '100000000')).toBe('6f6d6e69000000000000001f0000000005f5e100')
    expect(() => omniPayload(2 ** 32, '1')).toThrow()
    expect(() => omniPayload(31, String(2n ** 64n))).toThrow()
  })

  it('also come from a node', async () => {
    const transfer = { txid: 'ab', fee: '0.00001000', sendingaddress: friend, referenceaddress: home, propertyid: 31 }
    const confirmed = { amount: '2.50000000', confirmations: 9, blocktime: 1_700_000_000, block: 5, blockhash: 'b' }
    const replies: Record<string, unknown> = {
      omni_getbalance: { balance: '12.50000000', reserved: '0', frozen: '0' },
      omni_listtransactions: [
        { ...transfer, ...confirmed },
        { ...transfer, ...confirmed, txid: 'cd', propertyid: 1 },
        { txid: 'ef', fee: '0.00001000', sendingaddress: friend, type: 'Send All', confirmations: 9 },
        { ...transfer, ...confirmed, txid: 'uncovered', valid: false },
      ],
    }
    server.mockImplementation((_, { method = '' }) => ({ result: replies[method], error: null }))
    const usdt = new OmniToken({ ...owned, Name: 'TetherUS', Symbol: 'USDT', Decimal: 8, PropertyID: 31 })
    await usdt.getBalance()
    expect(usdt.Balance.defaultUnit).toBe('12.5')
    const [received, ...others] = await usdt.getTransactionList()
    expect(others).toMatchObject([{ Hash: 'uncovered', ReceiptStatus: 2 }])
    expect(received).toMatchObject({
      Hash: 'ab',
      OmniTokenAmount: '250000000',
      TxFee: '1000',
      TokenSymbol: 'USDT (OMNI)',
    })
    expect(received!.TxDirection()).toBe('RECEIPT')
  })
})

it('tells the same payment from one of another amount to the same receiver', () => {
  const Coin = new OmniToken({ ...owned, Name: 'TetherUS', PropertyID: 31 })
  const payment = (OmniTokenAmount: string) =>
    new TransactionOmni({ Coin, OmniTokenAmount, Time: Date.now(), ToAddress: friend, Amount: '546' })
  expect(samePayment(payment('5'), [payment('5')])).not.toBeNull()
  expect(samePayment(payment('6'), [payment('5')])).toBeNull()
})
