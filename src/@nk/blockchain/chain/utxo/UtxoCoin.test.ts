import { beforeEach, describe, expect, it, vi } from 'vitest'
import { listen, type Server } from '../../../../../dev/servers'
import { AppConfig, AppSetting, install, RedEvave, StoreMgr } from '@core/globals'
import { openStores } from '@store/storeMgr'
import { openWorld } from '@test/world'
import { forgetSentRecords } from '../../wallet/sentRecords'
import { BitcoinBTC } from '../bitcoin/coin/BitcoinBTC'
import { OmniToken } from '../bitcoin/coin/OmniToken'
import { TransactionBTC } from './TransactionBTC'
import { lookUp, noteSaid } from '@nk/blockchain/payment/lookUp'

const home = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
const friend = '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2'
const answers: Record<string, unknown> = {}
const server = vi.fn<Server>((path) => ({ code: 200, message: '', data: answers[path] ?? null }))
const output = (txHash: string, value: number, height = 7) => ({ txHash, index: 0, script: '76a9', value, height })
let coin: BitcoinBTC

beforeEach(async () => {
  server.mockClear()
  const { url, close } = await listen({ '/api/btc/v2': server })
  const { wallet } = await openWorld({ url })
  AppConfig.NetworkUpdateInterval = 0
  RedEvave.Blockchain.BtcNetwork!.Network!.RequestInterval = 0
  coin = new BitcoinBTC({ Address: home, WalletID: wallet.WalletID })
  return close
})

const refresh = async (balance: string | number, ...outputs: object[]) => {
  Object.assign(answers, { '/balance': balance, '/utxo': outputs })
  await coin.getBalance()
  return coin.UnspentCrystal.map(({ TransactionHash }) => TransactionHash)
}

/** As the coin has a payment that was sent. */
async function send(Hash: string) {
  const payment = await coin.createNewTransaction([{ address: friend, value: 15000 }], 1)
  payment.Hash = Hash
  coin.unshiftIntoTransactions(payment)
  coin.hadSendTransaction(payment)
  return payment
}

describe('Unspent outputs', () => {
  it('leave out what is in no block, and are gone at a balance of "0"', async () => {
    expect(await refresh('900', output('a', 500), output('b', 400, 0))).toEqual(['a'])
    expect(await refresh('0')).toEqual([])
    expect(coin.Balance.sat).toBe('0')
    expect(await refresh(0)).toEqual([])
  })

  it('count once, however often the server lists them', async () => {
    expect(await refresh('900', output('a', 500), output('A', 500), output('b', 400))).toHaveLength(2)
    expect(coin.ValidBalance.sat).toBe('900')
  })

  it('are not spent where anybody has paid to a bare key: the network would refuse each payment with one of them', async () => {
    await refresh('50000', output('a', 20000), { ...output('b', 30000), script: `21${'02'.repeat(33)}ac` })
    expect(coin.ValidBalance.sat).toBe('20000')
  })

  it('are not spent while they are newly mined', async () => {
    const mined = { hash: 'b', height: 7, isConBase: true, to: home, amountTransacted: 30000 }
    const spendableAt = async (height: number) => {
      Object.assign(answers, { '/latestblocknum': height, '/transactionlist2': [mined] })
      await coin.getTransactionList()
      await refresh('50000', output('a', 20000), output('b', 30000))
      return coin.ValidBalance.sat
    }
    expect([await spendableAt(105), await spendableAt(106)]).toEqual(['20000', '50000'])
    delete answers['/transactionlist2']
  })

  it('are not held for a failed payment that the user has taken off the list of sent ones', async () => {
    await refresh('50000', output('a', 20000), output('b', 30000))
    const transaction = await coin.createNewTransaction([{ address: friend, value: 40000 }], 1)
    Object.assign(transaction, { Hash: 'e', isLocalSendTx: true, ReceiptStatus: 0 })
    transaction.saveToDataBase()
    coin.unshiftIntoTransactions(transaction)
    coin.hadSendTransaction(transaction)
    transaction['expire']() // another phone has spent one of its outputs
    expect(forgetSentRecords([{ key: '', wallet: coin.BelongToWallet!, coin, transaction, copies: [] }])).toEqual([])
    // In the history it would stand as somebody else's, which holds its outputs
    expect(coin.Transactions.filter((one) => coin.isHolding(one))).toEqual([])
  })

  it('leave out tiny ones where the user wants it, in the balance too', async () => {
    AppSetting.setting.FilterDustUtxoBTC = true
    expect(await refresh('2401', output('a', 800), output('b', 801), output('c', 800))).toEqual(['b'])
    expect(coin.Balance.sat).toBe('801')
    // The change of a payment that waits is in the balance, and in no list
    const expected = ['90800', output('a', 800)] as const
    expect(await Promise.all([refresh(...expected), refresh(...expected)])).toEqual([[], []])
    expect(coin.Balance.sat).toBe('90000')
  })

  it('are not offered again once spent, until the server forgets them', async () => {
    await refresh('30000', output('a', 10000), output('b', 20000))
    const payment = await coin.createNewTransaction([{ address: friend, value: 15000 }], 1)
    coin.hadSendTransaction(payment)
    expect(coin.ValidBalance.sat).toBe('10000')
    await refresh('30000', output('a', 10000), output('b', 20000))
    expect(coin.ValidBalance.sat).toBe('10000')
    await refresh('10000', output('a', 10000))
    expect(coin.hadSpentUTXO).toEqual([])
  })

  it('are marked at once, however many a server says that a payment has spent: the whole app waited for it', () => {
    const rows = Array.from({ length: 20_000 }, (_, OutIndex) => ({
      OwnerAddress: home,
      TransactionHash: 'a',
      OutIndex,
    }))
    coin.UnspentCrystal = rows.map((row) => new coin.chain.classes.CrystalUTXO(row))
    coin.hadSendTransaction(new TransactionBTC({ Hash: 'b', Time: Date.now(), InputCrystals: JSON.stringify(rows) }))
    expect(coin.hadSpentUTXO).toHaveLength(20_000)
  }, 4000)

  it.each(['the coin itself', 'a token'])(
    'are not offered after a restart either, when %s spent them',
    async (payer) => {
      await refresh('30000', output('a', 10000), output('b', 20000))
      const wallet = coin.BelongToWallet!
      const token = new OmniToken({ Address: home, WalletID: wallet.WalletID, Name: 'TetherUS', PropertyID: 31 })
      const spender = payer === 'a token' ? token : coin
      token._BalanceCache = '15000'
      wallet.HoldingChainCoin = [coin, token]
      const payment = await spender.createNewTransaction([{ address: friend, value: 15000 }], 1)
      payment.Hash = 'c'
      payment.saveToDataBase()
      spender.Transactions = [payment as never]
      for (const one of [coin, token]) one.saveToDataBase()
      StoreMgr.TransactionBTCMgr.write(() => {
        for (let i = 0; i < 600; i++) StoreMgr.TransactionBTCMgr.push({ Hash: `${i}`, WalletID: 'other', Time: i })
      })
      await StoreMgr.flushed()
      install({ StoreMgr: await openStores() }) // the long history follows

      const spent = payment.InputCrystals[0]!.Satoshis
      coin = new BitcoinBTC()
      coin.loadFromDataBase(`${home}@${wallet.WalletID}`)
      const again = new OmniToken()
      again.loadFromDataBase(token.DBKey!)
      wallet.HoldingChainCoin = [coin, again]
      await refresh('30000', output('a', 10000), output('b', 20000))
      expect(coin.ValidBalance.sat).toBe(String(30000 - Number(spent)))
      await StoreMgr.removeRecordsOf('other')
    },
  )

  it('are not offered when a server that lags behind lists them once more', async () => {
    await refresh('30000', output('a', 10000), output('b', 20000))
    await send('e')
    await refresh('10000', output('a', 10000))
    await refresh('30000', output('a', 10000), output('b', 20000))
    expect(coin.ValidBalance.sat).toBe('10000')
  })

  it('are not offered while a payment of another phone with the same words waits', async () => {
    await refresh('30000', output('a', 10000), output('b', 20000))
    const sides = {
      inputs: [{ address: home, value: 20000, no: 0, inHash: 'b' }],
      outputs: [{ address: friend, value: 19000, no: 0 }],
    }
    answers['/transactionlist2'] = [{ hash: 'd', confirmed: -1, from: home, to: friend, amountTransacted: 19000 }]
    answers['/transactioninfo'] = { hash: 'd', confirmed: -1, fee: 1000, ...sides }
    await coin.getTransactionList()
    delete answers['/transactionlist2']
    await coin.updateLocalSendTransactionInfo()
    expect(coin.ValidBalance.sat).toBe('10000')

    delete answers['/transactioninfo']
    await coin.getTransactionList() // the network has dropped it
    expect(coin.ValidBalance.sat).toBe('30000')
  })

  it('are offered again some time after a server has called a payment settled that no block has', async () => {
    await refresh('30000', output('a', 10000), output('b', 20000))
    const payment = await send('c')
    payment.Time -= 90_000_000
    answers['/transactionlist2'] = [{ ...paid('c', 9, 9), from: home, time: payment.Time / 1000 }]
    await coin.getTransactionList()
    delete answers['/transactionlist2']
    await refresh('30000', output('a', 10000), output('b', 20000))
    expect(coin.ValidBalance.sat).toBe('30000')
  })

  it('are offered again after the network has refused their payment', async () => {
    await refresh('30000', output('a', 10000), output('b', 20000))
    const payment = await send('c')
    coin.takeBackTransaction(payment)
    expect([coin.ValidBalance.sat, coin.Transactions]).toEqual(['30000', []])
  })
})

describe('A payment', () => {
  beforeEach(async () => void (await refresh('30000', output('a', 20000))))

  it.each([
    ['no targets', [], 'no output target'],
    [
      'an address of another network',
      [{ address: 'mipcBbFg9gMiCh81Kj8tqqdgoZub1ZJRfn', value: 1 }],
      'input address invalid',
    ],
    ['a negative amount', [{ address: friend, value: '-1' }], 'input value negative'],
    [
      'more than the balance, amounts as text',
      [
        { address: friend, value: '20000' },
        { address: friend, value: '10001' },
      ],
      'Balance insufficient',
    ],
    ['more than is confirmed', [{ address: friend, value: 20001 }], 'isn’t confirmed yet'],
    ['no rest for the fee', [{ address: friend, value: 20000 }], 'utxo selection fail'],
  ])('is refused with %s', async (_, targets, reason) => {
    await expect(coin.createNewTransaction(targets, 1)).rejects.toThrow(reason)
  })

  it('may spend what came from a script without an address', async () => {
    const outputs = [{ address: home, value: 20000, no: 0 }]
    answers['/transactioninfo'] = { hash: 'a', confirmed: 3, inputs: [{ value: 21000, no: 0, inHash: 'e' }], outputs }
    await coin.checkValues(coin.UnspentCrystal)
  })

  it('names the first target and marks the change', async () => {
    const targets = [
      { address: friend, value: '1000' },
      { address: home, value: '2000' },
    ]
    const payment = await coin.createNewTransaction(targets, 2)
    expect(payment).toMatchObject({ ToAddress: friend, Amount: '1000', ValueIn: '20000', FeeRate: '2', TxFee: '520' })
    expect(
      payment.OutputCrystals.map(({ OwnerAddress, Satoshis, OutIndex, Change }) => [
        OwnerAddress,
        Satoshis,
        OutIndex,
        Change,
      ]),
    ).toEqual([
      [friend, '1000', 0, false],
      [home, '2000', 1, false],
      [home, '16480', 2, true],
    ])
  })
})

const asked = () => server.mock.lastCall![1]
const row = (Hash: string, BlockNumber: number, isUpdateFromListApi = true) =>
  new TransactionBTC({ Hash, BlockNumber, isUpdateFromListApi, ReceiptStatus: 1 })

it('pages from the rows that earlier lists gave', async () => {
  await coin.getTransactionList()
  expect(asked()).toEqual({ address: home, size: '10', blockDir: 'desc', unconfirmed: 'true' })
  coin.OlderListUpdateTime = null
  await coin.getMoreTransactionList()
  expect(asked()).toEqual({ address: home, size: '10' })

  coin.Transactions = [row('sent', 0, false), row('new', 9), row('mid', 8), row('old', 7)]
  coin.TransListUpdateTime = null
  await coin.getTransactionList()
  expect(asked()).toMatchObject({ blockDir: 'asc', unconfirmed: 'true', blockHeight: '9', lastTxId: 'new' })
  coin.OlderListUpdateTime = null
  await coin.getMoreTransactionList()
  expect(asked()).toEqual({ address: home, size: '10', blockDir: 'desc', blockHeight: '7', lastTxId: 'old' })
})

const block = (height: number) =>
  Array.from({ length: 35 }, (_, n) => {
    const parties = { from: friend, to: home, amountTransacted: 1, confirmed: 1 }
    return { hash: `${height}-${n}`, height, time: height * 100 + ((n * 7) % 5), ...parties }
  })

/** A server that pages through what the history is by then. */
const serveHistory = (history: () => ReturnType<typeof block>) =>
  server.mockImplementation((_path, { blockDir, lastTxId }) => {
    const last = history().findIndex(({ hash }) => hash === lastTxId)
    const newer = history().slice(0, Math.max(last, 0)).toReversed()
    return { code: 200, data: (blockDir === 'asc' ? newer : history().slice(last + 1)).slice(0, 10) }
  })

it('finds all payments of a block, in whatever order its server has them', async () => {
  let history = block(1)
  serveHistory(() => history)
  const read = async (list: 'getTransactionList' | 'getMoreTransactionList') => {
    coin.TransListUpdateTime = coin.OlderListUpdateTime = null
    return (await coin[list]()).length
  }
  expect(await read('getTransactionList')).toBe(10)
  for (let page = 0; page < 5; page++) await read('getMoreTransactionList')
  expect(coin.Transactions).toHaveLength(35)
  history = [...block(2), ...history]
  expect(await read('getTransactionList')).toBe(70)
})

it('finds them too where more than a page has come since a first look, and none was settled then', async () => {
  let history = block(1).slice(0, 9)
  serveHistory(() => history)
  await coin.getTransactionList()
  history = [...block(2).slice(0, 15), ...history]
  coin.TransListUpdateTime = null
  expect(await coin.getTransactionList(true)).toHaveLength(24)
})

it.each([
  ['another address', { to: friend }],
  ['rows that nobody can read', { amountTransacted: 'much' }],
])('takes a history of %s for no answer', async (_, changes) => {
  const listed = { hash: 'a', height: 1, from: friend, to: home, amountTransacted: 1, ...changes }
  server.mockImplementation((_path, { lastTxId }) => ({ code: 200, data: lastTxId ? [] : [listed] }))
  await expect(coin.getTransactionList()).rejects.toThrow('unexpected answer')
  expect(coin.Transactions).toEqual([])
})

it('compares many outputs with pages of the history, and asks for the payment behind one that differs', async () => {
  const history = Array.from({ length: 60 }, (_, n) => {
    return { hash: `${n}`, height: 90 - n, confirmed: 9, from: friend, to: home, amountTransacted: 900 + n }
  })
  coin.addUtxoListFromDataList(
    history.map(({ hash, amountTransacted }) => {
      return { OwnerAddress: home, TransactionHash: hash, OutIndex: 0, Satoshis: String(amountTransacted) }
    }),
  )
  server.mockImplementation((path, { lastTxId, blockDir, transactionHash }) => {
    if (path === '/transactioninfo')
      return { code: 200, data: { hash: transactionHash, outputs: [{ address: home, value: 942, no: 0 }] } }
    const from = history.findIndex(({ hash }) => hash === lastTxId) + 1
    return { code: 200, data: blockDir === 'asc' ? [] : history.slice(from, from + 10) }
  })
  await coin.checkValues(coin.UnspentCrystal)
  expect(server.mock.calls.length).toBeLessThan(10)
  coin.UnspentCrystal[42]!.Satoshis = '42'
  await expect(coin.checkValues(coin.UnspentCrystal)).rejects.toThrow('unexpected answer')
})

it('keeps what came from a script without an address over a restart', async () => {
  coin.saveToDataBase()
  const receipt = { hash: 'f', height: 7, confirmed: 9, from: '', to: home, amountTransacted: 500 }
  server.mockImplementation((_path, { lastTxId }) => ({ code: 200, data: lastTxId ? [] : [receipt] }))
  await coin.getTransactionList()
  const again = new BitcoinBTC()
  again.loadFromDataBase(coin.DBKey!)
  expect(again.Transactions.map((one) => [one.TxDirection(), one.AmountString().sat])).toEqual([['RECEIPT', '500']])
})

const paid = (hash: string, height: number, confirmed: number) => {
  return { hash, height, confirmed, from: friend, to: home, amountTransacted: 1 }
}

it('keeps what has few confirmations when a server that is behind lists nothing', async () => {
  let data = [
    { ...paid('a', 9, 1), time: 9 },
    { ...paid('old', 2, 8), time: 2 },
  ]
  server.mockImplementation(() => ({ code: 200, data }))
  await coin.getTransactionList()
  data = []
  for (let n = 0; n < 2; n++) await coin.getTransactionList()
  expect(coin.Transactions.map(({ BlockNumber }) => BlockNumber)).toEqual([9, 2])
})

/** As a coin's page does it. */
const look = async () => {
  coin.TransListUpdateTime = null
  await coin.getTransactionList()
  await coin.updateLocalSendTransactionInfo()
  return coin.Transactions.map(({ Hash, BlockNumber }) => `${Hash} ${BlockNumber}`).toSorted()
}

it('follows a chain whose newest blocks are replaced', async () => {
  let history = [paid('moved', 9, 1), paid('gone', 9, 1), paid('old', 2, 8)]
  server.mockImplementation((path, { blockDir, lastTxId, transactionHash }) => {
    if (path === '/latestblocknum') return { code: 200, data: 10 }
    if (path === '/transactioninfo') {
      const known = history.find(({ hash }) => hash === transactionHash)
      return known ? { code: 200, data: { ...known, outputs: [{ address: home, value: 1, no: 0 }] } } : { code: 500 }
    }
    const last = history.findIndex(({ hash }) => hash === lastTxId)
    const rows = blockDir === 'asc' ? history.slice(0, last).toReversed() : history.slice(last + 1)
    return { code: 200, data: rows }
  })
  await look()
  history = [paid('moved', 10, 8), paid('new', 9, 9), paid('old', 2, 16)]
  for (let n = 0; n < 3; n++) await look()
  expect(await look()).toEqual(['moved 10', 'new 9', 'old 2'])
})

it('frees what a payment holds that lost one of its outputs with a replaced block', async () => {
  const unspent = { '/balance': '30000', '/utxo': [output('a', 10000), output('b', 20000)] }
  server.mockImplementation((path) => {
    const data = { '/latestblocknum': 9, '/transactionlist2': [], ...unspent }[path]
    return data === undefined ? { code: 500, message: 'not found' } : { code: 200, data }
  })
  await coin.getBalance()
  const payment = await coin.createNewTransaction([{ address: friend, value: 25000 }], 1)
  Object.assign(payment, { Hash: 'e', Time: Date.now() - 90_000_000 })
  payment.saveToDataBase()
  coin.unshiftIntoTransactions(payment)
  coin.hadSendTransaction(payment)
  Object.assign(unspent, { '/balance': '20000', '/utxo': [output('b', 20000)] })
  await coin.getBalance()
  expect(coin.ValidBalance.sat).toBe('20000')
  expect((await coin.createNewTransaction([{ address: friend, value: 1000 }], 1)).excludes(payment)).toBe(true)
})

const pay = (...to: string[]) =>
  coin.createNewTransaction(
    to.map((address) => ({ address, value: 5000 })),
    1,
  )
it('says no after a few questions to a payment from hundreds of outputs that a server has made up', async () => {
  const told = ['/balance', '/utxo']
  server.mockImplementation((path) => (told.includes(path) ? { code: 200, data: answers[path] } : { code: 500 }))
  await refresh('6000000', ...Array.from({ length: 300 }, (_, n) => output(`${n}`, 20000)))
  const payment = await coin.createNewTransaction([{ address: friend, value: 5_000_000 }], 1)
  server.mockClear()
  await expect(payment.checkBeforeSigning()).rejects.toThrow()
  await coin.getBalance() // behind whatever is still to be asked
  expect(server.mock.calls.length).toBeLessThan(50)
})

it('takes the place of the dropped payment that went to the same receiver, also to one of several', async () => {
  server.mockImplementation((path) => ({ code: 200, data: answers[path] ?? null }))
  await refresh('30000', output('a', 10000), output('b', 20000))
  const receivers = [[friend], ['1A1zP1eP5QGefi2DMPTfTL5SLmv7DivfNa', '1BitcoinEaterAddressDontSendf59kuE']]
  const dropped = []
  for (const [n, to] of receivers.entries()) {
    const payment = await pay(...to)
    payment.Hash = `${n}`
    coin.hadSendTransaction(payment)
    dropped.push(payment)
  }
  for (const payment of dropped) {
    coin.unshiftIntoTransactions(payment)
    noteSaid(payment, 'refused')
  }
  // The third is enough for each
  await refresh('66000', output('a', 10000), output('b', 20000), output('c', 6000), output('d', 30000))
  for (const [n, to] of receivers.entries())
    for (const address of to) expect((await pay(address)).excludes(dropped[n]!)).toBe(true)
  const other = await coin.createNewTransaction([{ address: home, value: 7000 }], 1)
  expect(dropped.some((payment) => other.excludes(payment))).toBe(false)
})

it('finds what has replaced a payment before all that strangers have sent meanwhile', async () => {
  const history = Array.from({ length: 40 }, (_, n) => ({ ...paid(`${n}`, 90 - n, 9), time: 2035 - n }))
  const rival = Object.assign(history[1]!, { from: home, to: friend })
  const sides = {
    inputs: [{ address: home, value: 20000, no: 0, inHash: 'b' }],
    outputs: [{ address: friend, value: 19999, no: 0 }],
  }
  const unspent = { '/balance': '20000', '/utxo': [output('b', 20000)] }
  server.mockImplementation((path, { blockDir, lastTxId, transactionHash }) => {
    const from = history.findIndex(({ hash }) => hash === lastTxId) + 1
    const data = {
      '/latestblocknum': 99,
      '/transactionlist2': blockDir === 'asc' ? [] : history.slice(from, from + 10),
      '/transactioninfo': transactionHash === rival.hash && { ...rival, fee: 1, ...sides },
      ...unspent,
    }[path]
    return data ? { code: 200, data } : { code: 500, message: 'not found' }
  })
  await coin.getBalance()
  const payment = await coin.createNewTransaction([{ address: friend, value: 15000 }], 1)
  Object.assign(payment, { Hash: 'e', Time: 2_000_000 })
  unspent['/utxo'] = []
  expect(await lookUp(payment)).toBe('dead')
})
