import { expect, test } from 'vitest'
import { BlockchainDef } from '@core/globals'
import { getBlockchainDef } from '../chain/registry'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import { feeProblem, lookalikeOf, type Payment, samePayment } from './similar'

await getBlockchainDef(() => false)
const coin = (BelongToChain: string, ContractAddress = '', USD = 1) =>
  ({
    BelongToChain,
    ContractAddress,
    isGasToken: !ContractAddress,
    MarketPrice: { USD },
    GasToken: { MarketPrice: { USD: 1000 } },
    hasSameIds: (other: BlockChainCoin) => other.ContractAddress === ContractAddress,
  }) as unknown as BlockChainCoin
const [eth, usdt] = [coin('Ethereum'), coin('Ethereum', '0xdac1')]
const amountOf = (units: string) => () => ({ minimumUnit: units, defaultUnit: units })
const now = Date.now()
const [MINUTE, HOUR, DAY] = [60_000, 3_600_000, 86_400_000]

const next: Payment = { Coin: eth, ToAddress: '0xAb', AmountString: amountOf('100'), Time: now }
const paid = (changes: Partial<Payment> & { units?: string } = {}): Payment => ({
  ...next,
  Time: now - MINUTE,
  isOpen: false,
  AmountString: amountOf(changes.units ?? '100'),
  TxDirection: () => 'SEND',
  ...changes,
})
const output = (OwnerAddress: string, Satoshis: string) => ({ OwnerAddress, Satoshis }) as never

test.each<[string, Payment, boolean, Payment?]>([
  ['a minute ago', paid(), true],
  ['two hours ago', paid({ Time: now - 2 * HOUR }), false],
  ['days ago, and it may still arrive', paid({ Time: now - 3 * DAY, isOpen: true }), true],
  ['since this one was made, which waited for partners', paid({ Time: now - DAY }), true, { ...next, Time: now - DAY }],
  ['at another rate of the day', paid({ units: '91' }), true],
  ['another amount', paid({ units: '80' }), false],
  ['another receiver', paid({ ToAddress: '0xac' }), false],
  ['the same address in other letters', paid({ ToAddress: '0xaB' }), true],
  ['another coin', paid({ Coin: usdt }), false],
  ['the same coin on another chain', paid({ Coin: coin('Polygon') }), false],
  ['with another call', paid({ ContractData: '0x12' }), false],
  ['but it failed', paid({ ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.FAIL }), false],
  ['but this one takes its place', paid({ isOpen: true }), false, { ...next, excludes: () => true }],
  ['by somebody else, to the user', paid({ TxDirection: () => 'RECEIPT' }), false],
  ['this very payment', paid({ signedHash: '0x1' }), false, { ...next, signedHash: '0x1' }],
  ['nothing', paid({ units: '0' }), false, { ...next, AmountString: amountOf('0') }],
  [
    'together with others',
    paid({ spendsOutputs: true, OutputCrystals: [output('0xcc', '5'), output('0xab', '100')] }),
    true,
  ],
])('paid before %s', (_, earlier, isSame, payment = next) =>
  expect(samePayment(payment, [earlier as BlockchainTransaction])).toBe(isSame ? earlier : null),
)

const friend = `0x5afe${'11'.repeat(16)}c0de`
test.each([
  ['0x5afe…c0de', `0x5afe${'99'.repeat(16)}c0de`, true],
  ['0x5a…c0de', `0x5a77${'99'.repeat(16)}c0de`, true],
  ['0x…11c0de', `0x77${'99'.repeat(16)}11c0de`, true],
  ['only its end', `0x${'99'.repeat(18)}c0de`, false],
  ['itself', friend.toUpperCase().replace('0X', '0x'), false],
])('an address with %s of one that was paid', (_, address, isAlike) => {
  expect(lookalikeOf(address, [friend])).toBe(isAlike ? friend : null)
  expect(lookalikeOf(address, [friend, address])).toBeNull()
})

test('nobody was paid at the zero address', () => {
  const [zero, plain] = [`0x${'0'.repeat(40)}`, `0x00${'99'.repeat(17)}0000`]
  expect(lookalikeOf(plain, [zero])).toBeNull()
  expect(lookalikeOf(plain, [zero, zero.replace('000', '00a')])).not.toBeNull()
})

const prices = { safeLow: 20, standard: 30, fast: 40, fastest: 300, updateTime: now }
const priced = (gwei: number, cost = '1', units = '100', Coin = eth): Payment => ({
  ...next,
  Coin,
  AmountString: amountOf(units),
  GasPrice: `${gwei}000000000`,
  MaxFeeString: amountOf(cost)(),
})
test.each<[string, Payment, ReturnType<typeof feeProblem>]>([
  ['the usual price', priced(40), null],
  ['five times the fast one', priced(200), null],
  ['more than that', priced(201), 'farAbove'],
  ['less than half of the low one', priced(9), 'farBelow'],
  ['no price', { ...next, AmountString: amountOf('100') }, null],
  ['half the limit above the payment', priced(40, '201'), 'abovePayment'],
  ['the limit above the payment', priced(40, '199'), null],
  ['coins worth more than the tokens', priced(40, '1', '100', usdt), 'abovePayment'],
  ['a call that pays nobody', priced(40, '9', '0'), null],
  ['each byte', { ...next, FeeRate: '201' }, 'farAbove'],
])('a fee of %s', (_, payment, problem) => expect(feeProblem(payment, prices)).toBe(problem))

test('next to nothing is many times nothing, and a price that no day has seen is none', () => {
  const cheap = { ...prices, safeLow: 0.1, fast: 0.2 }
  expect([feeProblem(priced(50), cheap), feeProblem(priced(51), cheap)]).toEqual([null, 'farAbove'])
  expect([feeProblem(priced(999), null, 1000), feeProblem(priced(1001), null, 1000)]).toEqual([null, 'farAbove'])
})
