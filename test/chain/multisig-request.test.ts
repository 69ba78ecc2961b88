import { NorvikQRCoder } from '@coldwallet/qr/coder'
import { multisigWalletQRCoder } from '@coldwallet/qr/multisig'
import { AppConfig, RedEvave } from '@core/globals'
import { ETHNetwork } from '@nk/blockchain/chain/ethereum/index'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { addressFromPrivateKey } from '@nk/blockchain/chain/tron/address'
import { callOf } from '@nk/blockchain/chain/tron/coin/transactions'
import type { TronClient } from '@nk/blockchain/chain/tron/network'
import { contractJsonToProtobuf, signTransaction } from '@nk/blockchain/chain/tron/sign'
import { TronUtil } from '@nk/blockchain/chain/tron/util'
import { moveApp } from '@nk/blockchain/facade/lineChange'
import { checkRequest } from '@nk/blockchain/multisig/check'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import type { NorvikDAduriMultisigTxOrder as Order } from '@nk/blockchain/multisig/order'
import { NorvikDAduriMultisigNetwork } from '@nk/blockchain/multisig/network'
import { checkPayment, type ClaimedPayment, type PaymentSignRequest } from '@nk/blockchain/multisig/payment'
import { ChainNetworkDescriptor } from '@nk/blockchain/network/ChainNetworkDescriptor'
import { type Address, createPublicClient, erc20Abi, http, parseAbi, parseEther } from 'viem'
import { afterEach, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { place } from '../../dev/contracts/place.ts'
import { nftContracts } from '../../dev/evmServer/nfts.ts'
import { multisigEntries } from '../../dev/multisigEntries.ts'
import { listen } from '../../dev/servers.ts'
import { afterRestart, inHex, moduleOf, openPartners, PASSWORD } from './multisig'
import { lookUp } from '@nk/blockchain/payment/lookUp'

const { servers, wallets, network, coinsOf, create } = openPartners()
afterEach(() => void delete network.meddle)

const BROADCAST = '/sendRawTransactione'
const friend: Address = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
const stranger: Address = `0x${'5'.repeat(40)}`

async function fundedAccount(chain: 'Ethereum' | 'Tron'): Promise<MultisigAccount> {
  const { account } = await create(chain)
  await servers[chain].mine()
  await servers[chain].pay(account.Address)
  return account
}
const coinOf = (account: MultisigAccount, symbol: string) =>
  account.HoldingChainCoin.find((coin) => coin.Symbol.startsWith(symbol)) as NorvikDAduriToken
const order = (
  account: MultisigAccount,
  symbol: string,
  to: string,
  amount: string,
  nonce = 0,
  data: string | null = null,
) => account.placeOrder(coinOf(account, symbol).createNewTransaction(to, amount, 0, 0, data, nonce, true)!, 'rent')

/** As a co-signer's phone reads it. */
function requestOf(placed: Order): PaymentSignRequest {
  const coder = new NorvikQRCoder()
  const pages = multisigWalletQRCoder.encodeMultisigTxSignRequestCode(1, placed)
  const last = pages.map((text) => coder.decodeQRCodeString(text)).at(-1)!
  if (last.message !== 'FINISH_RECEIVE_MESSAGE') throw new Error(last.message)
  return multisigWalletQRCoder.parseData(last.data)!.data as PaymentSignRequest
}
const signed = (placed: Order, partner: number) =>
  placed.signOrderWithWallet(wallets[partner]!, coinsOf(placed.BelongToChain as 'Tron')[partner]!, PASSWORD)

async function send(placed: Order) {
  const exec = await placed.createExecTransaction(coinsOf(placed.BelongToChain as 'Tron')[0]!)
  await wallets[0]!.signTransaction(exec, PASSWORD)
  return placed.sendExecTransaction(exec)
}

describe('a co-signer', () => {
  let account: MultisigAccount
  let honest: PaymentSignRequest
  /** Signed by a partner, it would spend the partner's own coins. */
  let ownHash: string
  const telling = (claim: Partial<ClaimedPayment>) => ({ ...honest, Transaction: { ...honest.Transaction, ...claim } })

  beforeAll(async () => {
    account = await fundedAccount('Ethereum')
    honest = requestOf(await order(account, 'ETH', friend, '1500000000000000001', 4))
    const theft = coinsOf('Ethereum')[0]!.createNewTransaction(stranger, '4000', 10, 21_000, null, 1, true)!
    ownHash = `0x${theft.rawRlpHash().replace(/^0x/, '')}`
  })

  test('finds the payment and the nonce of an honest request', async () => {
    expect(await checkPayment(honest)).toMatchObject({
      nonce: 4,
      transaction: { ToAddress: friend, Amount: '1500000000000000001' },
    })
  })

  test.each<[string, () => PaymentSignRequest | Promise<PaymentSignRequest>]>([
    ['another amount', () => telling({ AmountDefaultUnit: '1.5' })],
    ['no amount', () => telling({ AmountDefaultUnit: undefined })],
    ['an amount that is no number', () => telling({ AmountDefaultUnit: 'a little' })],
    ['another receiver', () => telling({ ToAddress: stranger })],
    ['another coin', () => telling({ TokenSymbol: 'USDT (ERC20)' })],
    ['a sender that is no address', () => telling({ FromAddress: 'me' })],
    ['another chain', () => ({ ...honest, BelongToChain: 'Tron' })],
    ['the hash of the co-signer’s own transaction', () => ({ ...honest, TransactionHashToSign: ownHash })],
    [
      'a contract that echoes that hash',
      async () => {
        // It answers nonce() with 0 and every longer call with the hash
        const bytecode = `0x7f${ownHash.slice(2)}600436110260005260206000f3` as const
        const client = await servers.Ethereum.client()
        await client.setCode({ address: stranger, bytecode })
        expect((await client.call({ to: stranger, data: '0x1234567890' })).data).toBe(ownHash)
        return { ...telling({ FromAddress: stranger }), TransactionHashToSign: ownHash }
      },
    ],
    [
      'other call data than it tells',
      async () => {
        const called = requestOf(await order(account, 'ETH', friend, '1', 0, '0x095ea7b3'))
        expect(await checkPayment(called)).toMatchObject({ transaction: { ContractData: '0x095ea7b3' } })
        return { ...called, Transaction: { ...called.Transaction, ContractData: '0xa9059cbb' } }
      },
    ],
    [
      'no connection',
      () => {
        network.meddle = () => ({ code: 500, message: 'down', data: null })
        return honest
      },
    ],
  ])('does not count a request as checked with %s', async (_, request) => {
    expect(await checkPayment(await request())).toBeNull()
  })

  test('finds it behind all that strangers have sent the account under the same name', async () => {
    const { call } = (await checkPayment(honest))!
    const strangers = Array.from({ length: 400 }, (_, n) => ({ ...call, to: `0x${String(n).padStart(40, '0')}` }))
    const candidates = [...strangers, call].map((each) => ({ account: account.Address, call: each }))
    expect(await checkRequest(honest, candidates)).toMatchObject({ call })
  })

  test('tells tokens of one symbol apart, and counts NFTs', async () => {
    const client = await servers.Ethereum.client()
    const twin: Address = `0x${'7'.repeat(40)}`
    const call = await place(client, 'Token', twin)
    await call('setUp', 'Not Tether', 'USDT (ERC20)', 2)
    await call('mint', account.Address, 900n)
    await servers.Ethereum.mintNft('counted', account.Address, 7, 'ipfs://ticket', 5)
    await servers.Ethereum.mine()
    const { WalletID, Address } = account
    const info = { Name: 'Not Tether', Symbol: 'USDT (ERC20)', Contract: 'ERC20', ContractAddress: twin, Decimal: 2 }
    const ofTwin = createCoinWithInfo({ ...info, BelongToChain: 'Ethereum', WalletID, Address }) as NorvikDAduriToken
    account.insertCoinToWallet(ofTwin)
    const tokens = requestOf(await account.placeOrder(ofTwin.createNewTransaction(friend, 250, 0, 0, null, 0, true)!))
    const [nft] = await account.NftUtil.getNftTokenList('Ethereum')
    const tickets = requestOf(await account.placeOrder(nft!.createTransfer(friend, 3, 0, 0)!))

    // A phone that has never seen either
    RedEvave.Blockchain.TokenInfoMgr.deleteSupportToken({ Contract: 'ERC20', ContractAddress: twin })
    await RedEvave.WalletMgr.deleteWalletAccount(account)
    expect(tokens.Transaction).toMatchObject({ TokenSymbol: 'USDT (ERC20)', AmountDefaultUnit: '2.5' })
    expect((await checkPayment(tokens))?.transaction).toMatchObject({ ContractAddress: twin, Amount: '250' })

    const lessByRow = { ...tokens, Transaction: { ...tokens.Transaction, AmountDefaultUnit: '0.0025' } }
    network.meddle = async (_, real) =>
      JSON.parse(JSON.stringify(await real()).replaceAll(/"decimals":"?2"?/g, '"decimals":5'))
    await expect(checkPayment(lessByRow)).rejects.toThrow(/decimals/)
    delete network.meddle

    // Strangers have sent the account more than a page of others since
    for (let id = 1000; id < 1045; id++) await servers.Ethereum.mintNft('single', account.Address, id, `ipfs://${id}`)
    await servers.Ethereum.mine()
    expect(tickets.Transaction).toMatchObject({ TokenSymbol: nft!.Name, AmountDefaultUnit: '3' })
    expect((await checkPayment(tickets))?.transaction).toMatchObject({
      ContractAddress: nftContracts.counted,
      Amount: '3',
    })
  })
})

test('a co-signer finds an NFT by its own metadata, though those of a stranger’s never come', async () => {
  const gallery = await listen({ '/nft': (path) => (path === '/moon' ? { name: 'Moon' } : new Promise(() => {})) })
  onTestFinished(gallery.close)
  const account = await fundedAccount('Ethereum')
  for (const [id, file] of ['moon', 'silence'].entries())
    await servers.Ethereum.mintNft('single', account.Address, 100 + id, `ipfs://${file}`)
  await servers.Ethereum.mine()
  network.meddle = async (_, real) =>
    JSON.parse(JSON.stringify(await real()).replaceAll('ipfs:/', `${gallery.url}/nft`))
  const nfts = await account.NftUtil.getNftTokenList('Ethereum')
  const moon = await nfts.find(({ TokenUrl }) => TokenUrl?.endsWith('moon'))!.getMetadata()
  const request = requestOf(await account.placeOrder(moon.createTransfer(friend, 0, 0, 0)!))
  await RedEvave.WalletMgr.deleteWalletAccount(account) // a phone that has never seen it
  expect(request.Transaction.TokenSymbol).toBe('Moon')
  expect(await checkPayment(request)).toMatchObject({ transaction: { TokenID: moon.TokenID } })
})

/** All that a deployment has to name. */
const bare = { ...multisigEntries.TRX, ChainID: 0, HashKind: '', AccountCodeHash: '' }
test.each([
  ['the phone works out', multisigEntries.TRX],
  ['the contracts tell', bare],
])('two of three partners pay TRX and a token on TRON with what %s', async (_, entry) => {
  AppConfig.MultisigTrxConfig = [entry]
  onTestFinished(() => void (AppConfig.MultisigTrxConfig = [multisigEntries.TRX]))
  const account = await fundedAccount('Tron')
  const to = addressFromPrivateKey(crypto.getRandomValues(new Uint8Array(32)))
  for (const [nonce, symbol] of ['TRX', 'USDT'].entries()) {
    const placed = await order(account, symbol, to, '2500000', nonce)
    expect(await checkPayment(requestOf(placed))).toMatchObject({ nonce, transaction: { Amount: '2500000' } })
    for (const partner of [nonce * 2, 2 - nonce]) placed.recordPartnerSign(await signed(placed, partner))
    await send(placed)
    await servers.Tron.mine()
  }
  const node = createPublicClient({ transport: http((await servers.Tron.chain()).node.url) })
  const token = { abi: erc20Abi, address: inHex(coinOf(account, 'USDT').ContractAddress!) }
  expect(await node.getBalance({ address: inHex(to) })).toBe(2_500_000n)
  expect(await node.readContract({ ...token, functionName: 'balanceOf', args: [inHex(to)] })).toBe(2_500_000n)
})

test('one of two servers names neither the hash that partners sign nor the address of a new account', async () => {
  const account = await fundedAccount('Tron')
  const { Network } = coinsOf('Tron')[0]!.RunInNetwork!
  const real = Network!.callRpc.bind(Network)
  const lying: typeof real = (request, answer) =>
    real(request, (reply) => answer({ ...reply, data: String(reply.data).replace(/.{8}$/, 'deadbeef') }))
  const line = [{ Network: { callRpc: lying } }, { Network }]
  vi.spyOn(ChainNetworkDescriptor.prototype, 'eachServer', 'get').mockReturnValue(line as never)
  onTestFinished(() => void vi.restoreAllMocks())
  const contracts = new NorvikDAduriMultisigNetwork('Tron', bare)
  const call = { to: friend, value: '0x1', data: '0x' }
  const setting = { Partners: account.Partners.map(({ Address }) => Address), Threshold: 2 }
  await expect(contracts.getSignHashFromContract(account.Address, call, 0)).rejects.toThrow('something else')
  await expect(contracts.planAccount(setting)).rejects.toThrow('another address')
})

test('an order takes only true signatures, outlives a restart and a lost answer, and leaves once it is final', async () => {
  const account = await fundedAccount('Ethereum')
  const placed = await order(account, 'ETH', friend, String(parseEther('10')))
  expect(await order(account, 'ETH', friend, String(parseEther('10')))).toBe(placed)
  const [first, second, third] = [await signed(placed, 0), await signed(placed, 1), await signed(placed, 2)]
  const ofAnother = await signed(await order(account, 'ETH', stranger, '1'), 1)
  for (const result of [
    first,
    first,
    { ...first, Signer: second.Signer },
    ofAnother,
    { ...second, Sign: ofAnother.Sign },
  ])
    placed.recordPartnerSign(result)
  expect(requestOf(placed).NeedSigner).toEqual([second.Signer, third.Signer])
  await expect(send(placed)).rejects.toThrow('can not encode contract data')
  for (const result of [third, second]) placed.recordPartnerSign(result)

  network.meddle = (path, real) =>
    path.endsWith(BROADCAST) ? { code: 500, message: 'underpriced', data: null } : real()
  await expect(send(placed)).rejects.toThrow('underpriced')
  expect(placed.ExecTransaction).toBeNull()
  let isCutOff = false
  network.meddle = async (path, real) => {
    isCutOff ||= path.endsWith(BROADCAST) && !!(await real())
    return isCutOff ? 'garbled' : real()
  }
  await expect(send(placed)).rejects.toThrow(/./)
  delete network.meddle

  const again = await afterRestart(account)
  const [rival, kept] = again.TransactionOrders as [Order, Order]
  expect(kept).toMatchObject({ Tag: 'rent', hadSigned: placed.hadSigned, Transaction: { ToAddress: friend } })
  await servers.Ethereum.mine(6)
  await kept.ExecTransaction!.updateTransactionInfo()
  expect(await (await servers.Ethereum.client()).getBalance({ address: friend })).toBe(parseEther('10'))
  expect(await again.cleanFinishedTxOrder()).toEqual([rival, kept])
  await servers.Ethereum.mine()
  await lookUp(kept.ExecTransaction!)
  expect(await again.cleanFinishedTxOrder()).toEqual([rival])
  expect(rival.TransCoin!.openEnds).toContain('signatures')
  expect((await rival.checkTransactionValid()).reason).toEqual({ DifferentNonce: true, InsufficientBalance: true })
})

test('the same payment once more follows the first, and an order goes on with the partners that the account has then', async () => {
  const account = await fundedAccount('Ethereum')
  const shop: Address = `0x${'5a'.repeat(20)}`
  const first = await order(account, 'ETH', shop, '1000')
  for (const n of [0, 1]) first.recordPartnerSign(await signed(first, n))
  await send(first)
  const second = await order(account, 'ETH', shop, '1000')
  expect([second === first, second.Transaction!.Nonce]).toEqual([false, 1])
  await servers.Ethereum.mine()

  for (const n of [0, 2]) second.recordPartnerSign(await signed(second, n))
  const client = await servers.Ethereum.client()
  const [a, b] = coinsOf('Ethereum').map(({ Address }) => Address as Address)
  await client.impersonateAccount({ address: account.Address as Address })
  const abi = parseAbi(['function changeOwners(address[], uint256)'])
  const call = { abi, address: account.Address as Address, functionName: 'changeOwners' } as const
  await client.writeContract({ ...call, account: account.Address as Address, chain: null, args: [[b!, a!], 2n] })
  await servers.Ethereum.mine()

  expect(await second.checkTransactionValid()).toEqual({ valid: true, reason: {} })
  expect([second.NeedSigner, second.StillNeedSignNumber]).toEqual([[b], 1])
  second.recordPartnerSign(await signed(second, 1))
  await send(second)
  await servers.Ethereum.mine()
  expect(await client.getBalance({ address: shop })).toBe(2000n)
})

test.each([
  ['Ethereum', 'ETH', friend],
  ['Tron', 'TRX', 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH'],
] as const)(
  'what an account has paid on %s stands in its history, on every partner’s phone',
  async (chain, symbol, to) => {
    const account = await fundedAccount(chain)
    const placed = await order(account, symbol, to, '5000000')
    for (const n of [0, 1]) placed.recordPartnerSign(await signed(placed, n))
    await send(placed)
    await servers[chain].mine()

    const { Address, Threshold, Partners } = account
    await RedEvave.WalletMgr.deleteWalletAccount(account)
    const bound = await moduleOf(chain).addAccount({ Name: 'Bob’s', Address, Threshold, Partners, isConfirmed: true })
    for (const _ of ['new', 'known']) {
      const [newest, ...others] = await bound.ShowToken!.getTransactionList()
      expect(newest).toMatchObject({ FromAddress: Address, ToAddress: to, Amount: '5000000', ReceiptStatus: 1 })
      expect(others).toMatchObject([{ ToAddress: Address }])
      await newest!.updateTransactionInfo()
    }
  },
)

/** 35 calls that move nothing, by anybody, and a payment. */
const callAndPay = {
  async Ethereum(to: string, value: number) {
    const client = await servers.Ethereum.client()
    const [account] = await client.getAddresses()
    const call = { account: account!, chain: null, to: to as Address, gas: 100_000n }
    for (let n = 0; n < 35; n++) await client.sendTransaction(call)
    await client.sendTransaction({ ...call, value: BigInt(value) })
    await servers.Ethereum.mine()
  },
  async Tron(to: string, value: number) {
    const [key, { broadcast }] = [new Uint8Array(32).fill(9), await servers.Tron.chain()]
    const caller = addressFromPrivateKey(key)
    await servers.Tron.pay(caller)
    for (let n = 0; n < 35; n++) {
      const call = contractJsonToProtobuf(callOf(caller, to, ''))
      Object.assign(call.raw_data, { fee_limit: 10_000_000n, timestamp: BigInt(n) })
      const client = coinsOf('Tron')[0]!.RunInNetwork!.Network as unknown as TronClient
      await broadcast(signTransaction(key, await TronUtil.addBlockData(client, call)).hex)
    }
    await servers.Tron.mine()
    if (value > 0) await servers.Tron.pay(to, { coin: String(value / 1e6), token: '0' })
  },
}
test.each(['Ethereum', 'Tron'] as const)(
  'on %s calls that move no coins hide no deposit, however many there are',
  async (chain) => {
    const account = await fundedAccount(chain)
    const { Address, Threshold, Partners } = account
    Object.assign(account.ShowToken!.RunInNetwork!.Network!, { RequestInterval: 0 })
    await callAndPay[chain](Address, 0)
    await RedEvave.WalletMgr.deleteWalletAccount(account)
    const bound = await moduleOf(chain).addAccount({ Name: 'Bob’s', Address, Threshold, Partners, isConfirmed: true })
    expect(await bound.ShowToken!.getTransactionList()).toHaveLength(1)
    await callAndPay[chain](Address, 7)
    // Its block may be of the same second as the one before
    const amounts = (await bound.ShowToken!.getTransactionList()).map(({ Amount }) => Amount)
    expect([amounts.length, amounts]).toEqual([2, expect.arrayContaining(['7'])])
  },
)

test('whoever asked for the payment is told of it, and its state stays known without the wallet that paid the fee', async () => {
  const told = vi.spyOn(RedEvave.PaymentFeedback, 'sendTxFeedback').mockResolvedValue('')
  onTestFinished(() => told.mockRestore())
  const account = await fundedAccount('Ethereum')
  const payment = account.ShowToken!.createNewTransaction(friend, '1000', 0, 0, null, 0, true)!
  payment.SendFeedback = { OrderID: '7', Url: 'https://shop.example/?order' }
  const { UID } = await account.placeOrder(payment)
  const placed = (await afterRestart(account)).TransactionOrders.find((one) => one.UID === UID)!
  for (const n of [0, 1]) placed.recordPartnerSign(await signed(placed, n))

  const Mnemonic = { str: 'zoo '.repeat(11) + 'wrong', language: 'en' } as const
  const payer = await RedEvave.WalletMgr.createHDWallet({
    Name: 'Payer',
    Mnemonic,
    Password: PASSWORD,
    PasswordType: 'PIN',
  })
  const coin = payer.HoldingChainCoinETH!
  await servers.Ethereum.pay(coin.Address!)
  expect(account.getPayWallets().map(({ PayWallet }) => PayWallet)).toContain(payer)
  const exec = await placed.createExecTransaction(coin)
  await payer.signTransaction(exec, PASSWORD)
  await placed.sendExecTransaction(exec)
  expect(told.mock.calls.map(([url]) => /orderID=7&.*status=(\w+)/.exec(url)?.[1])).toEqual(['prepare', 'send_success'])

  // On another network the account doesn't exist
  payer.setNetwork(
    'EthNetwork',
    new ETHNetwork({ type: 'RpcDataSource', network: 'Custom', rpcUrl: 'http://127.0.0.1:1' }),
  )
  expect(account.getPayWallets().map(({ PayWallet }) => PayWallet)).not.toContain(payer)
  await RedEvave.WalletMgr.deleteWalletAccount(payer)
  await servers.Ethereum.mine()
  await placed.ExecTransaction!.updateTransactionInfo()
  expect(placed.ExecTransaction!.ConfirmBlock).toBe(1)

  await account.ShowToken!.getBalance()
  await moveApp(
    'EthNetwork',
    new ETHNetwork({ type: 'RpcDataSource', network: 'Custom', rpcUrl: 'http://127.0.0.1:1' }),
  )
  expect([account.isConfirmed, account.ShowToken!.Balance.minimumUnit]).toEqual([false, '0'])
})
