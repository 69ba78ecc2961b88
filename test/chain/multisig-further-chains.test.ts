import { type Address, erc20Abi, type Hex, parseAbi, parseEther } from 'viem'
import { afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import { RedEvave, StoreMgr } from '@core/globals'
import { chains } from '@nk/blockchain/chain/chains'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import type { NorvikDAduriMultisigTxOrder as Order } from '@nk/blockchain/multisig/order'
import { payWallets } from '@nk/blockchain/multisig/partners'
import { checkPayment, describePayment } from '@nk/blockchain/multisig/payment'
import { nftContracts } from '../../dev/evmServer/nfts.ts'
import { multisigEntries } from '../../dev/multisigEntries.ts'
import { restart } from '../restart'
import { BuildWithTokens, createWallet, openFurtherChains, Password } from './furtherEvm'

const keys = ['BinanceBSC', 'Ethereum_Test'] as const
const friend: Address = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
class Build extends BuildWithTokens {
  override MultisigBscConfig = [multisigEntries.BSC]
  override MultisigTestnetEthConfig = [multisigEntries.ETH_Test]
}
const serverOf = openFurtherChains(keys, {}, Build)

const isHeld = (coin: NorvikDAduriToken) => !coin.isGasToken && coin.Balance.minimumUnit !== '0'
const transferOf = (coin: NorvikDAduriToken, amount: bigint) =>
  coin.createNewTransaction(friend, String(amount), 0, 0, null, 0, true)

beforeAll(async () => {
  await createWallet()
  await createWallet('zoo '.repeat(11) + 'wrong')
})
afterEach(() => void vi.useRealTimers())

describe.each(keys)('a 2-of-2 account on %s', (key) => {
  const { name: chain } = chains[key]
  const evm = serverOf(key)
  // Read anew each time: a restart builds other objects
  const account = () => RedEvave.WalletMgr.MultisigAccounts.find(({ BelongToChain }) => BelongToChain === chain)!
  const payer = () => payWallets(chain)[0]!

  beforeAll(async () => {
    const { PayToken } = payer()
    await evm.pay(PayToken.Address!)
    const Partners = payWallets(chain).map((partner) => ({ Address: partner.PayToken.Address! }))
    await RedEvave.Blockchain.multisigModuleOfChain(chain)!
      .accountCreator(PayToken)!
      .createAccount({ Name: 'Club', Threshold: 2, Partners }, Password, () => {})
    await evm.mine()
    await evm.pay(account().Address)
    expect(await account().updateConfirmedState()).toBe(true)
  })

  /** A co-signer must find the payment behind its hash. */
  async function signedOrder(transaction: NorvikDAduriTransaction | null): Promise<Order> {
    transaction!.Nonce = await account().updateNonce()
    const order = await account().placeOrder(transaction!)
    const request = { BelongToChain: chain, TransactionHashToSign: order.TransactionHashToSign!, NeedSigner: [] }
    const match = await checkPayment({ ...request, Transaction: describePayment(transaction!) })
    expect(match?.transaction).toMatchObject({ ToAddress: friend, Amount: transaction!.Amount })
    for (const { PartnerWallet, PartnerToken } of order.getPartnerWallets())
      order.recordPartnerSign(await order.signOrderWithWallet(PartnerWallet, PartnerToken, Password))
    return order
  }
  async function send(order: Order): Promise<Hex> {
    const exec = await order.createExecTransaction(payer().PayToken)
    await payer().PayWallet.signTransaction(exec, Password)
    return (await order.sendExecTransaction(exec)).Hash as Hex
  }

  test('pays a token', async () => {
    await account().updateHoldingChainCoinBalance()
    const token = (account().HoldingChainCoin as NorvikDAduriToken[]).find(isHeld)!
    await send(await signedOrder(transferOf(token, 2500n)))
    await evm.mine()
    const call = { abi: erc20Abi, address: token.ContractAddress as Address, functionName: 'balanceOf' } as const
    expect(await (await evm.client()).readContract({ ...call, args: [friend] })).toBe(2500n)
  })

  test('gives away some of its counted NFTs', async () => {
    await evm.mintNft('counted', account().Address, 7, 'ipfs://ticket', 5)
    await evm.mine()
    const [nft] = await account().NftUtil.getNftTokenList(chain)
    const [some, tooMany] = [nft!.createTransfer(friend, 3, 0, 0), nft!.createTransfer(friend, 4, 0, 0)]
    const order = await signedOrder(some)
    expect(await order.checkTransactionValid()).toEqual({ valid: true, reason: {} })
    await send(order)
    await evm.mine()
    const abi = parseAbi(['function balanceOf(address, uint256) view returns (uint256)'])
    const call = { abi, address: nftContracts.counted, functionName: 'balanceOf', args: [friend, 7n] } as const
    expect(await (await evm.client()).readContract(call)).toBe(3n)
    expect((await (await signedOrder(tooMany)).checkTransactionValid()).reason).toEqual({ InsufficientBalance: true })
  })

  test('calls a payment lost only once the server has had its time, also after a restart, and sends it again', async () => {
    const node = await evm.client()
    const hash = await send(await signedOrder(transferOf(account().ShowToken!, parseEther('1.5'))))
    await node.dropTransaction({ hash })
    await restart()
    await StoreMgr.readHistories()
    const order = account().TransactionOrders[0]!
    expect([order.ExecTransaction?.Hash, await order.askIfExecLost()]).toEqual([hash, false])

    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 121_000, shouldAdvanceTime: true })
    expect(await order.askIfExecLost()).toBe(true)
    await send(order)
    await evm.mine()
    expect([await order.askIfExecLost(), order.ExecTransaction!.ConfirmBlock]).toEqual([false, 1])
    await expect(send(order)).rejects.toThrow(/./)
    expect(await node.getBalance({ address: friend })).toBe(parseEther('1.5'))
  })
})
