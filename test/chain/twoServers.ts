import { beforeAll, beforeEach } from 'vitest'
import { AppConfig as ShippedConfig } from '@app/okuwallet/appConfig'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { arrived } from '@nk/blockchain/payment/refused'
import { payingCoin } from '@nk/blockchain/payment/sendPayment'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { polkadotServer } from '../../dev/accountServers/polkadot.ts'
import { polygonServer } from '../../dev/evmServer/explorers.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { found } from '../../dev/replies.ts'
import { listen } from '../../dev/servers.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { altChainServer } from '../../dev/utxoServer/altChains.ts'
import { utxoServer } from '../../dev/utxoServer/index.ts'
import { type Asked, type Lie, Liar } from '../liar'
import { openWorld } from '../world'
import { newWallet, pay, signed } from './accountCoins'
import { paymentOf } from './everyLedger'

export const [evm, tron, dots, bitcoin] = [evmServer(), tronServer(), polkadotServer(), utxoServer()]
export const [zcash, polygon] = [altChainServer('ZEC'), polygonServer()]
/** Of the two servers of a line one lies, and answers first: after a false "failed" the user would pay again. */
export const [liar, honest] = [new Liar(), new Liar()]
export let wallet: HDWallet

beforeAll(async () => {
  const servers = {
    ...bitcoin.servers,
    '/api/eth/v2': evm.handle,
    '/api/trx/v2': tron.handle,
    '/api/dot/v1': dots.handle,
    [zcash.path]: zcash.handle,
    '/polygon/api': polygon.handle,
  }
  const listening = await Promise.all([liar, honest].map((one) => listen(one.before(servers))))
  const config = new ShippedConfig()
  const { hosts } = config.Settings
  for (const chain of ['BTC', 'OMNI', 'BTC20', 'ETH', 'TRX', 'PolkaDOT', 'ZEC', 'MATIC'] as const)
    hosts[chain] = listening.map(({ url }) => url)
  const chains = ['Bitcoin', 'Ethereum', 'Tron', 'Polkadot', 'Zcash', 'Polygon Chain']
  config.isSupportChain = (name) => chains.includes(name)
  Object.assign(config, { NetworkUpdateInterval: 0, NorvikChainNetworkUpdateInterval: 0 })
  await openWorld({ config })
  wallet = await newWallet('legal winner thank year wave sausage worth useful legal winner thank yellow')
  return async () => {
    for (const { close } of listening) close()
    await Promise.all([evm, tron, polygon].map((one) => one.close()))
  }
})
beforeEach(() => arrived.clear()) // a payment that a test before had read as failed
export const slowly: Lie = ({ answer }) => new Promise((resolve) => setTimeout(resolve, 200, answer))
export const ill: Lie = () => new Response('', { status: 503 })
export const unheard = { code: 1000, message: 'not found', data: null }
export const unlisted = (asked: Asked) =>
  asked.question.endsWith('/transactioninfo') ? { ...asked, answer: unheard } : asked
/** Knows these transactions and no other. */
export const knowing = (rows: readonly { readonly hash: string }[], elsewhere: Lie): Lie => {
  return (asked) => {
    if (asked.question.includes('/transactionlist')) return found(rows)
    if (!asked.question.endsWith('/transactioninfo')) return elsewhere(asked)
    const told = rows.find(({ hash }) => hash === asked.fields.transactionHash)
    return told ? found(told) : unheard
  }
}

export interface Row {
  readonly hash: string
  readonly status: string
}
export const [onEvm, onTron] = [`0x${'5a'.repeat(20)}`, 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH']
export const shipped: [symbol: string, ledger: typeof evm | typeof tron, shop: string][] = [
  ['ETH', evm, onEvm],
  ['USDT (ERC20)', evm, onEvm],
  ['TRX', tron, onTron],
  ['USDT (TRC20)', tron, onTron],
]

/** From another phone with the same words. */
export async function sendElsewhere(payment: BlockchainTransaction, ledger: { mine(): Promise<unknown> }) {
  const { Network } = payingCoin(payment)!.RunInNetwork!
  await payment.Coin!.ask((answer) => Network!.sendRawTx(payment.RawTxData!, answer))
  await ledger.mine()
  return payment
}
/** Signed, and made from what the phone knows by now. */
export async function nextPayment(coin: BlockChainCoin, shop: string, amount: string): Promise<BlockchainTransaction> {
  await Promise.all([coin.getBalance(), coin.GasToken?.getBalance(), coin.BelongBTC?.getBalance()])
  return signed((await paymentOf(coin, shop, amount))!)
}
export const onBitcoin = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
export const paidElsewhere = [...shipped, ['BTC', bitcoin, onBitcoin], ['USDT (OMNI)', bitcoin, onBitcoin]] as const

export async function fund({ Address }: BlockChainCoin, ledger: (typeof paidElsewhere)[number][1]): Promise<void> {
  if (ledger !== bitcoin) await (ledger as typeof evm).pay(Address!)
  else for (const token of [undefined, 31]) await bitcoin.pay(Address!, 100_000_000n, token)
  await ledger.mine()
}

/** A payment of Bitcoin's family, with money that has just come in. */
export async function payFrom(
  coin: UtxoCoin,
  ledger: Pick<typeof bitcoin, 'pay' | 'mine'>,
  address: string,
  rate: number,
) {
  await ledger.pay(coin.Address!, 100_000_000n)
  await ledger.mine()
  honest.lie = slowly
  await coin.getBalance()
  return pay(coin.createNewTransaction([{ address, value: '30000000' }], rate))
}
