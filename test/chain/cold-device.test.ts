import { erc20Abi, type Address } from 'viem'
import { beforeAll, describe, expect, test } from 'vitest'
import type { WalletToBind } from '@coldwallet/qr/bind'
import { csWalletQRCoder } from '@coldwallet/qr/cold'
import { NorvikQRCoder } from '@coldwallet/qr/coder'
import { AppConfig, RedEvave } from '@core/globals'
import type { OmniToken } from '@nk/blockchain/chain/bitcoin/coin/OmniToken'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { CrystalBTC } from '@nk/blockchain/chain/utxo/Crystal'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction, SignedAnswer } from '@nk/blockchain/coin/BlockchainTransaction'
import type { CSWallet } from '@nk/blockchain/wallet/CSWallet'
import { evmServer } from '../../dev/evmServer/index.ts'
import { listen } from '../../dev/servers.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { utxoServer } from '../../dev/utxoServer/index.ts'
import { startNode } from '../../dev/utxoServer/node.ts'
import { okuServer } from '../../dev/utxoServer/oku.ts'
import { coldDevice, type Request } from '../peers/coldDevice'
import { scan } from '../scan'
import { send } from '../send'
import { WORDS } from '../wallet'
import { openWorld } from '../world'

const [evm, tron, oku] = [evmServer(), tronServer(), okuServer()]
let bitcoin: ReturnType<typeof utxoServer>

const friend = coldDevice(2, { words: 'abandon '.repeat(11) + 'about', walletID: '0friend' })
const thief = coldDevice(2, { words: WORDS }).addresses
let friends: CSWallet

async function bind(device: ReturnType<typeof coldDevice>): Promise<CSWallet> {
  const info = (await NorvikQRCoder.localizationCSWalletQRCode(scan(device.bindCode()))) as WalletToBind
  const tokenList = info.tokenList.map((row) => ({ ...row }))
  return RedEvave.WalletMgr.importColdStorageWallet({ ...info, walletID: info.walletID!, tokenList })
}

beforeAll(async () => {
  const node = await startNode()
  bitcoin = utxoServer({ node })
  const servers = { '/api/eth/v2': evm.handle, '/api/trx/v2': tron.handle, '/api/oku/v1': oku.handle }
  const { url, close } = await listen({ ...bitcoin.servers, ...servers })
  await openWorld({ url })
  AppConfig.NetworkUpdateInterval = AppConfig.NorvikChainNetworkUpdateInterval = 0
  friends = await bind(friend)
  return async () => {
    close()
    await Promise.all([node.close(), evm.close(), tron.close()])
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
    lies: [{ change: thief.OKU }, { fee: '9000' }],
  },
}

const coinOf = (wallet: CSWallet, symbol: string) => wallet.HoldingChainCoin.find((coin) => coin.Symbol === symbol)!
async function balanceOf(coin: BlockChainCoin): Promise<bigint> {
  await coin.getBalance()
  return BigInt(coin.Balance.minimumUnit)
}

const signed = (pages: string[]) => scan(pages)!.data as SignedAnswer

const AMOUNT = 60_000n
async function payment(coin: BlockChainCoin, chain: Chain): Promise<BlockchainTransaction> {
  await Promise.all([coin.getBalance(), coin.GasToken?.getBalance(), coin.BelongBTC?.getBalance()])
  const address = friend.addresses[chain]
  if (chain === 'BTC' || chain === 'OKU')
    return (coin as UtxoCoin | OmniToken).createNewTransaction([{ address, value: String(AMOUNT) }], 2)
  if (chain === 'ETH') await coin.updateNonce!()
  return (coin as NorvikDAduriToken).createNewTransaction(address, String(AMOUNT), 5, chain === 'ETH' ? 100_000 : 20)!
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
  const request = async (transaction: BlockchainTransaction) =>
    csWalletQRCoder.encodeTransactionSignedRequest(
      wallet.QRCodeVersion,
      transaction,
      await transaction.contextForSigner(),
    )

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
