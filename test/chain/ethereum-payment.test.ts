import { erc20Abi, type Address, type Hex } from 'viem'
import { expect, onTestFinished, test, vi } from 'vitest'
import { sendForSite } from '@app/base/pages/webPages/sendForSite'
import { txRow } from '@app/base/pages/token/txRow'
import { AppConfig, RedEvave, StoreMgr } from '@core/globals'
import { ERC20Token } from '@nk/blockchain/chain/ethereum/index'
import { tokenInfos } from '@nk/blockchain/chain/ethereum/tokenInfos'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import { standingOf } from '@nk/blockchain/payment/nonces'
import { sendPayment } from '@nk/blockchain/payment/send'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { send } from '../send'
import { openEthereum } from './ethereum'

const Password = 'correct horse'
const recipient = `0x${'c0'.repeat(20)}` as Address
const usdt = tokenInfos.ERC20.USDT.ContractAddress as Address

const evm = openEthereum()

/** A new wallet with this money in its first two Ethereum coins. */
async function createWallet(words: string, money: { coin: string; token: string }) {
  const wallet = await RedEvave.WalletMgr.createHDWallet({
    Name: 'Savings',
    Mnemonic: { str: words, language: 'en' },
    Password,
    PasswordType: HDWallet.tPasswordType.PIN,
    isImported: true,
  })
  const eth = wallet.HoldingChainCoinETH!
  const token = wallet.HoldingChainCoin.find((coin) => coin instanceof ERC20Token)!
  await evm.pay(eth.Address!, money)
  await Promise.all([eth.getBalance(), token.getBalance()])
  return { wallet, eth, token }
}

/** Signs with the wallet's own key, sends and mines. */
async function pay(transaction: NorvikDAduriTransaction<object>, wallet: HDWallet): Promise<void> {
  await transaction.updatePreSendInfos()
  await wallet.signTransaction(transaction, Password)
  const { txNonce, chainNonce, pendingNonce } = await transaction.checkNonceForSending()
  expect([txNonce, pendingNonce]).toEqual([chainNonce, chainNonce])
  await send(transaction)
  await evm.mine()
}

test('coins and tokens move, and an allowance is given', async () => {
  const words = 'abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon about'
  const { wallet, eth, token } = await createWallet(words, { coin: '2', token: '50' })
  expect([eth.Balance.defaultUnit, token.Balance.defaultUnit]).toEqual(['2', '50'])

  const client = await evm.client()
  const transfer = eth.createNewTransaction(recipient, '500000000000000000', 1, 21000)!
  await pay(transfer, wallet)
  expect(await client.getBalance({ address: recipient })).toBe(500_000_000_000_000_000n)

  await pay(token.createNewTransaction(recipient, '12500000', 1, 21000)!, wallet)
  const balanceOf = { abi: erc20Abi, address: usdt, functionName: 'balanceOf', args: [recipient] } as const
  expect(await client.readContract(balanceOf)).toBe(12_500_000n)

  await pay(token.createApprovalTransaction(recipient, '7000000')!, wallet)
  expect(await token.checkApproved(recipient)).toBe('7000000')

  const history = await eth.getTransactionList()
  const own = history.find(({ Hash }) => Hash === transfer.Hash)!
  expect(own).toMatchObject({ ReceiptStatus: 1, Amount: '500000000000000000', ConfirmBlock: 3, Nonce: 0 })
  expect(own.TxDirection()).toBe('SEND')
  expect((await token.getTransactionList()).map(({ Amount, ToAddress }) => [Amount, ToAddress])).toEqual([
    // The approval moves nothing and leaves no record
    ['12500000', recipient],
    ['50000000', token.Address],
  ])
})

test('a sender who cannot pay the fee, or whose key is another address’s, is told so before sending', async () => {
  const words = 'legal winner thank year wave sausage worth useful legal winner thank yellow'
  const { wallet, eth, token } = await createWallet(words, { coin: '0.00001', token: '5' })
  const all = eth.createNewTransaction(recipient, eth.Balance.minimumUnit, 1, 21000)!
  await expect(all.updatePreSendInfos()).rejects.toThrow('not enough balance to send tx')
  const tokens = token.createNewTransaction(recipient, '5000000', 1, 21000)!
  await expect(tokens.updatePreSendInfos()).rejects.toThrow('not enough balance to send tx')

  eth.Address = recipient
  const foreign = eth.createNewTransaction(recipient, '1', 1, 21000)!
  await expect(wallet.signTransaction(foreign, Password)).rejects.toThrow('the key is not that of the address')
})

test.each(['TransactionETHMgr', 'CoinETHMgr'] as const)('a payment that %s refuses does not go out', async (name) => {
  const { wallet, eth } = await createWallet('zoo '.repeat(11) + 'wrong', { coin: '1', token: '0' })
  const payment = await eth.createNewTransaction(recipient, '1000', 1, 21000)!.updatePreSendInfos()
  await wallet.signTransaction(payment, Password)
  vi.spyOn(StoreMgr[name], 'push').mockReturnValueOnce(false)

  expect(await sendPayment(payment)).toMatchObject({
    error: true,
    message: expect.stringContaining('Nothing was sent'),
  })
  expect(await payment.checkNonceForSending()).toMatchObject({ pendingNonce: payment.Nonce })
  expect([eth.Transactions, StoreMgr.TransactionETHMgr.get(payment.Hash)]).toEqual([[], null])
  await pay(payment, wallet)
})

test('a payment goes behind those that wait, and takes the place of a dropped one', async () => {
  const words = 'ozone drill grab fiber curtain grace pudding thank cruise elder eight picnic'
  const { wallet, eth, token } = await createWallet(words, { coin: '1', token: '5' })
  const client = await evm.client()
  const sign = async (payment: NorvikDAduriTransaction<object>) => {
    await payment.updatePreSendInfos()
    await wallet.signTransaction(payment, Password)
    return payment
  }
  const before = await client.getBalance({ address: recipient })
  const lost = await send(await sign(eth.createNewTransaction(recipient, '1000', 1, 21000)!))
  const hasty = token.createNewTransaction(recipient, '1', 1, 21000)! // no server has told the next nonce in time
  expect(standingOf(await hasty.checkNonceForSending())).toBe('free')
  const second = await send(await sign(hasty))
  const third = await sign(eth.createNewTransaction(recipient, '20', 1, 21000)!)
  expect([lost, second, third].map(({ Nonce }) => Nonce)).toEqual([0, 1, 2])
  expect(String(await token.amountLeaving())).toBe('1')
  expect(standingOf(await third.checkNonceForSending())).toBe('free')

  // The pool was full
  for (const { Hash } of [second, lost]) await client.dropTransaction({ hash: Hash as Hex })
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 120_000 })
  onTestFinished(() => void vi.useRealTimers())
  expect(standingOf(await third.checkNonceForSending())).toBe('ahead')
  const rival = await sign(eth.createNewTransaction(recipient, '300', 1, 21000)!)
  expect([rival.Nonce, standingOf(await rival.checkNonceForSending())]).toEqual([0, 'free'])
  for (const payment of [lost, second, third]) await send(payment)
  await evm.mine()
  expect((await client.getBalance({ address: recipient })) - before).toBe(1020n)
  expect(String(await token.amountLeaving())).toBe('0')
})

test('a site’s payment that a server refuses after its node has taken it is sent', async () => {
  const words = 'legal winner thank year wave sausage worth useful legal winner thank yellow'
  const { wallet, eth } = await createWallet(words, { coin: '1', token: '5' })
  const payment = await eth.createNewTransaction(recipient, '1000', 1, 30000)!.updatePreSendInfos()
  await wallet.signTransaction(payment, Password)
  const broadcast = payment.sendTransaction.bind(payment)
  const denied = { error: true, message: 'underpriced', data: null }
  payment.sendTransaction = (params, answer) => broadcast(params, () => answer(denied))
  const page = { waitFor: <T>(asked: Promise<T>) => asked, didMount: true, sendEvent() {} }
  await sendForSite(page, payment, new AbortController().signal)
})

test('a payment fails once another has its nonce for good, and never because the server lags', async () => {
  const words = 'letter advice cage absurd amount doctor acoustic avoid letter advice cage above'
  const { wallet, eth, token } = await createWallet(words, { coin: '1', token: '5' })
  AppConfig.NorvikChainNetworkUpdateInterval = 0
  const first = await token.createNewTransaction(recipient, '1000000', 1, 21000)!.updatePreSendInfos()
  await wallet.signTransaction(first, Password)
  await send(first)
  // The same words on another phone outbid it
  const client = await evm.client()
  const rival = eth.createNewTransaction(recipient, '7', 500, 21000, null, first.Nonce)!
  await wallet.signTransaction(rival, Password)
  await client.sendRawTransaction({ serializedTransaction: rival.RawTxData as Hex })
  await evm.mine()
  await token.updateLocalSendTransactionInfo()
  expect(first.isWaiting, 'the block may still be undone').toBe(true)

  const second = token.createNewTransaction(recipient, '2000000', 1, 21000)!
  await pay(second, wallet)
  await evm.mine(6)
  const server = eth.RunInNetwork!.Network!
  const getTransaction = server.getTransaction.bind(server)
  const lagging = vi.spyOn(server, 'getTransaction').mockImplementation((hash, callback) => {
    if (hash === second.Hash) callback({ error: true, msg: 'transaction not found' })
    else getTransaction(hash, callback)
  })
  onTestFinished(() => lagging.mockRestore())
  await expect(second.updateTransactionInfo()).rejects.toThrow()
  await token.updateLocalSendTransactionInfo()

  expect(second.isWaiting).toBe(true)
  expect(txRow(token, token.initTransactionWithKey(first.DBKey!)!)).toMatchObject({
    state: 'failed',
    notes: ['Another transaction from this address took its place.'],
  })
})

test('what a reorganisation takes back is no longer confirmed, and is again with its next block', async () => {
  const words = 'test '.repeat(11) + 'junk'
  const { wallet, eth } = await createWallet(words, { coin: '1', token: '0' })
  AppConfig.NorvikChainNetworkUpdateInterval = 0
  const payment = eth.createNewTransaction(recipient, '1000', 1, 21000)!
  await pay(payment, wallet)
  await evm.pay(eth.Address!, { coin: '2', token: '0' })
  const received = (await eth.getTransactionList()).find(({ Amount }) => Amount === String(2n * 10n ** 18n))!
  await eth.updateLocalSendTransactionInfo()
  expect([payment, received]).toMatchObject([{ isAccepted: true }, { isAccepted: true }])

  const look = async () => {
    await eth.getTransactionList()
    await eth.updateLocalSendTransactionInfo()
    return [payment, received].map((one) => txRow(eth, one).state)
  }
  const server = eth.RunInNetwork!.Network!
  const ill = vi
    .spyOn(server, 'getTransaction')
    .mockImplementation((_, callback) => callback({ error: true, msg: 'ill' }))
  expect(await look()).toEqual(['accepted', 'accepted'])
  ill.mockRestore()

  const client = await evm.client()
  const reorganise = { method: 'anvil_reorg', params: [2, []] } as const
  await client.request<{ Method: 'anvil_reorg'; Parameters: readonly [number, readonly []]; ReturnType: null }>(
    reorganise,
  )
  expect(await look()).toEqual(['unconfirmed', 'unconfirmed'])
  await client.sendRawTransaction({ serializedTransaction: payment.RawTxData as Hex })
  await evm.mine()
  expect(await look()).toEqual(['accepted', 'unconfirmed'])
  await eth.deleteExpiredTransaction(Date.now() + 90_000_000)
  expect(eth.Transactions).not.toContain(received)
})
