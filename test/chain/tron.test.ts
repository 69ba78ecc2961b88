import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { txRow } from '@app/base/pages/token/txRow'
import { _t, AppConfig } from '@core/globals'
import { ERC20 } from '@nk/blockchain/chain/evm/abi'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import { addressFromPrivateKey } from '@nk/blockchain/chain/tron/address'
import { TRC20Token, TronTRX } from '@nk/blockchain/chain/tron/coin/coins'
import { names } from '@nk/blockchain/chain/tron/names'
import { tokenInfos } from '@nk/blockchain/chain/tron/tokenInfos'
import { sendPayment } from '@nk/blockchain/payment/send'
import { openWorld } from '@test/world'
import { listen } from '../../dev/servers.ts'
import { readBroadcast } from '../../dev/tronServer/broadcast.ts'
import { tronServer } from '../../dev/tronServer/index.ts'

const person = (digit: number) => {
  const privateKey = new Uint8Array(32).fill(digit)
  return {
    node: { nodeName: 'Tron TRX', privateKey, publicKey: privateKey },
    address: addressFromPrivateKey(privateKey),
  }
}
const [owner, recipient] = [person(5), person(6)]
const usdt = tokenInfos.TRC20.USDT

const tron = tronServer()
/** The server looks no transaction up, though its node knows them. */
let hasNoIndex = false
let server: Awaited<ReturnType<typeof listen>>
let wallet: Awaited<ReturnType<typeof openWorld>>['wallet']
let trx: TronTRX
let token: TRC20Token

beforeAll(async () => {
  server = await listen({
    '/api/trx/v2': (path, ...rest) =>
      hasNoIndex && path === '/transactioninfo' ? { code: 1000, message: 'no data' } : tron.handle(path, ...rest),
  })
  ;({ wallet } = await openWorld({ url: server.url }))
  trx = new TronTRX({ WalletID: wallet.WalletID, Address: owner.address })
  token = new TRC20Token({ ...usdt, WalletID: wallet.WalletID, Address: owner.address })
  wallet.HoldingChainCoin = [trx, token]
  trx.saveToDataBase()
  token.saveToDataBase()
  await tron.pay(owner.address, { coin: '500', token: '80' })
})
afterAll(async () => {
  server.close()
  await tron.close()
})

const listed = (list: readonly NorvikDAduriTransaction<object>[]) =>
  Object.fromEntries(list.map((each) => [each.TxDirection(), [each.Amount, each.TokenSymbol, each.ReceiptStatus]]))

test('TRX and USDT move, and the wallet sees balances, fees and histories', async () => {
  expect(token.getTxFeeParams()).toEqual({ freeNetLimit: 0, freeNetRemaining: 0, netByTRX: 345, energyByTRX: 29631 })
  await Promise.all([trx.getBalance(), token.getBalance()])
  expect([trx.Balance.trx, token.Balance.defaultUnit]).toEqual(['500', '80'])
  expect(trx.getTxFeeParams()).toEqual({ freeNetLimit: 600, freeNetRemaining: 600, netByTRX: 0, energyByTRX: 0 })

  const coins = trx.createNewTransaction(recipient.address, '1500000')!
  const tokens = token.createNewTransaction(recipient.address, '2500000', 0, 20)!
  expect(Number(await token.getEstimatedFee(recipient.address))).toBeCloseTo(3.06, 1)
  for (const transaction of [coins, tokens]) {
    await transaction.constructTransaction(owner.node)
    expect(await sendPayment(transaction)).toEqual({ error: false, message: '', data: transaction.Hash })
  }
  await expect(coins.updateTransactionInfo()).rejects.toThrow() // not in a block yet
  await tron.mine()
  await tokens.updateTransactionInfo()
  expect(tokens).toMatchObject({ ReceiptStatus: 1, ConfirmBlock: 1, isLocalSendTx: true })

  const chain = await tron.chain()
  expect((await chain.account(recipient.address)).balance).toBe('1500000')
  expect(await chain.tokenBalance(recipient.address, token.ContractAddress!)).toBe(2500000n)

  expect(listed(await trx.getTransactionList())).toEqual({
    SEND: ['1500000', 'TRX', 1],
    RECEIPT: ['500000000', 'TRX', 1],
  })
  expect(listed(await token.getTransactionList())).toEqual({
    SEND: ['2500000', 'USDT (TRC20)', 1],
    RECEIPT: ['80000000', 'USDT (TRC20)', 1],
  })
  expect([trx.Transactions.length, token.Transactions.length]).toEqual([2, 2])
  expect(Number(tokens.TxFeeString.defaultUnit)).toBeGreaterThan(1)

  const stored = new TRC20Token()
  stored.loadFromDataBase(token.DBKey!)
  expect(stored.Transactions.map(({ TxFeeString }) => TxFeeString)).toEqual(
    token.Transactions.map(({ TxFeeString }) => TxFeeString),
  )
})

test('what the network refuses reaches the user with its reason', async () => {
  const foreign = trx.createNewTransaction(recipient.address, '1')!
  await foreign.constructTransaction(recipient.node)
  expect(await sendPayment(foreign)).toMatchObject({ error: true, data: _t('sendTxPage.sendFail_OtherKeys') })

  const late = trx.createNewTransaction(recipient.address, '1')!
  await late.constructTransaction(owner.node)
  const { node } = await tron.chain()
  await node.call('evm_increaseTime', 3601)
  await tron.mine()
  for (const attempt of ['first', 'second']) {
    const { error, data, isUncertain = false } = await sendPayment(late)
    expect({ error, data, isUncertain }, attempt).toEqual({
      error: true,
      data: _t('sendTxPage.sendFail_TooLate'),
      isUncertain: false,
    })
  }
  expect(trx.createNewTransaction(recipient.address, BigInt(trx._BalanceCache) + 1n + '')).toBeNull()
  expect(trx.createNewTransaction(recipient.address.toLowerCase(), '1')).toBeNull()
})

test('a shared account is called with ready data, and contracts answer', async () => {
  const read = { toContractAddress: token.ContractAddress!, abiList: ERC20, methodName: 'balanceOf' }
  const held = async () => String((await trx.callAbiMethod({ ...read, values: [recipient.address] }))[0])
  const before = await held()

  // Any contract will do: this one moves tokens
  const ContractData = token.createNewTransaction(recipient.address, '1000000')!.encodeContractData()!
  const info = {
    WalletID: wallet.WalletID,
    Coin: trx,
    FromAddress: owner.address,
    ContractAddress: token.ContractAddress,
  }
  for (const data of [ContractData, ContractData.slice(2)]) {
    const call = trx.createNorvikDAduriMultisigExecTransaction({ ...info, ContractData: data })!
    expect(call.TxType).toBe(names.TX_TYPE.MultisigTRXTX)
    await call.updatePreSendInfos()
    expect(Number(call.GasLimit)).toBeGreaterThan(5) // TRX, twice the estimate
    await call.constructTransaction(owner.node)
    expect(await sendPayment(call)).toMatchObject({ error: false })
    await tron.mine()
  }
  expect(BigInt(await held()) - BigInt(before)).toBe(2000000n)
})

/** The fee limits of a token transfer and of a shared account's call, as they are signed. */
async function signedLimits(GasLimit: string): Promise<number[]> {
  const { ContractAddress } = token
  const info = { WalletID: wallet.WalletID, Coin: trx, FromAddress: owner.address, ContractAddress }
  const call = trx.createMultisigAccountTransaction({ ...info, ContractData: '0x00' })
  const limits = []
  for (const transaction of [token.createNewTransaction(recipient.address, '1')!, call]) {
    transaction.GasLimit = GasLimit
    await transaction.constructTransaction(owner.node)
    limits.push(readBroadcast(transaction.RawTxData!).raw.fee_limit / 1_000_000)
  }
  return limits
}

test('the fee limit is the one that the user chose, where it is sensible', async () => {
  for (const limit of [10, 1000]) expect(await signedLimits(String(limit))).toEqual([limit, limit])
  for (const wrong of ['9', '1001', '1000000', 'much', '']) expect(await signedLimits(wrong)).toEqual([100, 300])
})

test('who has TRX for a transfer’s energy, but not for its bytes or beside another payment, is kept from one that fails and costs it all', async () => {
  const poor = person(9)
  const [feeCoin, poorToken] = [new TronTRX(), new TRC20Token({ ...usdt })].map((coin) =>
    Object.assign(coin, { WalletID: wallet.WalletID, Address: poor.address }),
  ) as [TronTRX, TRC20Token]
  wallet.HoldingChainCoin = [feeCoin, poorToken]
  onTestFinished(() => void (wallet.HoldingChainCoin = [trx, token]))
  const send = async (to: string) => {
    const problem = await poorToken.whyNoFee(await poorToken.getEstimatedFee(to))
    poorToken.expectNewBalance()
    await poorToken.getBalance()
    const transfer = await poorToken.createNewTransaction(to, '1')!.constructTransaction(poor.node)
    await sendPayment(transfer)
    await tron.mine()
    await transfer.updateTransactionInfo()
    return [problem, transfer.isAccepted]
  }
  await tron.pay(poor.address, { coin: '3.1', token: '1' })
  expect(await send(person(20).address)).toEqual([null, true])
  await tron.pay(poor.address, { coin: '3.1', token: '1' })
  expect(await send(person(21).address), 'without free bytes').toEqual([
    expect.stringContaining('The fee takes about 3.4003 TRX'),
    false,
  ])

  await tron.pay(poor.address, { coin: '5', token: '1' })
  await sendPayment(await poorToken.createNewTransaction(person(23).address, '1')!.constructTransaction(poor.node))
  expect(await send(person(24).address), 'behind another transfer').toEqual([
    expect.stringContaining('isn’t confirmed'),
    false,
  ])

  await tron.pay(poor.address, { coin: '20', token: '1' })
  feeCoin.expectNewBalance()
  await feeCoin.getBalance()
  const payment = await feeCoin.createNewTransaction(recipient.address, '18000000')!.constructTransaction(poor.node)
  await sendPayment(payment)
  expect(await send(person(22).address), 'behind a payment that waits').toEqual([
    expect.stringContaining('isn’t confirmed'),
    false,
  ])
  await tron.pay(poor.address, { coin: '20', token: '1' })
  expect(await send(person(22).address), 'once that has its block').toEqual([null, true])
})

test('once the network has voted for a higher price of energy, a token’s transfer still has enough', async () => {
  const chain = await tron.chain()
  chain.setEnergyPrice(420n)
  onTestFinished(() => chain.setEnergyPrice(100n))
  const { address } = person(13)
  const limit = Math.max(10, 2.5 * Number(await token.getEstimatedFee(address))) // as the form takes it
  const transfer = await token.createNewTransaction(address, '1', 0, limit)!.constructTransaction(owner.node)
  await sendPayment(transfer)
  await tron.mine()
  await transfer.updateTransactionInfo()
  expect(transfer.isAccepted).toBe(true)
})

test('the first payment to an address also opens it there, and the wallet tells what that costs', async () => {
  const { address } = person(11)
  const balance = async () => {
    trx.expectNewBalance()
    await trx.getBalance()
    return Number(trx.Balance.trx)
  }
  const before = await balance()
  const fee = Number(await trx.getEstimatedFee(address))
  await sendPayment(await trx.createNewTransaction(address, '1000000')!.constructTransaction(owner.node))
  await tron.mine()
  expect([fee, before - (await balance())]).toEqual([1.1, expect.closeTo(2.1)])
  expect(Number(await trx.getEstimatedFee(address))).toBeLessThan(1)
})

async function stateOfNewest(coin: TronTRX | TRC20Token) {
  await coin.getTransactionList(true)
  await coin.updateLocalSendTransactionInfo()
  return txRow(
    coin,
    coin.AllTransactions.find(({ Amount }) => ['21000000', '22000000', '5100000'].includes(Amount))!,
  ).state
}
const newestStates = () => Promise.all([trx, token].map(stateOfNewest))

test('a payment keeps its block while only the server’s index has lost it', async () => {
  Object.assign(AppConfig, { NetworkUpdateInterval: 0, NorvikChainNetworkUpdateInterval: 0 })
  await sendPayment(await trx.createNewTransaction(recipient.address, '21000000')!.constructTransaction(owner.node))
  await tron.mine(2)
  const before = await stateOfNewest(trx)
  hasNoIndex = true
  onTestFinished(() => void (hasNoIndex = false))
  await stateOfNewest(trx)
  expect([before, await stateOfNewest(trx)]).toEqual(['accepted', 'accepted'])
})

test('a payment whose block the chain takes back is unconfirmed again', async () => {
  Object.assign(AppConfig, { NetworkUpdateInterval: 0, NorvikChainNetworkUpdateInterval: 0 })
  await tron.pay(owner.address, { coin: '22', token: '5.1' })
  expect(await newestStates()).toEqual(['accepted', 'accepted'])
  await (await tron.chain()).node.call('anvil_reorg', 1, [])
  await tron.mine(30)
  await newestStates()
  expect(await newestStates()).toEqual(['unconfirmed', 'unconfirmed'])
})
