import { mnemonicToSeedSync } from '@scure/bip39'
import { erc20Abi } from 'viem'
import { expect } from 'vitest'
import { AppConfig, AppSetting, BlockchainDef, RedEvave } from '@core/globals'
import { FixedFeeCoin } from '@nk/blockchain/chain/account/AccountCoin'
import { OmniToken } from '@nk/blockchain/chain/bitcoin/coin/OmniToken'
import { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { addressOfHDNode, HDNodeForToken } from '@nk/blockchain/chain/keys'
import { MoneroXMR } from '@nk/blockchain/chain/monero/coin/MoneroXMR'
import { MoneroUtil } from '@nk/blockchain/chain/monero/util'
import { RippleXRP } from '@nk/blockchain/chain/ripple/coin/RippleXRP'
import { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { sendPayment } from '@nk/blockchain/payment/send'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { aptosServer } from '../../dev/accountServers/aptos.ts'
import { polygonServer } from '../../dev/evmServer/explorers.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { wires } from '../../dev/evmServer/wires.ts'
import { moneroServer } from '../../dev/moneroServer/index.ts'
import type { Server, Servers } from '../../dev/servers.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { utxoServer } from '../../dev/utxoServer/index.ts'
import { type Node, startNode } from '../../dev/utxoServer/node.ts'
import { okuServer } from '../../dev/utxoServer/oku.ts'
import { apartDecoys } from '../apartDecoys'
import { WORDS } from '../wallet'
import { everyChain, openWorld } from '../world'
import { type Chain, furtherLedgers, inMemory, onEvm, withOutputs } from './furtherLedgers'

const COIN = 100_000_000n
const TETHER = 31

async function balanceAt(server: Server, fields: Record<string, string>): Promise<bigint> {
  const reply = (await server('/balance', fields, { token: 'judge' })) as { data: string }
  return BigInt(reply.data)
}

/** Somebody else's account. Monero's server must know it to tell what it has. */
export async function accountAt(coin: BlockChainCoin, words: string, passphrase?: string): Promise<string> {
  const node = HDNodeForToken(mnemonicToSeedSync(words, passphrase), coin)!
  const Address = coin.toMachineAddress((await addressOfHDNode(node))!)
  if (coin instanceof MoneroXMR)
    await new MoneroXMR({ Address, WalletID: coin.WalletID! }).register(MoneroUtil.keysOfNode(node).PrivateViewKey, 0)
  return Address
}

/** As the payment forms make it, in smallest units. */
export async function paymentOf(
  coin: BlockChainCoin,
  to: string,
  amount: string,
): Promise<BlockchainTransaction | null> {
  if (coin instanceof UtxoCoin || coin instanceof OmniToken)
    return coin.createNewTransaction([{ address: to, value: amount }], 5)
  if (coin instanceof RippleXRP)
    return coin.createNewTransaction({ toAddress: to, amountDrop: amount, txFee: '12', sequence: 0 })
  if (coin instanceof MoneroXMR) return coin.createNewTransaction({ ToAddress: to, Amount: amount, FeeRate: '24000' })
  if (coin instanceof FixedFeeCoin) return coin.createNewTransaction(to, amount)
  if (coin instanceof NorvikDAduriToken) return coin.createNewTransaction(to, amount)?.updatePreSendInfos() ?? null
  throw new Error(`How is ${coin.Name} paid?`)
}

/** The main coin that is paid on the ledger of that name. */
export function coinOf({ HoldingChainCoin }: HDWallet, name: string): BlockChainCoin | undefined {
  const names: Readonly<Record<string, string | undefined>> = BlockchainDef.COIN_NAME
  return HoldingChainCoin.find((held) => !held.Contract && held.Name === names[name])
}

const AMOUNT = 30_000_000n
/** Pays somebody else, who must have it after the next block. */
export async function payShop(
  wallet: HDWallet,
  coin: BlockChainCoin,
  ledger: Chain,
  password: string,
  name?: string,
): Promise<void> {
  const shop = await accountAt(coin, `${'all '.repeat(11)}all`, name)
  const payment = await paymentOf(coin, shop, String(AMOUNT))
  await wallet.signTransaction(payment!, password)
  expect(await sendPayment(payment!)).toMatchObject({ error: false })
  await ledger.mine()
  expect(await ledger.balanceOf(shop)).toBe(AMOUNT)
}

/** With a coin of every chain, and the same keys for the same passphrase. */
export const createWallet = (Password: string, Passphrase = ''): Promise<HDWallet> =>
  RedEvave.WalletMgr.createHDWallet({
    Name: 'Savings',
    Mnemonic: { str: WORDS, language: 'en' },
    Password,
    Passphrase,
    PasswordType: HDWallet.tPasswordType.PIN,
    isImported: true,
  })

/** Opens the app at these servers, with such a wallet. Each question goes to the network. */
export async function walletOnAll(url: string, password: string, config = everyChain()): Promise<HDWallet> {
  await openWorld({ url, config })
  AppConfig.NetworkUpdateInterval = AppConfig.NorvikChainNetworkUpdateInterval = 0
  AppSetting.setting.LastRunAppVersion = AppConfig.AppVersion
  return createWallet(password)
}

/**
 * The local servers of all chains, by the coin or token that is paid there. Each starts with its first request. Bitcoin can
 * do without its real node, which is slow and takes nothing back.
 */
export function everyLedger({ hasNode = true } = {}) {
  const further = furtherLedgers()
  let starting: Promise<Node> | undefined
  const simulated = hasNode ? null : utxoServer()
  let opening = simulated && Promise.resolve(simulated)
  const bitcoin = () => (opening ??= (starting = startNode()).then((node) => utxoServer({ node })))
  async function mineBitcoin(blocks = 1) {
    for (let n = 0; n < blocks; n++) await (await bitcoin()).mine()
  }
  const onBitcoin =
    (path: string): Server =>
    async (...request) =>
      (await bitcoin()).servers[path]!(...request)
  const [eth, polygon, tron, oku, apt] = [evmServer(), polygonServer(), tronServer(), okuServer(), aptosServer()]
  const xmr = moneroServer()
  const servers: Servers = {
    ...further.servers,
    '/api/btc/v2': onBitcoin('/api/btc/v2'),
    '/api/omni/v2': onBitcoin('/api/omni/v2'),
    '/api/eth/v2': eth.handle,
    '/polygon/api': polygon.handle,
    '/api/trx/v2': tron.handle,
    '/api/oku/v1': oku.handle,
    '/apt/v1': apt.handle,
    '/api/xmr/v1': apartDecoys(xmr.handle),
  }
  const usdt = wires.ethereum.tokens[0]!.address

  const ledgers: Record<string, Chain> = {
    ...further.ledgers,
    BTC: {
      async fund(address) {
        await (await bitcoin()).pay(address, COIN)
        await mineBitcoin()
      },
      mine: mineBitcoin,
      ...(simulated && withOutputs(simulated.ledger)),
      balanceOf: (btcAddress) => balanceAt(servers['/api/btc/v2']!, { btcAddress }),
    },
    'USDT (OMNI)': {
      async fund(address) {
        await (await bitcoin()).pay(address, COIN)
        await (await bitcoin()).pay(address, COIN, TETHER)
        await mineBitcoin()
      },
      mine: mineBitcoin,
      balanceOf: (usdtAddress) => balanceAt(servers['/api/omni/v2']!, { usdtAddress, propertyid: String(TETHER) }),
    },
    OKU: {
      fund(address) {
        oku.pay(address, COIN)
        oku.mine()
      },
      mine: oku.mine,
      ...withOutputs(oku.ledger),
      drop: oku.drop,
      balanceOf: (okuAddress) => balanceAt(oku.handle, { okuAddress }),
    },
    ETH: onEvm(eth),
    'USDT (ERC20)': {
      ...onEvm(eth),
      fund: (address) => eth.pay(address),
      balanceOf: async (address) =>
        (await eth.client()).readContract({
          abi: erc20Abi,
          address: usdt,
          functionName: 'balanceOf',
          args: [address as `0x${string}`],
        }),
    },
    MATIC: onEvm(polygon),
    TRX: {
      fund: (address) => tron.pay(address, { token: '0' }),
      mine: tron.mine,
      wait: async (seconds) => (await tron.chain()).node.call('evm_increaseTime', seconds),
      async outcomeOf(hash) {
        const row = (await (await tron.chain()).rows()).find((one) => one.hash === hash)
        return row ? { succeeded: row.status === '1', fee: BigInt(row.fee) } : null
      },
      balanceOf: async (address) => BigInt((await (await tron.chain()).account(address)).balance),
    },
    'USDT (TRC20)': {
      fund: (address) => tron.pay(address),
      mine: () => tron.mine(),
      balanceOf: async (address) => (await tron.chain()).tokenBalance(address, 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t'),
    },
    APT: inMemory(apt.ledger),
    XMR: {
      fund: (address) => xmr.pay(address, 10n ** 11n),
      mine: (blocks = 8) => xmr.mine(blocks),
      balanceOf: xmr.balance,
    },
  }
  const close = async () => {
    await Promise.all([
      further.close(),
      starting?.then((node) => node.close()),
      eth.close(),
      polygon.close(),
      tron.close(),
    ])
  }
  return { servers, ledgers, commands: further.commands, close }
}
