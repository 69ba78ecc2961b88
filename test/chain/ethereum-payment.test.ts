import { erc20Abi, type Address } from 'viem'
import { privateKeyToAddress } from 'viem/accounts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ERC20Token, EthereumETH } from '@nk/blockchain/chain/ethereum/index'
import { tokenInfos } from '@nk/blockchain/chain/ethereum/tokenInfos'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import { openWorld } from '@test/world'
import { evmServer } from '../../dev/evmServer/index.ts'
import { listen } from '../../dev/servers.ts'

const key = (digit: string) => {
  const privateKey = digit.repeat(64)
  const node = { nodeName: 'Ethereum ETH', privateKey: Buffer.from(privateKey, 'hex'), publicKey: new Uint8Array() }
  return { node, address: privateKeyToAddress(`0x${privateKey}`).toLowerCase() as Address }
}
const [owner, poor, recipient] = ['a', 'b', 'c'].map(key) as [
  ReturnType<typeof key>,
  ReturnType<typeof key>,
  ReturnType<typeof key>,
]
const usdt = tokenInfos.ERC20.USDT

const evm = evmServer()
let server: Awaited<ReturnType<typeof listen>>
let wallet: Awaited<ReturnType<typeof openWorld>>['wallet']

beforeAll(async () => {
  server = await listen({ '/api/eth/v2': evm.handle })
  ;({ wallet } = await openWorld({ url: server.url }))
})
afterAll(async () => {
  server.close()
  await evm.close()
})

function coins(Address: string) {
  const eth = new EthereumETH({ WalletID: wallet.WalletID, Address })
  const token = new ERC20Token({ ...usdt, WalletID: wallet.WalletID, Address })
  wallet.HoldingChainCoin = [eth, token]
  eth.saveToDataBase()
  token.saveToDataBase()
  return { eth, token }
}

/** As the payment screens do it, with the nonce's check in between. */
async function send(transaction: NorvikDAduriTransaction<object>, { node }: typeof owner): Promise<string> {
  await transaction.updatePreSendInfos()
  await transaction.constructTransaction(node)
  const { txNonce, chainNonce, pendingNonce } = await transaction.checkNonceForSending()
  expect([txNonce, pendingNonce]).toEqual([chainNonce, chainNonce])
  const reply = await new Promise<{ error: boolean; message: string; data: string | null }>((resolve) =>
    transaction.sendTransaction(transaction.SendParams, resolve),
  )
  expect(reply).toEqual({ error: false, message: '', data: transaction.Hash })
  await evm.mine()
  return transaction.Hash
}

test('coins and tokens move, and an allowance is given', async () => {
  await evm.pay(owner.address, { coin: '2', token: '50' })
  const { eth, token } = coins(owner.address)
  const client = await evm.client()
  await Promise.all([eth.getBalance(), token.getBalance()])
  expect([eth.Balance.defaultUnit, token.Balance.defaultUnit]).toEqual(['2', '50'])

  const transfer = eth.createNewTransaction(recipient.address, '500000000000000000', 1, 21000)!
  await send(transfer, owner)
  expect(await client.getBalance({ address: recipient.address })).toBe(500_000_000_000_000_000n)

  await send(token.createNewTransaction(recipient.address, '12500000', 1, 21000)!, owner)
  const read = { abi: erc20Abi, address: usdt.ContractAddress as Address } as const
  expect(await client.readContract({ ...read, functionName: 'balanceOf', args: [recipient.address] })).toBe(12_500_000n)

  await send(token.createApprovalTransaction(recipient.address, '7000000')!, owner)
  expect(await token.checkApproved(recipient.address)).toBe('7000000')

  const history = await eth.getTransactionList()
  const own = history.find(({ Hash }) => Hash === transfer.Hash)!
  expect(own).toMatchObject({ ReceiptStatus: 1, Amount: '500000000000000000', ConfirmBlock: 3, Nonce: 0 })
  expect(own.TxDirection()).toBe('SEND')
  const tokens = await token.getTransactionList()
  expect(tokens.map(({ Amount, ToAddress }) => [Amount, ToAddress])).toEqual([
    ['12500000', recipient.address],
    ['50000000', owner.address],
  ])
})

test('a sender who cannot pay the fee is told so before signing', async () => {
  await evm.pay(poor.address, { coin: '0.00001', token: '5' })
  const { eth, token } = coins(poor.address)
  await Promise.all([eth.getBalance(), token.getBalance()])
  const all = eth.createNewTransaction(recipient.address, eth._BalanceCache, 1, 21000)!
  await expect(all.updatePreSendInfos()).rejects.toThrow('not enough balance to send tx')
  const tokens = token.createNewTransaction(recipient.address, '5000000', 1, 21000)!
  await expect(tokens.updatePreSendInfos()).rejects.toThrow('not enough balance to send tx')
  expect(eth.createNewTransaction(recipient.address, '10000000000001', 1, 21000)).toBeNull()
})
