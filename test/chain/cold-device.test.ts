import { erc20Abi, type Address } from 'viem'
import { beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { WalletToBind } from '@coldwallet/qr/bind'
import { codeVersionOf, csWalletQRCoder } from '@coldwallet/qr/cold'
import { NorvikQRCoder } from '@coldwallet/qr/coder'
import { AppConfig, RedEvave } from '@core/globals'
import type { OmniToken } from '@nk/blockchain/chain/bitcoin/coin/OmniToken'
import type { FixedFeeCoin } from '@nk/blockchain/chain/account/AccountCoin'
import { BRC721Token } from '@nk/blockchain/chain/binanceBSC/index'
import { standIn } from '@nk/blockchain/chain/dovUruv/okuStandIn'
import { ERC721Token } from '@nk/blockchain/chain/ethereum/index'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { MoneroXMR } from '@nk/blockchain/chain/monero/coin/MoneroXMR'
import { fetchDecoys } from '@nk/blockchain/chain/monero/coin/TransactionXMR'
import { toMixinUtxo } from '@nk/blockchain/chain/monero/MoneroUTXO'
import type { RippleXRP } from '@nk/blockchain/chain/ripple/coin/RippleXRP'
import type { CrystalBTC } from '@nk/blockchain/chain/utxo/Crystal'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction, SignedAnswer } from '@nk/blockchain/coin/BlockchainTransaction'
import { isNamed } from '@nk/blockchain/coin/blockchainCoinTools'
import type { CSWallet } from '@nk/blockchain/wallet/CSWallet'
import { platform } from '@platform'
import type { OKUSignature } from '../../src/platform/okuSignature'
import { evmServer } from '../../dev/evmServer/index.ts'
import { nftContracts } from '../../dev/evmServer/nfts.ts'
import { moneroServer } from '../../dev/moneroServer/index.ts'
import { listen } from '../../dev/servers.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { utxoServer } from '../../dev/utxoServer/index.ts'
import { startNode } from '../../dev/utxoServer/node.ts'
import { okuServer } from '../../dev/utxoServer/oku.ts'
import { apartDecoys } from '../apartDecoys'
import { coldDevice, type Request } from '../peers/coldDevice'
import type { FurtherRequest } from '../peers/further/request'
import { type FurtherCoin, furtherDevice, type FurtherDevice } from '../peers/furtherDevice'
import { scan } from '../scan'
import { send } from '../send'
import { WORDS } from '../wallet'
import { everyChain, openWorld } from '../world'
import { furtherLedgers } from './furtherLedgers'
import { openAccount } from './openAccount'

vi.stubGlobal('WebSocket', WebSocket)
const [evm, tron, oku] = [evmServer(), tronServer(), okuServer()]
const [further, monero] = [furtherLedgers(), moneroServer()]
let bitcoin: ReturnType<typeof utxoServer>

const friend = coldDevice(2, { words: 'abandon '.repeat(11) + 'about', walletID: '0friend' })
const thief = coldDevice(2, { words: WORDS }).addresses
let friends: CSWallet

async function bind(device: { bindCode(): string[] }): Promise<CSWallet> {
  const info = (await NorvikQRCoder.localizationCSWalletQRCode(scan(device.bindCode()))) as WalletToBind
  const tokenList = info.tokenList.map((row) => ({ ...row }))
  const wallet = await RedEvave.WalletMgr.importColdStorageWallet({ ...info, walletID: info.walletID!, tokenList })
  // Only public servers need the pause between requests
  for (const coin of wallet.HoldingChainCoin) Object.assign(coin.RunInNetwork!.Network!, { RequestInterval: 0 })
  return wallet
}

beforeAll(async () => {
  const node = await startNode()
  bitcoin = utxoServer({ node })
  const servers = { '/api/eth/v2': evm.handle, '/api/trx/v2': tron.handle, '/api/oku/v1': oku.handle }
  const { url, close } = await listen({
    ...bitcoin.servers,
    ...servers,
    ...further.servers,
    '/api/xmr/v1': apartDecoys(monero.handle),
  })
  await openWorld({ url, config: everyChain() })
  AppConfig.NetworkUpdateInterval = AppConfig.NorvikChainNetworkUpdateInterval = 0
  friends = await bind(friend)
  return async () => {
    close()
    await Promise.all([node.close(), evm.close(), tron.close(), further.close()])
  }
})

type Chain = keyof typeof thief
const chains: Record<Chain, { fund(address: string): Promise<unknown>; mine(): unknown; lies: Partial<Request>[] }> = {
  BTC: {
    async fund(address) {
      await bitcoin.pay(address, 40_000n)
      await bitcoin.pay(address, 50_000n)
      await bitcoin.pay(address, 50_00000000n, 31)
    },
    mine: () => bitcoin.mine(),
    lies: [{ change: thief.BTC }, { fee: '9000' }],
  },
  ETH: {
    fund: (address) => evm.pay(address),
    mine: () => evm.mine(),
    lies: [{ nonce: 99 }, { gasPrice: '900000000000' }, { nid: 56 }],
  },
  TRX: {
    fund: (address) => tron.pay(address),
    mine: () => tron.mine(),
    lies: [{ feeLimit: '900000000' }, { expiration: 2e12 }],
  },
  OKU: {
    fund: async (address) => [40_000n, 50_000n, 70_000n].map((amount) => oku.pay(address, amount)),
    mine: () => oku.mine(),
    lies: [
      { change: thief.OKU },
      { fee: '9000' },
      {
        receivers: [
          { address: friend.addresses.OKU, amount: '60000' },
          { address: thief.OKU, amount: '5000' },
        ],
      },
    ],
  },
}

const coinOf = (wallet: CSWallet, symbol: string) => wallet.HoldingChainCoin.find((coin) => coin.Symbol === symbol)!
async function balanceOf(coin: BlockChainCoin): Promise<bigint> {
  await coin.getBalance()
  return BigInt(coin.Balance.minimumUnit)
}

const request = async (transaction: BlockchainTransaction) =>
  csWalletQRCoder.encodeTransactionSignedRequest(
    codeVersionOf(transaction.BelongToWallet),
    transaction,
    await transaction.contextForSigner(),
  )
const signed = (pages: string[]) => scan(pages)!.data as SignedAnswer

const AMOUNT = 60_000n
async function payment(coin: BlockChainCoin, chain: Chain): Promise<BlockchainTransaction> {
  await Promise.all([coin.getBalance(), coin.GasToken?.getBalance()])
  const address = friend.addresses[chain]
  if (chain === 'BTC' || chain === 'OKU')
    return (coin as UtxoCoin | OmniToken).createNewTransaction([{ address, value: String(AMOUNT) }], 2)
  if (chain === 'ETH') await (coin as NorvikDAduriToken).updateNonce()
  return (coin as NorvikDAduriToken).createNewTransaction(address, String(AMOUNT), 5, chain === 'ETH' ? 100_000 : 20)!
}

/** Takes a fee also where no rate is named. */
const dearLibrary: OKUSignature = {
  ...standIn,
  selectCoins: (targets, inputs, feeRate, ...key) => standIn.selectCoins(targets, inputs, Number(feeRate) || 1, ...key),
}

const payments: [symbol: string, chain: Chain, since: number][] = [
  ['BTC', 'BTC', 1],
  ['USDT (OMNI)', 'BTC', 1],
  ['ETH', 'ETH', 1],
  ['USDT (ERC20)', 'ETH', 1],
  ['ZUL-OKU', 'OKU', 2],
  ['TRX', 'TRX', 3],
  ['USDT (TRC20)', 'TRX', 3],
]

describe.each([1, 2, 3] as const)('a device of version %i', (version) => {
  const device = coldDevice(version)
  let wallet: CSWallet
  beforeAll(async () => {
    wallet = await bind(device)
    for (const chain of new Set(payments.filter(([, , since]) => since <= version).map(([, each]) => each))) {
      await chains[chain].fund(device.addresses[chain])
      await chains[chain].mine()
    }
  })

  test.each(payments.filter(([, , since]) => since <= version))('pays %s, and only that', async (symbol, chain) => {
    const before = await balanceOf(coinOf(friends, symbol))
    const transaction = await payment(coinOf(wallet, symbol), chain)
    const pages = await request(transaction)

    const target = (address: string, amount: bigint): Partial<Request> => {
      const receivers = version === 1 && symbol === 'BTC' ? [{ address, amount: String(amount) }] : undefined
      return { to: address, amount: String(amount), receivers }
    }
    const lies = [target(thief[chain], AMOUNT), target(friend.addresses[chain], AMOUNT + 1n), ...chains[chain].lies]
    for (const lie of lies)
      expect(await transaction.takeSigned(signed(device.answer(pages, lie))), JSON.stringify(lie)).toBe(false)
    const answer = signed(device.answer(pages))
    for (const txHex of ['', 'no hex', answer.txHex.slice(0, -2), `${answer.txHex}00`])
      expect(await transaction.takeSigned({ txHex })).toBe(false)
    expect(transaction).toMatchObject({ Hash: '', RawTxData: null })

    expect(await transaction.takeSigned({ ...answer, txHash: 'ab'.repeat(32) })).toBe(true)
    expect(transaction.Hash).toContain(answer.txHash)
    await send(transaction)
    await chains[chain].mine()
    expect((await balanceOf(coinOf(friends, symbol))) - before).toBe(AMOUNT)
    const change = transaction.OutputCrystals?.find(({ Change }) => Change) as CrystalBTC | undefined
    if (change) {
      const coin = coinOf(wallet, chain === 'BTC' ? 'BTC' : symbol) as UtxoCoin
      await coin.getBalance()
      expect(coin.UnspentCrystal.find((output) => output.isSameUtxo(change))?.Satoshis).toBe(change.Satoshis)
    }
  })

  if (version > 1)
    test('pays an OKU address that was scanned in capitals', async () => {
      const coin = coinOf(wallet, 'ZUL-OKU') as UtxoCoin
      await coin.getBalance()
      const target = { address: friend.addresses.OKU.toUpperCase(), value: '1000' }
      const transaction = await coin.createNewTransaction([target], 2)
      expect(await transaction.takeSigned(signed(device.answer(await request(transaction))))).toBe(true)
      expect(transaction.ToAddress.toLowerCase()).toBe(friend.addresses.OKU)
    })

  if (version > 1)
    test('settles the fee of an OKU payment, whose form names no rate, as the phone’s own library would', async () => {
      platform.okuSignature = dearLibrary
      onTestFinished(() => void (platform.okuSignature = null))
      const coin = coinOf(wallet, 'ZUL-OKU') as UtxoCoin
      await coin.getBalance()
      const transaction = await coin.createNewTransaction([{ address: friend.addresses.OKU, value: '1000' }], 0)
      const pages = await request(transaction)
      expect(await transaction.takeSigned(signed(device.answer(pages, { feeRate: '5' })))).toBe(false)
      expect(await transaction.takeSigned(signed(device.answer(pages, { feeRate: '1' })))).toBe(true)
    })

  if (version > 1)
    test('reads a few codes for an OKU payment, however often its owner has been paid', async () => {
      for (let n = 0; n < 100; n++) oku.pay(device.addresses.OKU, 3000n)
      oku.mine()
      const coin = coinOf(wallet, 'ZUL-OKU') as UtxoCoin
      await coin.getBalance()
      const transaction = await coin.createNewTransaction([{ address: friend.addresses.OKU, value: '7000' }], 0)
      const pages = await request(transaction)
      expect(pages.length).toBeLessThan(4)
      expect(await transaction.takeSigned(signed(device.answer(pages)))).toBe(true)
    })

  if (version === 2)
    test('gets no request for TRON', async () => {
      await tron.pay(device.addresses.TRX)
      expect(await request(await payment(coinOf(wallet, 'TRX'), 'TRX'))).toEqual([])
    })

  test('gets a call of a contract only where the request has room for it', async () => {
    const call = (coinOf(wallet, 'ETH') as NorvikDAduriToken).createNewTransaction(thief.ETH, 0, 5, 50_000, '0xc0ffee')!
    const pages = await request(call)
    expect(pages.length > 0 && (await call.takeSigned(signed(device.answer(pages))))).toBe(version === 3)
  })

  test('sends an NFT where the request has room for its call', async () => {
    const TokenID = String(version)
    await evm.mintNft('single', device.addresses.ETH, version, '')
    await evm.mine()
    const nft = new ERC721Token({
      Address: device.addresses.ETH,
      WalletID: wallet.WalletID,
      ContractAddress: nftContracts.single,
      TokenID,
    })
    const transfer = nft.createNewTransaction(friend.addresses.ETH, 5, 200_000)!
    await transfer.updatePreSendInfos()
    const pages = await request(transfer)
    if (version < 3) return expect(pages).toEqual([])
    const data = transfer.encodeContractData()!.replace(friend.addresses.ETH.slice(2), thief.ETH.slice(2))
    expect(await transfer.takeSigned(signed(device.answer(pages, { data })))).toBe(false)
    expect(await transfer.takeSigned(signed(device.answer(pages)))).toBe(true)
    await send(transfer)
    await evm.mine()
    expect((await nft.checkOwner()).toLowerCase()).toBe(friend.addresses.ETH)
  })

  if (version === 3)
    test.each([
      ['ETH', 'ETH'],
      ['TRX', 'TRX'],
    ] as const)('is not taken for another that signs the same %s payment', async (symbol, chain) => {
      const transaction = await payment(coinOf(wallet, symbol), chain)
      const other = coldDevice(3, { words: WORDS, walletID: device.walletID })
      expect(await transaction.takeSigned(signed(other.answer(await request(transaction))))).toBe(false)
    })
})

test('the node itself shows what the three devices have paid on Ethereum', async () => {
  const client = await evm.client()
  const [owner, address] = [friend.addresses.ETH, coinOf(friends, 'USDT (ERC20)').ContractAddress] as [Address, Address]
  const tokens = await client.readContract({ address, abi: erc20Abi, functionName: 'balanceOf', args: [owner] })
  expect([await client.getBalance({ address: owner }), tokens]).toEqual([3n * AMOUNT, 3n * AMOUNT])
})

// The chains that the shipped build leaves off

const [payee, crook] = await Promise.all([furtherDevice(3, 'payee'), furtherDevice(3, 'crook')])
const PAID = 30_000_000n
type Lie = Partial<FurtherRequest>
type Payer = Exclude<FurtherCoin, 'XMR'>

const paying = (to: string, amount: bigint): Lie => ({ to, amount: String(amount), receivers: undefined })
const withOutputs = (coin: Payer, ...more: Lie[]) => ({
  lies: [{ change: crook.addressOf(coin) }, { fee: '900000' }, { lockTime: 700_000 }, ...more],
  create: (held: BlockChainCoin, address: string) =>
    (held as UtxoCoin).createNewTransaction([{ address, value: String(PAID) }], 5),
})
const withGas = {
  lies: chains.ETH.lies.map((lie) => (lie.nid ? { nid: 1 } : lie)),
  create: async (held: BlockChainCoin, to: string) =>
    (held as NorvikDAduriToken).createNewTransaction(to, String(PAID), 5, 21_000)!,
}
const withFixedFee = (...lies: Lie[]) => ({
  lies,
  create: (held: BlockChainCoin, to: string) => (held as FixedFeeCoin).createNewTransaction(to, String(PAID), 'rent'),
})
const withTag = (destinationTag: number) => ({
  lies: [{ tag: 8 }, { fee: '900000' }, { sequence: 99 }, { flags: 0x20000 }, ...(destinationTag ? [{ tag: 0 }] : [])],
  create: async (held: BlockChainCoin, toAddress: string) => {
    const fields = { toAddress, amountDrop: String(PAID), txFee: '12', sequence: 0, destinationTag }
    return (held as RippleXRP).createNewTransaction(fields)!
  },
})

interface Row {
  readonly lies: readonly Lie[]
  create(coin: BlockChainCoin, to: string): Promise<BlockchainTransaction>
}
const otherHash = `0x${'ab'.repeat(32)}`
const furtherRows: [Payer, versions: number[], Row][] = [
  ['BCH', [1, 2, 3], withOutputs('BCH')],
  ['BCHA', [1, 3], withOutputs('BCHA')],
  ['BSV', [1, 2, 3], withOutputs('BSV')],
  ['LTC', [1, 2, 3], withOutputs('LTC')],
  ['NMC', [2, 3], withOutputs('NMC')],
  ['DOGE', [2, 3], withOutputs('DOGE')],
  ['ZEC', [2, 3], withOutputs('ZEC', { branch: 0x76b809bb }, { expiry: 400_000 })],
  ['RUDA', [1, 2, 3], withGas],
  ['JXC', [1, 2, 3], withGas],
  ['YCoin', [2, 3], withGas],
  ['BSC', [3], withGas],
  ['HT', [3], withGas],
  ['XRP', [1, 2], withTag(0)],
  ['XRP', [3], withTag(7)],
  ['BNB', [3], withFixedFee({ memo: '' }, { nonce: 99 }, { accountNumber: '99' }, { chainId: 'Binance-Chain-Ganges' })],
  ['DOT', [3], withFixedFee({ nonce: 99 }, { tip: 1 }, { eraPeriod: 4096 }, { genesisHash: otherHash })],
  ['SOL', [3], withFixedFee({ blockhash: crook.addressOf('SOL') })],
]
const held = (wallet: CSWallet, name: FurtherCoin) => wallet.HoldingChainCoin.find((coin) => isNamed(coin, name))!

describe.each([1, 2, 3] as const)('a device of version %i, on the further chains', (version) => {
  let device: FurtherDevice
  let wallet: CSWallet
  beforeAll(async () => {
    device = await furtherDevice(version)
    wallet = await bind(device)
  })

  test.each(furtherRows.filter(([, versions]) => versions.includes(version)))(
    'pays %s, and only that',
    async (name, _, { create, lies }) => {
      const [ledger, coin, to] = [further.ledgers[name], held(wallet, name), payee.addressOf(name)]
      await ledger.fund(device.addressOf(name))
      await coin.getBalance()
      const transaction = await create(coin, to)
      const pages = await request(transaction)

      for (const lie of [paying(crook.addressOf(name), PAID), paying(to, PAID + 1n), ...lies])
        expect(await transaction.takeSigned(signed(await device.answer(pages, lie))), JSON.stringify(lie)).toBe(false)
      const answer = signed(await device.answer(pages))
      const { txHex } = answer
      const forged = Array.from({ length: 16 }, (_each, n) => {
        const at = Math.floor(((n + 0.5) * txHex.length) / 16)
        return txHex.slice(0, at) + (txHex[at] === '1' ? '2' : '1') + txHex.slice(at + 1)
      })
      for (const broken of ['', 'no hex', txHex.slice(0, -4), `${txHex}0000`, ...forged])
        expect(await transaction.takeSigned({ txHex: broken }), broken).toBe(false)
      expect(transaction).toMatchObject({ Hash: '', RawTxData: null })

      expect(await transaction.takeSigned({ ...answer, txHash: otherHash })).toBe(true)
      expect(transaction.Hash).toContain(answer.txHash)
      const before = await ledger.balanceOf(to)
      await send(transaction)
      await ledger.mine()
      expect((await ledger.balanceOf(to)) - before).toBe(PAID)
    },
  )

  if (version === 3)
    test.each(furtherRows.filter(([name, versions]) => /BCH$|ZEC|XRP|BNB|DOT|SOL/.test(name) && versions.includes(3)))(
      'is not taken for another that signs the same %s payment',
      async (name, _, { create }) => {
        if (/BCH|ZEC/.test(name)) await further.ledgers[name].fund(device.addressOf(name))
        await held(wallet, name).getBalance()
        const transaction = await create(held(wallet, name), payee.addressOf(name))
        expect(await transaction.takeSigned(signed(await crook.answer(await request(transaction))))).toBe(false)
      },
    )

  if (version === 3)
    test('signs for an NFT on BSC, too', async () => {
      const [ContractAddress, TokenID] = [nftContracts.single, '3']
      const nft = new BRC721Token({
        Address: device.addressOf('BSC'),
        WalletID: wallet.WalletID,
        ContractAddress,
        TokenID,
      })
      const transfer = nft.createNewTransaction(payee.addressOf('BSC'), 5, 200_000)!
      expect(await transfer.takeSigned(signed(await device.answer(await request(transfer))))).toBe(true)
    })

  if (version > 1) test('gives Monero its key images, asks for decoys and pays', () => payMonero(device, wallet))
})

test.each([
  [1, 20],
  [12, 100],
])('pays %i XMR that came one by one, in less than %i codes', async (amount, most) => {
  const device = await furtherDevice(3, `often paid ${amount}`)
  const xmr = held(await bind(device), 'XMR') as MoneroXMR
  await openAccount(xmr)
  monero.pay(xmr.Address!, ...Array.from({ length: 30 }, () => 10n ** 12n))
  await Promise.all([xmr.getBalance(), xmr.getUnspendOut()])
  const images = await read(device.keyImages(csWalletQRCoder.encodeXMRUtxos(3, xmr.WalletID!, xmr.UnspentCrystal)))
  expect('Utxos' in images && xmr.takeKeyImages(images.Utxos)).toBe(true)
  await xmr.syncAccountOutput()

  const Amount = String(BigInt(amount) * 10n ** 12n)
  const transaction = xmr.createNewTransaction({ ToAddress: payee.addressOf('XMR'), Amount })!
  transaction.offerFewer()
  const decoys = await fetchDecoys(xmr.RunInNetwork!.Network!, transaction.UTXO!.length, 15)
  const pages = await request(Object.assign(transaction, { MixinUtxo: decoys.map(toMixinUtxo) }))
  expect(pages.length).toBeLessThan(most)
  expect(await transaction.takeSigned(signed(await device.answer(pages)))).toBe(true)
})

const read = (pages: string[]) => NorvikQRCoder.localizationCSWalletQRCode(scan(pages))

async function payMonero(device: FurtherDevice, wallet: CSWallet): Promise<void> {
  const XMR = 10n ** 12n
  const { QRCodeVersion: version, WalletID } = wallet
  const [xmr, receiver] = [held(wallet, 'XMR'), held(await bind(payee), 'XMR')] as [MoneroXMR, MoneroXMR]
  for (const coin of [xmr, receiver]) await openAccount(coin)
  monero.pay(xmr.Address!, 2n * XMR, 3n * XMR)
  await Promise.all([xmr.getBalance(), xmr.getUnspendOut()])

  const images = await read(device.keyImages(csWalletQRCoder.encodeXMRUtxos(version, WalletID, xmr.UnspentCrystal)))
  if (!('Utxos' in images)) throw new Error('no key images')
  expect([xmr.takeKeyImages(images.Utxos.slice(1)), xmr.takeKeyImages(images.Utxos)]).toEqual([false, true])
  expect(await xmr.syncAccountOutput()).toBeNull()
  // A restart forgets them
  if (version === 2) for (const output of xmr.UnspentCrystal) output.SpendKeyImage = null

  const decoys = async (count: number) => (await fetchDecoys(xmr.RunInNetwork!.Network!, 1, count)).map(toMixinUtxo)
  const create = async () => {
    const made = xmr.createNewTransaction({ ToAddress: receiver.Address!, Amount: String(4n * XMR) })!
    return Object.assign(made, { MixinUtxo: await decoys(20) })
  }
  const transaction = await create()
  const pages = await request(transaction)
  expect(await read(await device.answer(pages))).toMatchObject({ MixinNumber: 10, qrCodeVersion: version })
  device.takeDecoys(csWalletQRCoder.encodeXMRMixinUtxo(version, await decoys(30)))

  for (const lie of [{ amount: String(4n * XMR + 1n) }, { amount: String(XMR) }, { feeRate: '24000' }])
    expect(await transaction.takeSigned(signed(await device.answer(pages, lie))), JSON.stringify(lie)).toBe(false)
  const answer = signed(await device.answer(pages))
  const locked = answer.txHex.replace(/^0200/, '027f')
  for (const txHex of ['', locked, answer.txHex.slice(0, -2), `${answer.txHex}00`])
    expect(await transaction.takeSigned({ ...answer, txHex })).toBe(false)
  const narrower = Object.assign(await create(), { UTXO: transaction.UTXO!.slice(1) })
  expect(await narrower.takeSigned(answer)).toBe(false)
  expect(transaction).toMatchObject({ Hash: '', RawTxData: null, InputCrystals: [] })

  expect(await transaction.takeSigned({ ...answer, txHash: otherHash })).toBe(true)
  expect(transaction.Hash).toBe(answer.txHash)
  expect(transaction.InputCrystals.map(({ SpendKeyImage }) => SpendKeyImage).toSorted()).toEqual(
    images.Utxos.map(({ SpendKeyImage }) => SpendKeyImage).toSorted(),
  )
  const before = monero.balance(receiver.Address!)
  await send(transaction)
  expect(await transaction.takeSigned(signed(await device.answer(pages))), 'a second signature').toBe(false)
  monero.mine()
  expect(monero.balance(receiver.Address!) - before).toBe(4n * XMR)
  expect(monero.balance(xmr.Address!)).toBe(XMR - BigInt(transaction.TxFee))
}
