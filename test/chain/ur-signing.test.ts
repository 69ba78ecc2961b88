import { randomUUID } from 'node:crypto'
import { UR, UREncoder } from '@ngraveio/bc-ur'
import {
  type Address,
  encodeFunctionData,
  erc20Abi,
  type Hex,
  maxUint256,
  parseAbi,
  parseGwei,
  serializeTransaction,
  toRlp,
} from 'viem'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { callInWords } from '@app/base/ui/callInWords'
import { shortAddress } from '@app/base/ui/figures'
import { RedEvave } from '@core/globals'
import { OfflineWalletModule, type UREncoder as Encoder, type URRequest } from '@coldwallet/ur/offlineWallet'
import { DUDWallet } from '@nk/blockchain/card/DUDWallet'
import { tokenInfos } from '@nk/blockchain/chain/ethereum/tokenInfos'
import { HDNodeForToken } from '@nk/blockchain/chain/keys'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { evmServer } from '../../dev/evmServer/index.ts'
import { PAYEE, signRequestParts } from '../../dev/urWallet.ts'
import { bindCard, type CardPhone, openCards, readWallet } from '../cards'
import { readAccount, readSignature, watchCode } from '../peers/externalWallet'
import { addressOfCard, issuedCard } from '../peers/keyCard'
import { PASSWORD, WORDS } from '../wallet'
import { everyChain } from '../world'

const usdt = tokenInfos.ERC20.USDT.ContractAddress as Address
const transfer = encodeFunctionData({ abi: erc20Abi, functionName: 'transfer', args: [PAYEE, 12_500_000n] })
const approve = encodeFunctionData({ abi: erc20Abi, functionName: 'approve', args: [PAYEE, 7n] })
const legacy = { chainId: 1, gas: 90_000n, gasPrice: parseGwei('20') }
const feeMarket = { chainId: 1, gas: 90_000n, maxFeePerGas: parseGwei('30'), maxPriorityFeePerGas: 1n }
const payment = serializeTransaction({ ...feeMarket, to: PAYEE, value: 5n })

let phone: CardPhone
let wallet: HDWallet
let from: Address

beforeEach(async () => {
  phone = await openCards()
  wallet = await RedEvave.WalletMgr.createHDWallet({
    Name: 'Savings',
    Mnemonic: { str: WORDS, language: 'en' },
    Password: PASSWORD,
    PasswordType: HDWallet.tPasswordType.PIN,
    isImported: true,
  })
  from = wallet.HoldingChainCoinETH!.Address as Address
})

const watch = (encoder: Encoder | null) => watchCode(() => encoder!.nextPart())

/** What the scanner makes of the parts: all but the last leave it waiting. */
async function scan(parts: readonly string[]): Promise<URRequest | undefined> {
  const results = []
  for (const part of parts) results.push(await OfflineWalletModule.decoderScanData(part.toUpperCase()))
  expect(results.findIndex(({ isFinish }) => isFinish)).toBe(parts.length - 1)
  return results.at(-1)!.data
}
const requestFor = async (...asked: Parameters<typeof signRequestParts>) =>
  (await scan(await signRequestParts(...asked)))!

async function openChain() {
  const evm = evmServer()
  onTestFinished(evm.close)
  const client = await evm.client()
  async function mine(signed: Hex) {
    const hash = await client.sendRawTransaction({ serializedTransaction: signed })
    await evm.mine()
    return client.getTransactionReceipt({ hash })
  }
  return { evm, client, mine }
}

test('an external wallet reads the account, and a node takes each kind of transaction that the phone signs', async () => {
  const { evm, client, mine } = await openChain()
  expect(await OfflineWalletModule.bindOfflineHDWallet(wallet, 'wrong')).toBeNull()
  const account = readAccount(await watch(await OfflineWalletModule.bindOfflineHDWallet(wallet, PASSWORD)))
  expect(account).toMatchObject({ type: 'crypto-hdkey', name: 'Savings', path: "44'/60'/0'/0/*", address: from })
  await evm.pay(from, { coin: '2', token: '50' })

  const coin = { ToAddress: PAYEE, Amount: '5', TxContractType: 'NONE', GasLimit: '90000' }
  const cases = [
    [
      { ...legacy, to: PAYEE, value: 5n },
      { ...coin, Type: 0, MaxFeePerGas: '20000000000' },
    ],
    [
      { ...legacy, to: PAYEE, value: 5n, accessList: [{ address: usdt, storageKeys: [] }] },
      { ...coin, Type: 1 },
    ],
    [
      { ...feeMarket, to: PAYEE, value: 5n },
      { ...coin, Type: 2, MaxFeePerGas: '30000000000' },
    ],
    [
      { ...feeMarket, to: usdt, data: transfer },
      { ToAddress: PAYEE, Amount: '12500000', ContractAddress: usdt },
    ],
    [
      { ...feeMarket, to: usdt, data: approve },
      { ToAddress: usdt, Amount: '0', TxContractType: 'UNDECODE', TxData: approve },
    ],
  ] as const
  for (const [nonce, [transaction, shown]] of cases.entries()) {
    const [unsigned, id] = [serializeTransaction({ ...transaction, nonce }), randomUUID()]
    const isTyped = nonce > 0
    const parts = await signRequestParts(account.address, unsigned, { dataType: isTyped ? 4 : 1, id, partSize: 40 })
    const request = (await scan(parts.toReversed()))!
    expect(request).toMatchObject(shown)
    const { token } = OfflineWalletModule.tokenWithURCode(request)
    expect(token!.isGasToken).toBe(!('ContractAddress' in shown))

    const code = await OfflineWalletModule.signTransaction(wallet, token!, request, PASSWORD)
    const answer = readSignature(await watch(code), unsigned)
    expect(answer).toMatchObject({ type: 'eth-signature', requestId: id.replaceAll('-', '') })
    expect(isTyped ? [0n, 1n] : [37n, 38n]).toContain(answer.v)
    expect(await mine(answer.signed)).toMatchObject({ from, status: 'success' })
  }
  const tokens = await client.readContract({ address: usdt, abi: erc20Abi, functionName: 'balanceOf', args: [PAYEE] })
  expect([await client.getBalance({ address: PAYEE }), tokens]).toEqual([15n, 12_500_000n])
})

test('it also signs for the further accounts that the external wallet has derived, and for no others', async () => {
  const { evm, mine } = await openChain()
  const code = await watch(await OfflineWalletModule.bindOfflineHDWallet(wallet, PASSWORD))
  const { address } = readAccount(code, 3)
  await evm.pay(address)
  const sign = async (index: number, unsigned: Hex) => {
    const request = await requestFor(address, unsigned, { index })
    const shown = OfflineWalletModule.tokenWithURCode(request)
    expect(shown).toMatchObject({ wallet, token: { isGasToken: true, Address: address } })
    return watch(await OfflineWalletModule.signTransaction(wallet, shown.token!, request, PASSWORD))
  }
  expect(await mine(readSignature(await sign(3, payment), payment).signed)).toMatchObject({ from: address })
  await expect(sign(2, payment)).rejects.toThrow('key')
  const tokens = await requestFor(address, serializeTransaction({ ...feeMarket, to: usdt, data: transfer }), {
    index: 3,
  })
  expect(OfflineWalletModule.tokenWithURCode(tokens).token).toMatchObject({ Address: address, Decimal: 6 })
  expect(wallet.HoldingChainCoin.map(({ Address }) => Address)).not.toContain(address)
})

test('a card does the same, for its own address alone', async () => {
  const { evm, mine } = await openChain()
  const card = issuedCard(phone.server)
  const [bound, core] = [await bindCard(phone, card), await readWallet(phone, card)]
  expect(await OfflineWalletModule.bindOfflineDUDWallet(wallet, core)).toBeNull()
  const { address } = readAccount(await watch(await OfflineWalletModule.bindOfflineDUDWallet(bound, core)))
  expect(address).toBe(addressOfCard(card))
  await evm.pay(address)

  const request = await requestFor(address, payment)
  expect(OfflineWalletModule.tokenWithURCode(request).wallet).toBe(bound)
  const { hdNode } = (await DUDWallet.mainTokenFromCardCoreData(core, 'Ethereum'))!
  const { signed } = readSignature(await watch(await OfflineWalletModule.signDUDTransaction(request, hdNode)), payment)
  expect(await mine(signed)).toMatchObject({ from: address, status: 'success' })
  await expect(OfflineWalletModule.signDUDTransaction(await requestFor(from, payment), hdNode)).rejects.toThrow('key')
})

test('it signs on each chain of the build, also where the card lists no coin', async () => {
  phone = await openCards(everyChain())
  const card = issuedCard(phone.server)
  const [bound, core] = [await bindCard(phone, card), await readWallet(phone, card)]
  const code = await watch(await OfflineWalletModule.bindOfflineDUDWallet(bound, core))
  for (const index of [0, 2]) {
    const { address } = readAccount(code, index)
    const unsigned = serializeTransaction({ ...feeMarket, chainId: 56, to: PAYEE, value: 5n })
    const request = await requestFor(address, unsigned, { index })
    const { wallet: holder, token } = OfflineWalletModule.tokenWithURCode(request)
    expect([holder?.UID, token?.Symbol, token?.Address]).toEqual([bound.UID, 'BNB(BEP20)', address])
    const key = HDNodeForToken(DUDWallet.seedOfCard(core), token!)!
    readSignature(await watch(await OfflineWalletModule.signDUDTransaction(request, key)), unsigned)
  }
})

test('a wrong password signs nothing', async () => {
  const signing = OfflineWalletModule.signTransaction(
    wallet,
    wallet.HoldingChainCoinETH!,
    await requestFor(from, payment),
    'wrong',
  )
  await expect(signing).rejects.toThrow('Wrong wallet password')
})

test('what is shown comes from the bytes to sign', async () => {
  const elsewhere = await requestFor(from, serializeTransaction({ ...feeMarket, chainId: 56, to: PAYEE }), {
    chainId: 1,
  })
  expect(elsewhere.chainId).toBe(56)
  expect(OfflineWalletModule.tokenWithURCode(elsewhere)).toEqual({ wallet: null, token: null })

  const withCoins = serializeTransaction({ ...feeMarket, to: usdt, data: transfer, value: 9n })
  expect(await requestFor(from, withCoins)).toMatchObject({
    TxContractType: 'UNDECODE',
    ToAddress: usdt,
    Amount: '9',
    TxData: transfer,
  })
  const withMore = serializeTransaction({ ...feeMarket, to: usdt, data: `${transfer}00` }) // the token pays all the same
  expect(await requestFor(from, withMore)).toMatchObject({
    TxContractType: 'TRANSFER',
    ToAddress: PAYEE,
    Amount: '12500000',
  })
})

const collection = `0x${'ab'.repeat(20)}` as const
const allNfts = parseAbi(['function setApprovalForAll(address operator, bool approved)'])
const call = (functionName: 'approve' | 'transfer', units: bigint) =>
  encodeFunctionData({ abi: erc20Abi, functionName, args: [PAYEE, units] })
test.each([
  ['lets somebody take all', usdt, call('approve', maxUint256), 'may then take all USDT (ERC20) from'],
  ['lets somebody take some', usdt, call('approve', 7_500_000n), 'may then take 7.5 USDT (ERC20) from'],
  ['lets somebody take all, with a byte behind it,', usdt, `${call('approve', maxUint256)}00`, 'take all USDT (ERC20)'],
  ['lets nobody take any more', usdt, call('approve', 0n), null],
  [
    'lets somebody take a collection of NFTs',
    collection,
    encodeFunctionData({ abi: allNfts, args: [PAYEE, true] }),
    `take all ${shortAddress(collection)} from`,
  ],
  ['pays', usdt, transfer, 'pays 12.5 USDT (ERC20) to'],
  ['pays a token without decimals that the app knows', collection, transfer, null],
] as const)('a call that %s reads so', async (_, to, data, words) => {
  const { ToAddress, TxData } = await requestFor(from, serializeTransaction({ ...feeMarket, to, value: 1n, data }))
  const read = callInWords(wallet.HoldingChainCoinETH!, ToAddress, TxData)
  expect(read).toEqual(words && [expect.stringContaining(words), PAYEE.toLowerCase()])
})

test('a request for anything but a transaction of one chain is refused', async () => {
  const cases = [
    ['typed data', '0x7b7d', 2],
    ['a message that holds a transaction', payment, 3],
    ['a transaction for every chain', serializeTransaction({ ...legacy, chainId: undefined, to: PAYEE }), 1],
    ['chain 0', toRlp(['0x', '0x01', '0x5208', PAYEE, '0x', '0x', '0x', '0x', '0x']), 1],
    ['a type that is not known', `0x04${payment.slice(4)}`, 4],
    ['bytes behind the transaction', `${payment}00`, 4],
    ['a typed transaction that claims the older form', payment, 1],
  ] as const
  for (const [name, bytes, dataType] of cases) {
    const request = await requestFor(from, bytes, { dataType })
    expect(request.tx, name).toBeUndefined()
    const signing = OfflineWalletModule.signTransaction(wallet, wallet.HoldingChainCoinETH!, request, PASSWORD)
    await expect(signing, name).rejects.toThrow('no transaction')
  }
})

test('damaged, foreign and abandoned codes do not stand in the way of the next request', async () => {
  const [whole] = await signRequestParts(from, payment)
  const bad = [
    whole!.slice(0, -2) + (whole!.endsWith('ae') ? 'ad' : 'ae'), // its checksum is random, as its id is
    'ur:eth-sign-request/1-999999999/lpadae',
    new UREncoder(new UR(Buffer.from([0xa0]), 'eth-sign-request')).nextPart(),
    (await OfflineWalletModule.bindOfflineHDWallet(wallet, PASSWORD))!.nextPart(),
  ]
  for (const part of bad) expect(await scan([part]), part).toBeUndefined()

  const [abandoned] = await signRequestParts(PAYEE, payment, { partSize: 40 })
  expect(await OfflineWalletModule.decoderScanData(abandoned!)).toEqual({ isFinish: false })
  expect(await requestFor(from, payment, { partSize: 40 })).toMatchObject({ fromAddress: from, Amount: '5' })
})
