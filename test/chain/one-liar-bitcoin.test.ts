import { expect, onTestFinished, test, vi } from 'vitest'
import { _t, BlockchainDef } from '@core/globals'
import { OmniToken } from '@nk/blockchain/chain/bitcoin/coin/OmniToken'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import { sendPayment } from '@nk/blockchain/payment/sendPayment'
import { found } from '../../dev/replies.ts'
import { type Lie } from '../liar'
import { newWallet, pay, restarted, signed } from './accountCoins'
import {
  bitcoin,
  zcash,
  liar,
  honest,
  wallet,
  slowly,
  ill,
  unheard,
  unlisted,
  knowing,
  onBitcoin,
  fund,
  payFrom,
  sendElsewhere,
  nextPayment,
} from './twoServers'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

const lessened = (_: string, told: unknown) => (String(told) === '100000000' ? 40_000_000 : told)
const spent: Lie = ({ question, answer }) => (question.endsWith('/utxo') ? found([]) : answer)

test('a BTC payment has failed once every server knows the one that took its place', async () => {
  const btc = wallet.HoldingChainCoinBTC!
  const shop = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
  const payment = await payFrom(btc, bitcoin, shop, 5)
  const inputs = payment.InputCrystals.map(({ TransactionHash, OutIndex, Satoshis }) => {
    return { address: btc.Address, value: Satoshis, no: OutIndex, inHash: TransactionHash }
  })
  const outputs = [{ address: shop, value: '1000', no: 0 }]
  const rival = { hash: 'ab'.repeat(32), time: 1, height: 1, confirmed: 99, fee: 1, inputs, outputs }
  const row = { ...rival, from: btc.Address, to: shop, amountTransacted: 1000 }
  const madeUp = { ...row, hash: 'cd'.repeat(32), time: 2 }
  liar.lie = knowing([madeUp, row], spent)
  // It doesn't list the payment yet. By that id it may know another one, which pays nobody
  const burning = found({ ...rival, inputs: [], outputs: [{ address: '', value: 0, no: 0 }] })
  for (const known of [unheard, burning]) {
    honest.lie = (asked) => {
      const isOfOther = asked.question.endsWith('/transactioninfo') && asked.fields.transactionHash !== payment.Hash
      const hasNone = known === unheard && asked.question.endsWith('/utxo') // the change waits for its block
      return slowly(isOfOther || hasNone ? { ...asked, answer: known } : unlisted(asked))
    }
    await btc.updateLocalSendTransactionInfo()
    expect(payment.isWaiting).toBe(true)
  }
  honest.lie = ill
  liar.lie = knowing([row], spent)
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 7_200_000 }) // it may wait for long
  onTestFinished(() => void vi.useRealTimers())
  await btc.updateLocalSendTransactionInfo()
  expect(payment.isWaiting).toBe(true)
  honest.lie = liar.lie
  await btc.updateLocalSendTransactionInfo()
  expect(payment.isExpired).toBe(true)
  liar.lie = honest.lie = null
})

const failed: Lie = ({ question, answer }) =>
  question.endsWith('/omni/v2/transactioninfo') ? found({ ...Object(answer).data, valid: false }) : answer

test('a transfer of USDT on Bitcoin has failed once every server lists it so', async () => {
  const usdt = wallet.HoldingChainCoin.find((held) => held instanceof OmniToken)!
  await fund(usdt, bitcoin)
  honest.lie = slowly
  await Promise.all([usdt.getBalance(), usdt.BelongBTC!.getBalance()])
  const to = { address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', value: '30000000' }
  const payment = await pay(usdt.createNewTransaction([to], 5))
  liar.lie = failed
  for (const unknown of [unheard, found(null)]) {
    honest.lie = (asked) =>
      slowly({ ...asked, ...(asked.question.endsWith('/transactioninfo') && { answer: unknown }) })
    await expect(payment.updateTransactionInfo()).rejects.toThrow()
    expect(payment.isWaiting).toBe(true)
  }
  // Its bitcoins have arrived, which says nothing of the tokens
  for (let n = 0; n < 10; n++) await bitcoin.mine()
  honest.lie = ill
  await expect(payment.updateTransactionInfo()).rejects.toThrow()
  expect(payment.isWaiting).toBe(true)
  honest.lie = failed
  await payment.updateTransactionInfo()
  expect(payment.isWaiting).toBe(false)
  liar.lie = honest.lie = null
})

const unmined: Lie = ({ question, answer }) => {
  if (question.includes('/sendRaw')) return { code: 500, message: 'invalid transaction', data: null }
  return question.endsWith('/omni/v2/transactioninfo') ? unheard : answer
}

test('one from another phone counts while servers of its token can’t look it up, and one that nobody knows does not', async () => {
  const usdt = wallet.HoldingChainCoin.find((held) => held instanceof OmniToken)!
  await fund(usdt, bitcoin)
  const elsewhere = await sendElsewhere(await nextPayment(usdt, onBitcoin, '30000000'), { mine: async () => {} })
  const madeUp = 'e'.repeat(64)
  liar.lie = ({ question, answer }) => {
    const { data } = answer as { data: { txId: string }[] }
    const own = question.includes('/omni/') && question.endsWith('/transactionlist')
    return own ? found([{ ...data.find(({ txId }) => txId === elsewhere.Hash), txId: madeUp }, ...data]) : answer
  }
  honest.lie = slowly
  await usdt.getTransactionList(true)
  const isListed = () => [elsewhere.Hash, madeUp].map((Hash) => !!usdt.transactionInSaveList({ Hash }))
  expect(isListed()).toEqual([true, true])
  liar.lie = honest.lie = unmined
  await usdt.getBalance()
  expect(isListed()).toEqual([true, false])
  liar.lie = honest.lie = null
  await bitcoin.mine()
})

test('one that a server refuses and passes on is kept where those of its token list it only with its block', async () => {
  const usdt = wallet.HoldingChainCoin.find((held) => held instanceof OmniToken)!
  const btc = usdt.BelongBTC as UtxoCoin
  await fund(usdt, bitcoin)
  honest.lie = slowly
  await Promise.all([usdt.getBalance(), btc.getBalance()])
  const unspent = await btc.unspentOfEachServer()
  const to = { address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', value: '20000000' }
  const payment = await signed(usdt.createNewTransaction([to], 5))
  liar.lie = (asked) => {
    if (!asked.question.endsWith('/utxo')) return unlisted({ ...asked, answer: unmined(asked) }).answer
    return found(
      unspent[0]!.map((one) => ({ txHash: one.TransactionHash, index: one.OutIndex, value: one.Satoshis, height: 1 })),
    )
  }
  honest.lie = (asked) => slowly({ ...asked, answer: unmined(asked) })
  await sendPayment(payment)
  expect(usdt.Transactions).toContain(payment)
  // Nor does it make room for the next one after a day
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 87_000_000 })
  onTestFinished(() => void vi.useRealTimers())
  await btc.getBalance()
  expect(usdt.Transactions).toContain(payment)
  liar.lie = honest.lie = null
})

const later: Lie = (asked) => (asked.question.endsWith('/latestblocknum') ? found(9e6) : unlisted(asked).answer)

test('a ZEC payment has run out once every server is past its last block', async () => {
  const zec = wallet.HoldingChainCoinZEC!
  const payment = await payFrom(zec, zcash, 't3Vz22vK5z2LcKEdg16Yv4FFneEL1zg9ojd', 50)
  liar.lie = later
  honest.lie = (asked) => slowly(unlisted(asked))
  await zec.updateLocalSendTransactionInfo()
  expect(payment.isWaiting).toBe(true)
  honest.lie = later
  await zec.updateLocalSendTransactionInfo()
  expect(payment.isExpired).toBe(true)
  liar.lie = honest.lie = null
})

test('a BTC payment stays on top of the history, however old a server calls its block', async () => {
  const btc = wallet.HoldingChainCoinBTC!
  const payment = await payFrom(btc, bitcoin, '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', 5)
  await bitcoin.mine()
  const dated = (_: string, row: unknown) => (Object(row).hash === payment.Hash ? { ...Object(row), time: 1 } : row)
  liar.lie = ({ answer }) => JSON.parse(JSON.stringify(answer), dated)
  await btc.updateLocalSendTransactionInfo()
  await btc.getTransactionList()
  expect(payment.ConfirmBlock).toBeGreaterThan(0)
  expect(btc.AllTransactions[0]).toBe(payment)
  liar.lie = honest.lie = null
})

test.each([
  ['listed', false, 99],
  ['newly mined', false, 1],
  ['told in the details', true, 99],
])('so it does above what a server that is gone has dated years ahead, as %s', async (name, isOpened, confirmed) => {
  const btc = wallet.HoldingChainCoinBTC!
  const [from, to, hash] = [onBitcoin, btc.Address, Buffer.from(name.padEnd(32)).toString('hex')]
  const [inputs, outputs] = [from, to].map((address) => [{ address, value: 1000, no: 0, inHash: hash }])
  const ahead = { hash, time: 4e9, height: 1, confirmed, from, to, inputs, outputs }
  liar.lie = knowing([ahead], ({ answer }) => answer)
  honest.lie = slowly
  await btc.getTransactionList(true)
  if (isOpened) await btc.transactionInSaveList({ Hash: hash })!.updateTransactionInfo()
  liar.lie = honest.lie = null
  const payment = await payFrom(btc, bitcoin, onBitcoin, 5)
  await btc.getTransactionList()
  expect(btc.AllTransactions[0]).toBe(payment)
})

test('a BTC payment that was replaced still names whom it was to pay: that address is taken for a known one', async () => {
  const btc = wallet.HoldingChainCoinBTC!
  const [shop, thief] = ['1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2']
  const payment = await payFrom(btc, bitcoin, shop, 5)
  Object.assign(payment, { RawTxData: null, ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.FAIL })
  expect(payment.isExpired).toBe(true)
  liar.lie = ({ answer }) => JSON.parse(JSON.stringify(answer).replaceAll(shop, thief))
  await btc.getTransactionList(true)
  await btc.updateLocalSendTransactionInfo()
  expect(payment.OutputCrystals[0]!.OwnerAddress).toBe(shop)
  liar.lie = honest.lie = null
})

test('BTC goes on, also after a restart, where a server has told nonsense of what another phone has spent', async () => {
  const btc = (await newWallet('scheme spot photo card baby mountain device kick cradle pact join borrow'))
    .HoldingChainCoinBTC!
  await bitcoin.pay(btc.Address!, 100_000_000n)
  await bitcoin.mine()
  const hash = '7e'.repeat(32)
  const madeUp = {
    hash,
    time: Math.floor(Date.now() / 1000),
    height: 1,
    confirmed: 99,
    from: btc.Address,
    to: onBitcoin,
    inputs: [{ address: 7, value: 1000, no: 0, inHash: hash }],
    outputs: [{ address: onBitcoin, value: 1000, no: 0 }],
  }
  liar.lie = knowing([madeUp], ({ answer }) => answer)
  honest.lie = slowly
  for (let n = 0; n < 2; n++) {
    await btc.getTransactionList(true)
    await btc.updateLocalSendTransactionInfo()
  }
  liar.lie = honest.lie = null
  const again = restarted(btc)
  await again.getBalance()
  expect(again.ValidBalance.sat).toBe('100000000')
})

test('a BTC payment that a server says it has is not called unsent while that one can’t list it', async () => {
  const btc = wallet.HoldingChainCoinBTC!
  await bitcoin.pay(btc.Address!, 100_000_000n)
  await bitcoin.mine()
  await btc.getBalance()
  const to = { address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', value: '30000000' }
  const payment = await signed(btc.createNewTransaction([to], 5))
  const unspent = payment.InputCrystals.map(({ TransactionHash, OutIndex, Satoshis }) => {
    return { txHash: TransactionHash, index: OutIndex, value: Satoshis, height: 1 }
  })
  const held = { code: 500, message: 'txn-already-known', data: null }
  const lie: Lie = (asked) => (asked.question.endsWith('/utxo') ? found(unspent) : unlisted(asked).answer)
  // He has passed it on, and refuses it in the other one's words
  liar.lie = (asked) => (asked.question.includes('/sendRaw') ? held : lie(asked))
  honest.lie = (asked) => (asked.question.includes('/sendRaw') ? held : ill(asked))
  expect(await sendPayment(payment)).toMatchObject({ error: true, isUncertain: true })
  liar.lie = honest.lie = null
  expect(btc.Transactions).toContain(payment)
  await bitcoin.mine()
  await btc.updateLocalSendTransactionInfo()
  expect(payment.ConfirmBlock).toBeGreaterThan(0)
})

const isSmall = ({ value }: { readonly value: unknown }) => String(value) === '10000'
/** Its index is being built anew, and has got to a first small coin. */
const behind: Lie = (asked) => {
  const { data } = asked.answer as { data: readonly { value: unknown }[] }
  const answer = asked.question.endsWith('/utxo') ? found(data.filter(isSmall)) : unlisted(asked).answer
  return slowly({ ...asked, answer })
}

const tooLarge: Lie = ({ question, answer }) => {
  if (!question.endsWith('/utxo')) return answer
  const { data } = answer as { data: { value: number }[] }
  return found(data.map((row) => (row.value === 1_000_000 ? { ...row, value: 5_000_000 } : row)))
}
test('a small coin that one server has once called too large is paid with again once that one tells the truth', async () => {
  const btc = (await newWallet('diamond common penalty worry tackle all love armed staff ice wisdom spike'))
    .HoldingChainCoinBTC!
  for (let n = 0; n <= 100; n++) await bitcoin.pay(btc.Address!, 1_000_000n + BigInt(n))
  await bitcoin.mine()
  const makePayment = async () => {
    btc.expectNewBalance()
    await btc.getBalance()
    return signed(btc.createNewTransaction([{ address: onBitcoin, value: '990000' }], 5))
  }
  liar.lie = (asked) => slowly({ ...asked, answer: tooLarge(asked) })
  onTestFinished(() => void (liar.lie = null))
  await expect(makePayment()).rejects.toThrow()
  liar.lie = null
  expect((await makePayment()).InputCrystals).toMatchObject([{ Satoshis: '1000000' }])
})

test('payments that one server calls days old, and is silent about when asked, hold up no balance', async () => {
  const btc = (await newWallet('ozone drill grab fiber curtain grace pudding thank cruise elder eight picnic'))
    .HoldingChainCoinBTC!
  await fund(btc, bitcoin)
  const row = { time: Date.now() / 1000 - 2 * 86_400, height: 0, confirmed: -1, fee: 1, amountTransacted: 700 }
  const ghosts = Array.from('0123456789', (digit) => ({
    ...row,
    hash: digit.repeat(64),
    from: onBitcoin,
    to: btc.Address,
  }))
  liar.lie = ({ question, fields, answer }) => {
    if (question.includes('/transactionlist')) return found(ghosts)
    return ghosts.some(({ hash }) => hash === fields.transactionHash) ? new Promise(() => {}) : answer
  }
  onTestFinished(() => void (liar.lie = null))
  await btc.hearHistory()
  expect(btc.Transactions.length).toBeGreaterThan(9)
  const began = Date.now()
  btc.expectNewBalance()
  await btc.getBalance()
  expect(Date.now() - began).toBeLessThan(20_000)
})

test('a received BTC coin is worth what a server has told, also while that one is ill', async () => {
  const words = 'letter advice cage absurd amount doctor acoustic avoid letter advice cage above'
  const { HoldingChainCoinBTC: btc } = await newWallet(words)
  for (const amount of [10_000n, 100_000_000n]) await bitcoin.pay(btc!.Address!, amount)
  await bitcoin.mine()
  await btc!.getBalance()
  await vi.waitFor(() => expect(btc!.UnspentOut.match(/"100000000"/g)).toHaveLength(2)) // from each server
  liar.lie = ({ answer }) => JSON.parse(JSON.stringify(answer), lessened)
  const coin = restarted(btc!)
  const bill = { address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', value: '30000000' }
  for (const state of [behind, ill]) {
    honest.lie = state
    await coin.getBalance()
    expect(coin.ValidBalance.sat).toBe('40010000')
    const payment = coin.createNewTransaction([bill], 5)
    await expect(signed(payment)).rejects.toThrow(_t('common.unclearAnswer')) // the rest would go as a fee
  }
  liar.lie = null
  await coin.getBalance()
  await pay(coin.createNewTransaction([bill], 5))
  honest.lie = null
})

test('so is one that still waits for its block, behind many that the liar has kept to himself until then', async () => {
  const words = 'vessel ladder alter error federal sibling chat ability sun glass valve picture'
  const btc = (await newWallet(words)).HoldingChainCoinBTC!
  await bitcoin.pay(btc.Address!, 1_000_000n)
  await bitcoin.mine()
  await bitcoin.pay(btc.Address!, 100_000_000n)
  const kept: string[] = []
  for (let n = 0; n < 25; n++) kept.push(await bitcoin.pay(btc.Address!, 700n))
  const isKept = ({ hash, txHash }: Record<string, string>) => kept.includes(hash ?? txHash!)
  const toldByHonest: Lie = ({ question, fields, answer }) => {
    if (question.endsWith('/transactioninfo')) return isKept({ hash: fields.transactionHash! }) ? unheard : answer
    const { data } = answer as { data: unknown }
    return Array.isArray(data) ? found(data.filter((row) => !isKept(row))) : answer
  }
  honest.lie = (asked) => slowly({ ...asked, answer: toldByHonest(asked) })
  liar.lie = ({ question, answer }) => {
    const told = JSON.parse(JSON.stringify(answer).replaceAll('100000000', '600')) as { data: object[] }
    return question.endsWith('/utxo') ? found(told.data.map((row) => ({ ...row, height: 5 }))) : told
  }
  await btc.getBalance()
  const value = String(Number(btc.ValidBalance.sat) - 44 - 148 * 27) // all 27 at 1 sat/B
  const payment = await btc.createNewTransaction([{ address: onBitcoin, value }], 1)
  expect(payment.InputCrystals).toHaveLength(27)
  await expect(signed(payment)).rejects.toThrow(_t('common.unclearAnswer'))
  liar.lie = honest.lie = null
})

test('so is one that the other server hid for as long as that one told of it', async () => {
  const btc = (await newWallet(`${'zoo '.repeat(11)}wrong`)).HoldingChainCoinBTC!
  await btc.getBalance()
  await bitcoin.pay(btc.Address!, 100_000_000n)
  await bitcoin.mine()
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 3_600_000 })
  onTestFinished(() => void vi.useRealTimers())
  liar.lie = ({ question, answer }) =>
    question.endsWith('/utxo') ? found([]) : question.endsWith('/balance') ? found('0') : answer
  honest.lie = slowly
  await btc.getBalance()
  expect(btc.ValidBalance.sat).toBe('0')
  await vi.waitFor(() => expect(btc.UnspentOut).toContain('100000000'))
  liar.lie = ({ answer }) => JSON.parse(JSON.stringify(answer), lessened)
  honest.lie = ill
  await btc.getBalance()
  expect(btc.ValidBalance.sat).toBe('40000000')
  const payment = btc.createNewTransaction([{ address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', value: '30000000' }], 5)
  await expect(signed(payment)).rejects.toThrow(_t('common.unclearAnswer'))
  liar.lie = honest.lie = null
})
