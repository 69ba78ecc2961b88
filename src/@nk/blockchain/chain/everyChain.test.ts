import { mnemonicToSeedSync } from '@scure/bip39'
import { beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { paymentRoute } from '@app/base/pages/payment/paymentRoute'
import { txRoute, txRow } from '@app/base/pages/token/txRow'
import { AppConfig as ShippedConfig } from '@app/okuwallet/appConfig'
import { AppConfig, AppSetting, RedEvave, StoreMgr } from '@core/globals'
import { RecordManager } from '@store/recordManager'
import { openWorld } from '@test/world'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import type { Source } from '../model'
import { chainNetworkSet } from '../network/chainNetworkSet'
import { takeOverFormerRecords } from '../payment/formerRecords'
import { type ChainKey, chains } from './chains'
import type { EvmChain, EvmStores } from './evm/EvmChain'
import { addressOfHDNode, HDNodeForToken } from './keys'
import { registered } from './registry'
import { coinFromStore, createCoinWithInfo, kindNameOfCoin } from './supportedCoins'
import type { UtxoChain } from './utxo/UtxoChain'

class EveryChain extends ShippedConfig {
  override isSupportChain(): boolean {
    return true
  }
}
const { wallet } = await openWorld({ config: new EveryChain() })
AppSetting.setting.LastRunAppVersion = AppConfig.AppVersion
const seed = mnemonicToSeedSync('abandon '.repeat(11) + 'about')

/** Each chain's main coin, and a token of each standard that has one in the build's tables. */
const holdings = [...registered].flatMap(([name, chain]) => {
  const tokens = Object.entries(chain.tokens ?? {}).flatMap(([Contract, { Token, infos }]) => {
    const [info] = Object.values(infos)
    // Tokens of an account of several keys have no history without their account
    return Token && info && !Contract.startsWith('MultiKey') ? [{ title: Contract, info: { ...info, Contract } }] : []
  })
  const main = { title: 'coin', info: { Name: Object.values(chain.names.COIN_NAME)[0] } }
  return [main, ...tokens].map(({ title, info }) => ({ name, title, info: info as Source }))
})

async function hold(info: Source): Promise<BlockChainCoin> {
  const coin = createCoinWithInfo({ ...info, WalletID: wallet.WalletID })!
  coin.Address = coin.toMachineAddress((await addressOfHDNode(HDNodeForToken(seed, coin)))!)
  wallet.HoldingChainCoin.push(coin)
  expect(coin.saveToDataBase()).toBe(true)
  return coin
}
const restarted = (coin: BlockChainCoin) => coinFromStore(kindNameOfCoin(coin)!, coin.DBKey!)!

let rowsMade = 0
function rowFor({ Address, PropertyID, InscriptionId, ContractAddress }: BlockChainCoin, changes: Source = {}): Source {
  const Hash = String(++rowsMade).padStart(64, 'a')
  const moved = { Amount: '5', OmniTokenAmount: '5', BTC20TokenAmount: '5', TxFee: '1' }
  const parties = { FromAddress: Address, ToAddress: Address, PropertyID, InscriptionId, ContractAddress }
  return { Hash, Time: 1_700_000_000_000 + rowsMade, ReceiptStatus: 1, ...moved, ...parties, ...changes }
}
/** Where every engine hands over what a server's list says. */
const list = (coin: BlockChainCoin, rows: readonly Source[]) => coin['mergeTransactionList'](rows)

const signedPart = (one: BlockchainTransaction) => [one.claims, one.ToAddress, one.AmountString(), one.Time]

const rubbish: readonly Source[] = [
  { Amount: 'much' },
  { Amount: '-5' },
  { Amount: '1e9999999' },
  { Amount: '9'.repeat(79) },
  { OmniTokenAmount: '0.5' },
  { TxFee: 'undefined' },
  { GasUsed: '-1' },
  { Time: NaN },
  { Time: 9e15 },
  { BlockNumber: NaN },
  { ConfirmBlock: -3 },
  { Hash: '' },
  { Hash: { toString: 1 } },
  { FromAddress: ['a'] },
  { ToAddress: 'x'.repeat(5000) },
  { TokenDecimal: 5_000_000 },
  { Cost: { Fee: 'free' } },
  { OutputCrystals: [{ OwnerAddress: 'a', Satoshis: 'NaN' }] },
]

const managers = Object.entries(StoreMgr).filter(([, one]) => one instanceof RecordManager)
const recordCounts = () => new Map(managers.map(([name, one]: [string, RecordManager]) => [name, one.list().length]))
/** Manager → the chain that has written to it. */
const writers = new Map<string, string>()

beforeAll(() => {
  const log = vi.spyOn(console, 'log').mockImplementation(() => {})
  return () => log.mockRestore()
})

describe.each(holdings)('$name, $title', ({ name, info }) => {
  let coin: BlockChainCoin

  test('the coin and a transaction come back from managers that no other chain writes to', async () => {
    const before = recordCounts()
    coin = await hold(info)
    const row = rowFor(coin)
    list(coin, [row])
    const written = [...recordCounts()].filter(([manager, count]) => count !== before.get(manager))
    expect(written.map(([manager]) => manager.match(/^(Coin|Transaction)/)?.[0]).toSorted()).toEqual([
      'Coin',
      'Transaction',
    ])
    for (const [manager] of written) {
      expect(writers.get(manager) ?? name, manager).toBe(name)
      writers.set(manager, name)
    }

    const again = restarted(coin)
    expect(again).toBeInstanceOf(coin.constructor)
    expect(again).toMatchObject({ Address: coin.Address, BelongToChain: name, isGasToken: !coin.Contract })
    expect(again.Transactions).toMatchObject([{ Hash: row.Hash, BelongToChain: name }])
  })

  test('screens can show its transaction and find the page of its details', () => {
    const [transaction] = coin.Transactions
    expect(txRow(coin, transaction!).amount).toMatch(/^\d+(\.\d+)?$/)
    expect(txRoute(coin, transaction!)).not.toBeNull()
    expect(paymentRoute(coin, wallet)).not.toBeNull()
    if (!coin.Contract && 'keyPrefix' in coin.chain) expect(transaction!.spendsOutputs).toBe(true)
  })

  test('rubbish rows are left out and sound ones beside them kept', () => {
    const [first, last] = [rowFor(coin), rowFor(coin)]
    const expected = [last.Hash, first.Hash, coin.Transactions[0]!.Hash]
    list(coin, [first, ...rubbish.map((changes) => rowFor(coin, changes)), last])
    for (const { Transactions } of [coin, restarted(coin)])
      expect(Transactions.map(({ Hash }) => Hash)).toEqual(expected)
  })

  test('rubbish in the details changes nothing', () => {
    const [transaction] = coin.Transactions
    for (const changes of rubbish.filter((row) => !('Hash' in row))) {
      const details = rowFor(coin, { Hash: transaction!.Hash, ReceiptStatus: 2, ...changes })
      expect(transaction!.updateTransactionByInfo(details)).toBeInstanceOf(Error)
    }
    expect([transaction!.ReceiptStatus, restarted(coin).Transactions[0]!.ReceiptStatus]).toEqual([1, 1])
  })

  test.each([
    ['waits', { RawTxData: '00', ReceiptStatus: 0 }, 0],
    ['reads as failed', { ReceiptStatus: 2 }, 1],
  ])('a payment that %s stays as it was signed, whatever a server says of it', (_, state, ReceiptStatus) => {
    const Hash = 'f'.repeat(64)
    const signed = { Hash, ToAddress: 'the shop', Nonce: 7, Sequence: 7, Time: Date.now(), ...state }
    const payment = coin['newTransaction'](rowFor(coin, { ...signed, isLocalSendTx: true }))!
    expect(payment.saveToDataBase()).toBe(true)
    const before = signedPart(payment)
    const less = { Amount: '1', OmniTokenAmount: '1', BTC20TokenAmount: '1' }
    const lie = { FromAddress: 'another', ToAddress: 'another', ...less, Nonce: 0, Sequence: 0, Time: 1000 }
    expect(payment.updateTransactionByInfo(rowFor(coin, { ...lie, Hash, ReceiptStatus }))).toBe(0)
    expect([payment, coin.initTransactionWithKey(payment.DBKey!)!].map(signedPart)).toEqual([before, before])
    payment.removeFromDataBase()
  })

  test('rubbish that an earlier version has stored stays out of the history', () => {
    const [spoilt, ...others] = coin.Transactions
    spoilt!.updatePureProperty({ Time: -1 })
    expect(restarted(coin).Transactions.map(({ Hash }) => Hash)).toEqual(others.map(({ Hash }) => Hash))
  })
})

/** Answers any question of a coin, once it may. */
function lineOf(coin: BlockChainCoin, mayAnswer: Promise<unknown>, row: Source) {
  const { Address: address, ContractAddress: contractAddress, Symbol, PropertyID } = coin
  const names = { address, contractAddress, Symbol, tokenName: Symbol, propertyId: PropertyID, propertyID: PropertyID }
  const data = { ...names, balance: '7', transactionList: [row], unspentList: [] }
  const answer = (question: string, callback: (reply: object) => void) =>
    void mayAnswer.then(() => callback({ error: false, msg: '', data: question === 'getCurrentBlock' ? 9 : data }))
  const Network = new Proxy(
    {},
    { get: (_, question: string) => (...asked: unknown[]) => answer(question, asked.find((one) => typeof one === 'function') as never) }, // prettier-ignore
  )
  return { NetworkName: 'Mainnet', Network, servesSameChain: () => false }
}

describe.each(holdings)('$name, $title: a server answers', ({ info }) => {
  test.each(['in time', 'after the wallet has left the network', 'after the wallet has gone'])('%s', async (when) => {
    const coin = await hold(info)
    Object.assign(coin, { _BalanceCache: '1', Transactions: [] })
    const row = rowFor(coin)
    const gate: { open?(): void } = {}
    const mayAnswer = new Promise<void>((resolve) => (gate.open = resolve))
    const line = vi.spyOn(chainNetworkSet.prototype, 'descriptor')
    onTestFinished(() => void vi.restoreAllMocks())
    line.mockReturnValue(lineOf(coin, mayAnswer, row) as never)
    const asked = Promise.allSettled([coin.getBalance(), coin.getTransactionList()])
    await new Promise(setImmediate)
    if (when.endsWith('network')) line.mockReturnValue(lineOf(coin, new Promise(() => {}), row) as never)
    if (when.endsWith('gone')) vi.spyOn(RedEvave, 'walletWithID').mockReturnValue(null)
    gate.open?.()
    await asked
    const isIn = when === 'in time'
    expect([coin._BalanceCache !== '1', coin.Transactions.length]).toEqual([isIn, isIn ? 1 : 0])
  })
})

test('a server that answers a payment with the id of another one has told nothing', async () => {
  const coin = await hold({ Name: 'Ethereum ETH' })
  const payment = coin.newTransaction(rowFor(coin, { RawTxData: '00' }))!
  const answer = { error: false, data: 'f'.repeat(64) }
  const sendRawTx = (_bytes: string, reply: (reply: object) => void) => reply(answer)
  Object.defineProperty(payment, 'Network', { value: { sendRawTx } })
  const reply = await new Promise((done) => payment.sendTransaction(null, done))
  expect(reply).toMatchObject({ error: true, isUncertain: true })
})

test('each coin is worth its price on the build’s own line, unless that is a test network', async () => {
  const prices = vi.spyOn(RedEvave.Blockchain.CoinPriceMgr, 'pricesOfChain')
  onTestFinished(() => prices.mockRestore())
  prices.mockReturnValue(new Proxy({}, { get: () => ({ USD: 2 }) }))
  const coins = await Promise.all(holdings.filter(({ title }) => title === 'coin').map(({ info }) => hold(info)))
  const worthless = coins.filter(({ MarketPrice }) => !MarketPrice)
  expect(worthless.map(({ BelongToChain }) => BelongToChain)).toEqual([chains.Ethereum_Test.name])
})

test('what earlier versions kept of a DOGE payment that left comes back into its history', async () => {
  const doge = await hold({ Name: 'Dogecoin DOGE' })
  wallet.HoldingChainCoin = [doge]
  const Hash = 'd'.repeat(64)
  const Payment = JSON.stringify(rowFor(doge, { Hash, isLocalSendTx: true }))
  const CoinKey = `${doge.TxType} ${doge.DBKey} livenet`
  StoreMgr.RefusedPaymentMgr.push({ Hash, WalletID: wallet.WalletID, CoinKey, Payment, hasLeft: true })
  await takeOverFormerRecords()
  expect(doge.transactionInSaveList({ Hash })).not.toBeNull()
})

test('every chain with a record takes part', async () => {
  const modules = await Promise.all((Object.keys(chains) as ChainKey[]).map((key) => chains[key].load()))
  expect(new Set(holdings.map(({ name }) => name)).size).toBe(modules.filter((module) => 'chain' in module).length)
})

/** Never called: the compiler is the judge. */
export function recordsThatDoNotCompile(utxo: UtxoChain, evm: EvmChain): (UtxoChain | EvmChain | EvmStores)[] {
  const { stores: _stores, ...withoutStores } = utxo
  const { keyPrefix: _prefix, ...withoutPrefix } = utxo
  const { kind: _kind, ...withoutKind } = utxo
  const { wire: _wire, ...withoutWire } = evm
  return [
    // @ts-expect-error its coins would land in another chain's tables
    withoutStores,
    // @ts-expect-error stored keys would not be found
    withoutPrefix,
    // @ts-expect-error no screen would know its coin
    withoutKind,
    // @ts-expect-error its client could ask nothing
    withoutWire,
    // @ts-expect-error the managers have changed places
    { coin: 'TransactionETHMgr', transaction: 'CoinETHMgr' },
    // @ts-expect-error these are Bitcoin's
    { coin: 'CoinBTCMgr', transaction: 'TransactionBTCMgr' },
  ]
}
