import { afterAll, expect, test } from 'vitest'
import { AppConfig as ShippedConfig } from '@app/okuwallet/appConfig'
import { StoreMgr } from '@core/globals'
import { coinFromStore, kindNameOfCoin } from '@nk/blockchain/chain/supportedCoins'
import { isEvmCoin } from '@nk/blockchain/coin/kinds'
import { SentNonces } from '@nk/blockchain/payment/nonces'
import { sendPayment } from '@nk/blockchain/payment/send'
import { TokenSearch } from '@nk/blockchain/facade/TokenSearch'
import { failure, found } from '../../dev/replies.ts'
import { listen } from '../../dev/servers.ts'
import { type Asked, type Lie, Liar } from '../liar'
import { accountAt, coinOf, createWallet, everyLedger, payShop, paymentOf, walletOnAll } from './everyLedger'

// Of the two servers of each line one builds its index anew. It knows of no address, and says so at once

const PASSWORD = 'correct horse'
const { servers, ledgers, ...every } = everyLedger({ hasNode: false })
const [first, second] = [new Liar(), new Liar()]
const listening = await Promise.all([first, second].map((one) => listen(one.before(servers))))
afterAll(async () => {
  for (const { close } of listening) close()
  await every.close()
})
const config = new ShippedConfig()
const { hosts } = config.Settings
for (const chain of ['BTC', 'OKU', 'ETH', 'TRX'] as const) hosts[chain] = listening.map(({ url }) => url)
const wallet = await walletOnAll(listening[1]!.url, PASSWORD, config)

const isBalance = ({ question }: Asked) => question.endsWith('balance')
const slowly: Lie = ({ answer }) => new Promise((resolve) => setTimeout(resolve, 50, answer))
const knowsNothing: Lie = ({ question, answer }) => (question.includes('/sendRaw') ? answer : failure('no data', 1000))
const hasNothing: Lie = (asked) => {
  if (isBalance(asked)) return found('0')
  if (asked.question.endsWith('/nonce')) return found(0)
  return /utxo|list|pendingtxs/.test(asked.question) ? found([]) : asked.answer
}

async function funded(name: string) {
  const coin = coinOf(wallet, name) ?? wallet.HoldingChainCoin.find(({ Symbol }) => Symbol === name)!
  const ledger = ledgers[name]!
  first.lie = second.lie = null
  for (let n = 0; n < 3; n++) await ledger.fund(coin.Address!)
  await ledger.mine()
  await coin.getBalance()
  return { coin, ledger }
}

test.each(['BTC', 'OKU', 'ETH', 'USDT (ERC20)', 'TRX', 'USDT (TRC20)'])(
  '%s is there, and can be paid, while one server knows of it',
  async (name) => {
    const { coin, ledger } = await funded(name)
    for (const [index, lie] of [null, knowsNothing, hasNothing].entries()) {
      Object.assign(first, { lie })
      second.lie = lie && slowly
      await coin.getBalance()
      expect(coin._BalanceCache).toBe(String(await ledger.balanceOf(coin.Address!)))
      await payShop(wallet, coin, ledger, PASSWORD, `shop ${index}`)
      if (coin.GasToken) Object.assign(coin.GasToken, { sentNonces: new SentNonces() }) // as a while later
      if (isEvmCoin(coin)) await coin.updateNonce()
    }
  },
)

test.each(['BTC', 'ETH', 'USDT (TRC20)'])(
  '%s is there again once the server that knows of it answers',
  async (name) => {
    const { coin, ledger } = await funded(name)
    first.lie = hasNothing
    for (const lie of [() => failure('too many requests', 429), slowly]) {
      second.lie = lie
      await coin.getBalance()
    }
    expect(coin._BalanceCache).toBe(String(await ledger.balanceOf(coin.Address!)))
  },
)

test.each(['BTC', 'ETH', 'USDT (ERC20)', 'USDT (TRC20)'])(
  '%s is there also where the app was closed before that server answered',
  async (name) => {
    const { coin, ledger } = await funded(name)
    first.lie = hasNothing
    second.lie = () => failure('too many requests', 429)
    await coin.getBalance()
    second.lie = slowly
    const reopened = coinFromStore(kindNameOfCoin(coin)!, coin.DBKey!)!
    await reopened.getBalance()
    expect(reopened._BalanceCache).toBe(String(await ledger.balanceOf(coin.Address!)))
  },
)

test('a new coin is empty on the word of one server', async () => {
  first.lie = null
  second.lie = () => new Promise(() => {})
  const coin = coinOf(await createWallet(PASSWORD, 'new'), 'BTC')!
  const began = Date.now()
  await coin.getBalance()
  expect(Date.now() - began).toBeLessThan(3000)
  expect(StoreMgr.CoinBTCMgr.get(coin.DBKey!)).toMatchObject({ Balance: '0' })
})

test('what is left of USDT is there also where as much has been paid', async () => {
  await funded('ETH')
  const { coin, ledger } = await funded('USDT (ERC20)')
  first.lie = hasNothing
  second.lie = slowly
  const half = String(BigInt(coin._BalanceCache) / 2n)
  const payment = await paymentOf(coin, await accountAt(coin, `${'all '.repeat(11)}all`, 'half'), half)
  await wallet.signTransaction(payment!, PASSWORD)
  expect(await sendPayment(payment!)).toMatchObject({ error: false })
  await ledger.mine()
  for (let n = 0; n < 3; n++) {
    await coin.updateLocalSendTransactionInfo()
    await coin.getBalance()
    expect(coin._BalanceCache).toBe(half)
  }
})

test.each(['BTC', 'OKU', 'ETH', 'USDT (TRC20)'])('the first %s is there once the history has it', async (name) => {
  first.lie = second.lie = null
  const fresh = await createWallet(PASSWORD, `first ${name}`)
  const coin = coinOf(fresh, name) ?? fresh.HoldingChainCoin.find(({ Symbol }) => Symbol === name)!
  await coin.getBalance()
  first.lie = hasNothing
  second.lie = slowly
  await ledgers[name]!.fund(coin.Address!)
  await ledgers[name]!.mine()
  await coin.getTransactionList()
  await coin.getBalance()
  expect(coin._BalanceCache).toBe(String(await ledgers[name]!.balanceOf(coin.Address!)))
})

test.each([
  ['BTC', 'details'],
  ['BTC', 'list'],
  ['OKU', 'details'],
])('%s can be paid while the server that answers first still lists what has been spent (%s)', async (name, news) => {
  const { coin, ledger } = await funded(name)
  let listed: unknown
  first.lie = ({ question, answer }) => (question.endsWith('/utxo') ? (listed ??= answer) : answer)
  second.lie = slowly
  for (let n = 0; n < 4; n++) {
    await coin.getBalance()
    await payShop(wallet, coin, ledger, PASSWORD, `${news} ${n}`)
    if (news === 'list') await ledger.mine(8)
    await (news === 'list' ? coin.getTransactionList() : coin.updateLocalSendTransactionInfo())
  }
  await coin.getBalance()
  expect(coin.ValidBalance.minimumUnit).toBe(String(await ledger.balanceOf(coin.Address!)))
})

test.each(['USDT (ERC20)', 'USDT (TRC20)'])('%s is gone once no server knows of it', async (name) => {
  const { coin } = await funded(name)
  first.lie = second.lie = (asked) => (isBalance(asked) ? found('0') : asked.answer)
  await coin.getBalance()
  expect(coin._BalanceCache).toBe('0')
})

test('ETH can be paid again once the server answers that knows how often it was', async () => {
  const { coin, ledger } = await funded('ETH')
  first.lie = knowsNothing
  second.lie = () => failure('too many requests', 429)
  Object.assign(coin, { sentNonces: new SentNonces() }) // as a while later
  if (isEvmCoin(coin)) await coin.updateNonce()
  second.lie = slowly
  await payShop(wallet, coin, ledger, PASSWORD, 'once more')
})

test('a payment of all that fails has taken nothing', async () => {
  const { coin, ledger } = await funded('USDT (ERC20)')
  const all = coin._BalanceCache
  const payment = (await paymentOf(coin, await accountAt(coin, `${'all '.repeat(11)}all`, 'fails'), all))!
  await wallet.signTransaction(Object.assign(payment, { GasLimit: '30000' }), PASSWORD) // too little
  expect(await sendPayment(payment)).toMatchObject({ error: false })
  await ledger.mine()
  Object.assign(first, { lie: hasNothing })
  second.lie = slowly
  // The phone asks for the balance before it hears of the failure
  for (const refresh of [
    () => coin.getBalance(),
    () => coin.updateLocalSendTransactionInfo(),
    () => coin.getBalance(),
  ]) {
    await refresh()
    expect(coin._BalanceCache).toBe(all)
  }
  expect(coin.transactionInSaveList(payment)?.isAccepted).toBe(false)
})

test.each([
  ['Bitcoin', 'BTC20', 'ordi'],
  ['Ethereum', 'ERC20', 'USDT'],
] as const)('on %s, a token of %s is found while one server knows of it', async (chain, standard, name) => {
  first.lie = ({ question, answer }) => (/search|tokens$/.test(question) ? found([]) : answer)
  second.lie = slowly
  const tokens = await new TokenSearch({ chain, standards: [standard] }, wallet).searchingToken(name)
  expect(tokens).toMatchObject([{ Symbol: expect.stringContaining(name) }])
})

test('ETH: who answers a payment with “already known” has it from the one whose answer was lost', async () => {
  const { coin, ledger } = await funded('ETH')
  first.lie = ({ question, answer }) => (question.includes('/sendRaw') ? new Response(null, { status: 502 }) : answer)
  await payShop(wallet, coin, ledger, PASSWORD, 'lost answer')
})

test('TRX is paid though the server that answers first has stood still for hours', async () => {
  const { coin, ledger } = await funded('TRX')
  first.lie = ({ question, answer }) => {
    const { data: block } = answer as { data: { timestamp: number } }
    return question.endsWith('/latestblocknum') ? found({ ...block, timestamp: block.timestamp - 7_200_000 }) : answer
  }
  second.lie = slowly
  await payShop(wallet, coin, ledger, PASSWORD, 'late block')
})

test.each(['BTC', 'ETH', 'TRX'])('a history of %s is empty once no server has rows', async (name) => {
  const { coin } = await funded(name)
  coin.cleanAllInfo()
  first.lie = hasNothing
  second.lie = slowly
  expect(await coin.getTransactionList()).not.toEqual([])
})
