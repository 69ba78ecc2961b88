import { ed25519 } from '@noble/curves/ed25519.js'
import { expect, test, vi } from 'vitest'
import { decodeNorvikAPTTxData } from '@nk/blockchain/chain/aptosChain/client'
import { signTransfer } from '@nk/blockchain/chain/aptosChain/encode'
import { AptosChainUtil } from '@nk/blockchain/chain/aptosChain/util'
import { isEvmChain } from '@nk/blockchain/chain/blockchainTools'
import { ask } from '@nk/blockchain/model'
import { aptosServer } from '../../dev/accountServers/aptos.ts'
import type { Server } from '../../dev/servers.ts'
import { answerTo, historyOf, keyOf, pay, refusal, restarted, signed, walletOn } from './accountCoins'

const { handle, ledger } = aptosServer()
const line = vi.fn<Server>(handle)
const wallet = await walletOn('Aptos Chain', { '/apt/v1': line })
const apt = wallet.HoldingChainCoinAPT!
const [sender, receiver] = [keyOf(5, ed25519.getPublicKey), keyOf(6, ed25519.getPublicKey)]
const to = AptosChainUtil.addressFromKeypair(receiver)

/** With the gas of the EVM form. */
const payment = (octas: string, nonce?: number) => apt.createNewTransaction(to, octas, '20', '100000', null, nonce)

test('address and transfer are those of the official library', () => {
  const from = AptosChainUtil.addressFromKeypair(sender)
  expect(from).toBe('0x7d89318c0cab59e1ba83ac392b747ed2e5ab7222aa8edc425e6b3b42ae8d5199')
  const gas = { maxGas: '2000', gasPrice: '100', expiry: 1_700_000_000, chainId: 1 }
  const { hash } = signTransfer({ from, to, amount: '123456', sequence: 7, ...gas }, sender.privateKey)
  expect(hash).toBe('0x008ffbf8edcaedf3bf4053b8b58cbffd740606f96dab5a2aa8a276c92fc3f968')
})

test('it is no EVM chain: an Ethereum address is refused, and what a node lacks fails at once', async () => {
  expect(isEvmChain('Aptos Chain')).toBe(false)
  expect(apt.isValidatdAduriAddress('0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f')).toBe(false)
  await expect(apt.callRpcMethod('eth_call', [])).rejects.toThrow('not code for this now')
  await expect(ask((callback) => AptosChainUtil.estimateGas({}, callback))).rejects.toThrow('not code for this now')
})

const overloaded = () => Response.json({ message: 'overloaded' }, { status: 503 })

test('an account that the node does not know is empty; a node that is down is a failure', async () => {
  await apt.getBalance()
  expect([apt.Balance.defaultUnit, await apt.updateNonce(), await apt.getTransactionList()]).toEqual(['0', 0, []])
  for (const sent of [overloaded, () => []])
    await line.withImplementation(
      (path) => (path.endsWith('/transactions') ? sent() : overloaded()),
      () => expect(apt.getTransactionList()).rejects.toThrow('overloaded'),
    )
})

test("APT reaches the receiver at the node's price, and both histories outlive a restart", async () => {
  ledger.pay(apt.Address!, 500_000_000n)
  await apt.getBalance()
  const sent = await pay(payment('150000000'))
  expect([sent.MaxFeeString!.defaultUnit, await apt.getHighestFee()]).toEqual(['0.002', '0.002'])
  await apt.updateLocalSendTransactionInfo()
  expect(sent.isWaiting).toBe(true)
  ledger.mine()
  expect(ledger.balance(to)).toBe(150_000_000n)

  await Promise.all([apt.getBalance(), apt.updateNonce(), apt.getTransactionList()])
  const again = restarted(apt)
  expect([again.Balance.defaultUnit, again.Nonce]).toEqual(['3.499991', 1])
  expect(historyOf(again)).toEqual([
    ['SEND', '1.5', 1],
    ['RECEIPT', '5', 1],
  ])
  expect(again.Transactions[0]).toMatchObject({ Function: 'aptos_account::transfer', BlockNumber: 2 })
  expect(again.Transactions[0]!.TxFeeString.defaultUnit).toBe('0.000009')
})

test('no node has a payment cost what the wallet holds', async () => {
  await line.withImplementation(
    (path, ...request) => (path.endsWith('/estimate_gas_price') ? { gas_estimate: 150_000 } : handle(path, ...request)),
    async () => expect((await signed(payment('1'))).MaxFeeString!.defaultUnit).toBe('0.2'),
  )
})

test('the signature of another key, a changed byte and a used sequence number are refused', async () => {
  expect(await refusal(await payment('1')!.constructTransaction(receiver))).toContain('INVALID_AUTH_KEY')
  const changed = await signed(payment('1'))
  changed.RawTxData = changed.RawTxData!.replace(to.slice(2), '1'.repeat(64))
  expect(await refusal(changed)).toContain('INVALID_SIGNATURE')
  const stale = await signed(payment('1', 0))
  expect(await stale.checkNonceForSending()).toMatchObject({ txNonce: 0, chainNonce: 1 })
  expect((await answerTo(stale)).data).toContain('SEQUENCE_NUMBER_TOO_OLD')
})

test('further pages go on from both cursors, and a far expiry hides no deposit', async () => {
  apt.cleanAllInfo()
  for (let i = 0; i < 34; i++) ledger.pay(apt.Address!, 1n, { expiry: 2n ** 64n - 1n })
  expect(await apt.getTransactionList()).toHaveLength(31)
  apt.OlderListUpdateTime = null
  expect(await apt.getMoreTransactionList()).toHaveLength(36)

  for (let i = 0; i < 40; i++) ledger.pay(apt.Address!, 2n)
  apt.TransListUpdateTime = null
  expect(await apt.getTransactionList()).toHaveLength(76)
})

test.each([
  ['0x1::coin::transfer', ['0x1::aptos_coin::AptosCoin'], '900'],
  ['0x1::coin::transfer', ['0xbad::fake::Coin'], '0'],
  ['0xbad::aptos_account::transfer', [], '0'],
])('a call of %s with %j moves %s octas', (name, type_arguments, Amount) => {
  const gas = { gas_unit_price: '100', max_gas_amount: '2000', expiration_timestamp_secs: '1700000000' }
  const payload = { function: name, type_arguments, arguments: [to, '900'] }
  expect(decodeNorvikAPTTxData({ hash: '0x01', sender: '0xbad', sequence_number: '0', ...gas, payload })).toMatchObject(
    { Amount },
  )
})
