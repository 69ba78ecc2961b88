import { expect, test, vi } from 'vitest'
import { heedLookalike } from '@app/base/pages/payment/heedLookalike'
import { type AlertButton, install, RedEvave } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { type Lie } from '../liar'
import { newWallet } from './accountCoins'
import { paymentOf } from './everyLedger'
import { bitcoin, liar, honest, slowly, ill, sendElsewhere, nextPayment, paidElsewhere, fund } from './twoServers'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

const thieves = { Ethereum: `0x${'7e'.repeat(20)}`, Tron: 'TJRabPrwbZy45sbavfcjinPJC18kjpRTv8' }
const thiefOf = ({ BelongToChain }: BlockChainCoin): string =>
  Reflect.get(thieves, BelongToChain) ?? '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2'
const heeded = (payment: BlockchainTransaction) => heedLookalike({ waitFor: <T>(work: Promise<T>) => work }, payment)
/** Says no to each question. */
function decliningAll() {
  const question = vi.fn((_title: string, _text?: string, buttons?: AlertButton[]) => buttons![0]!.onPress!())
  install({ Alert: question })
  return question
}
/** As whose coins a Bitcoin payment has spent. Only its details tell. */
const namingInputs = (address: string): Lie => {
  const named = (name: string, value: object[]) =>
    name === 'inputs' ? value.map((one) => ({ ...one, address })) : value
  return ({ answer }) => JSON.parse(JSON.stringify(answer), named)
}

const wallets: Record<string, Promise<HDWallet>> = {}
async function coinOf(words: string, symbol: string): Promise<BlockChainCoin> {
  const { HoldingChainCoin: coins } = await (wallets[words] ??= newWallet(words))
  return coins.find((held) => held.Symbol === symbol)!
}

test.each(paidElsewhere.filter(([symbol]) => symbol !== 'USDT (OMNI)'))(
  '%s: nobody is paid back unasked whom one server alone names as a sender',
  async (symbol, ledger) => {
    const coin = await coinOf('grace negative tobacco crew hen there danger friend village anchor man explain', symbol)
    const question = decliningAll()
    const [own, thief] = [coin.Address!.toLowerCase(), thiefOf(coin)]
    await ledger.pay(coin.Address!, 1_000_000n)
    await ledger.mine()
    const isSender = (name: string, value: unknown) => name === 'from' && String(value).toLowerCase() !== own
    const payBack = async () => {
      question.mockClear()
      await Promise.all([coin.getBalance(), coin.GasToken?.getBalance()])
      const next = (await paymentOf(coin, thief, '10000'))!
      return heeded(next)
    }
    const naming = (changes: object, sender = thief): Lie => {
      const change = (name: string, value: unknown) =>
        isSender(name, value) ? sender : (Reflect.get(changes, name) ?? value)
      return (asked) =>
        /transaction(list|info)/.test(asked.question)
          ? JSON.parse(JSON.stringify(namingInputs(sender)(asked)), change)
          : asked.answer
    }
    const [lie, madeUp] = [naming({}), naming({ hash: `0x${'fa'.repeat(32)}`, height: 1, blockNumber: 1 })]
    const blank = naming({}, `${thief} `) // the form leaves that out
    // What he made up seems to stand behind the other one's page. What he has told once stays in the history
    for (const [before, now] of [[madeUp, madeUp] as const, [lie, null] as const, [blank, blank] as const]) {
      coin.cleanAllInfo()
      liar.lie = before
      honest.lie = ill
      await coin.getTransactionList(true)
      expect(coin.Transactions[0]!.ShowFromAddress.trim().toLowerCase()).toBe(thief.toLowerCase())
      liar.lie = now
      honest.lie = slowly
      expect(await payBack()).toBe(false)
      expect(question.mock.calls.map(([, text]) => text)).toEqual([expect.stringContaining('Another one doesn’t')])
    }
    liar.lie = honest.lie = lie
    expect(await payBack()).toBe(true)
    liar.lie = honest.lie = null
  },
)

test('nor whom it names only in the details of a Bitcoin payment', async () => {
  const btc = (await newWallet('already capital fiscal warm mercy truly rotate lunch edit bright cherry inmate'))
    .HoldingChainCoinBTC!
  const question = decliningAll()
  await bitcoin.pay(btc.Address!, 1_000_000n)
  await bitcoin.mine()
  const thief = thiefOf(btc)
  liar.lie = namingInputs(thief)
  honest.lie = ill
  const [received] = await btc.getTransactionList(true)
  await received!.updateTransactionInfo()
  expect(received!.InputCrystals.map(({ OwnerAddress }) => OwnerAddress)).toEqual([thief])
  honest.lie = slowly
  const payBack = async () => {
    await btc.getBalance()
    return heeded((await paymentOf(btc, thief, '10000'))!)
  }
  expect(await payBack()).toBe(false)
  expect(question.mock.calls.map(([, text]) => text)).toEqual([expect.stringContaining('Another one doesn’t')])
  honest.lie = liar.lie
  expect(await payBack()).toBe(true)
  liar.lie = honest.lie = null
})

test.each(paidElsewhere)(
  '%s: nor is anybody paid again whom one server alone names as the receiver of what another phone has paid',
  async (symbol, ledger, shop) => {
    decliningAll()
    const coin = await coinOf('size dizzy sister member else sphere always cable bullet turtle bus crush', symbol)
    const thief = thiefOf(coin)
    await fund(coin, ledger)
    const elsewhere = await sendElsewhere(await nextPayment(coin, shop, '1370000'), ledger)
    const payAgain = async (receiver: string) => {
      const next = await nextPayment(coin, receiver, '20000')
      return heeded(next)
    }
    honest.lie = slowly
    await coin.getTransactionList(true)
    expect(await payAgain(shop)).toBe(true)
    coin.cleanAllInfo()
    liar.lie = ({ question: asked, answer }) =>
      asked.includes('/transaction')
        ? JSON.parse(JSON.stringify(answer).replaceAll(new RegExp(shop, 'gi'), thief))
        : answer
    honest.lie = ill
    await coin.getTransactionList(true)
    liar.lie = null
    honest.lie = slowly
    expect(coin.transactionInSaveList(elsewhere)!.ShowToAddress.toLowerCase()).toBe(thief.toLowerCase())
    expect(await payAgain(thief)).toBe(false)
    honest.lie = null
  },
)

test('nor where its hash is that of a payment which somebody else has had', async () => {
  decliningAll()
  const { HoldingChainCoin: thiefs } = await newWallet(
    'loud girl reveal festival fade please actual wide craft calm force orange',
  )
  const received = new Map<string, BlockchainTransaction>()
  for (const [symbol, ledger] of paidElsewhere) {
    const coin = thiefs.find((held) => held.Symbol === symbol)!
    await fund(coin, ledger)
    received.set(symbol, (await coin.getTransactionList(true))[0]!)
  }
  RedEvave.WalletMgr.WalletAccounts.pop() // it isn't on this phone
  const { HoldingChainCoin: coins } = await newWallet(
    'genuine actual fee joy pony capable explain jazz twist silent stairs barely',
  )
  for (const [symbol, ledger, shop] of paidElsewhere) {
    const coin = coins.find((held) => held.Symbol === symbol)!
    await fund(coin, ledger)
    const elsewhere = await sendElsewhere(await nextPayment(coin, shop, '1370000'), ledger)
    const borrowed = received.get(symbol)!
    const thief = borrowed.ShowToAddress
    const [from, to] = [elsewhere, borrowed].map(({ Hash }) => Hash.replace(/^0x/, ''))
    const told = (text: string) => text.replaceAll(new RegExp(shop, 'gi'), thief).replaceAll(from!, to!)
    liar.lie = ({ question, answer }) =>
      question.includes('/transactionlist') ? JSON.parse(told(JSON.stringify(answer))) : answer
    honest.lie = ill
    await coin.getTransactionList(true)
    honest.lie = slowly
    const isSent = (one: BlockchainTransaction) => one.TxDirection() === 'SEND' && one.ShowToAddress === thief
    expect([symbol, coin.Transactions.some(isSent)]).toEqual([symbol, true])
    expect([symbol, await heeded(await nextPayment(coin, thief, '20000'))]).toEqual([symbol, false])
    liar.lie = honest.lie = null
  }
})
