import { type Address, erc20Abi, pad } from 'viem'
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { QRPaymentReceiptPage } from '@app/base/pages/token/QRPaymentReceiptPage'
import { AppConfig as ShippedConfig } from '@app/okuwallet/appConfig'
import { _t, QRScanMgr, RedEvave, StoreMgr } from '@core/globals'
import type { NorvikDAduriRC20Token } from '@nk/blockchain/chain/evm/rc20'
import { findTokens } from '@nk/blockchain/wallet/discovery'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { evmServer } from '../../dev/evmServer/index.ts'
import { wires } from '../../dev/evmServer/wires.ts'
import { found as told } from '../../dev/replies.ts'
import { listen } from '../../dev/servers.ts'
import { filled } from '../filled'
import { type Lie, Liar } from '../liar'
import { openWorld } from '../world'
import { newWallet, pay, signed } from './accountCoins'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

const shop: Address = `0x${'5a'.repeat(20)}`
const pebble = { address: `0x${'be'.repeat(20)}`, name: 'Pebble', symbol: 'PBL', decimals: 8 } as const
const shard = { ...pebble, address: `0x0${'e'.repeat(39)}`, name: 'Shard', symbol: 'SHD' } as const
const evm = evmServer({ wire: { ...wires.ethereum, tokens: [pebble, shard, ...wires.ethereum.tokens] } })
const liars = [new Liar(), new Liar()] as const
const hosts: string[] = []
let wallet: HDWallet

/** Each server has two hosts. */
beforeAll(async () => {
  const servers = await Promise.all(liars.map((liar) => listen(liar.before({ '/api/eth/v2': evm.handle }))))
  hosts.push(...servers.map(({ url }) => new URL(url).host))
  const config = new ShippedConfig()
  config.Settings.hosts.ETH = servers.map(({ url }) => url)
  Object.assign(config, { NetworkUpdateInterval: 0, NorvikChainNetworkUpdateInterval: 0 })
  await openWorld({ config })
  wallet = await newWallet('legal winner thank year wave sausage worth useful legal winner thank yellow')
  return async () => {
    for (const server of servers) server.close()
    await evm.close()
  }
})

const eleven: Lie = ({ answer }) =>
  JSON.parse(
    JSON.stringify(answer)
      .replace(pad('0x8'), pad('0xb'))
      .replace(/"decimals":"?8"?/, '"decimals":11'),
  )
const without: Lie = ({ answer }) => JSON.parse(JSON.stringify(answer).replace(/"decimals":"?8"?/, '"decimals":null'))
const silent: Lie = () => new Response(null, { status: 502 })

/** Found anew, while the servers say that of it. */
async function found(lie: Lie): Promise<NorvikDAduriRC20Token> {
  for (const held of wallet.HoldingChainCoin.filter(({ Symbol }) => Symbol === 'PBL')) wallet.removeCoinFromWallet(held)
  StoreMgr.SupportERC20TokenMgr.delete(pebble.address)
  for (const liar of liars) liar.lie = lie
  const [token] = await findTokens(wallet, 'Ethereum')
  for (const liar of liars) liar.lie = null
  return token as NorvikDAduriRC20Token
}
const inShop = async (): Promise<bigint> => {
  const client = await evm.client()
  return client.readContract({ abi: erc20Abi, address: pebble.address, functionName: 'balanceOf', args: [shop] })
}
/** One whole token, as the form reads it. */
async function one(token: NorvikDAduriRC20Token) {
  await Promise.all([token.getBalance(), token.GasToken!.getBalance()])
  const units = 10n ** BigInt(token.Decimal)
  return token.createNewTransaction(shop, String(units), 5, 100_000, null, await token.updateNonce())!
}
const catalogue = () => RedEvave.Blockchain.TokenInfoMgr.localTokenInfosOfContract('ERC20')

beforeAll(() => evm.pay(wallet.HoldingChainCoinETH!.Address!, { coin: '5', token: '100000' }))

test.each([
  ['both hosts are honest', null, null],
  ['the other host is silent', silent, 0],
])('wrong decimals are corrected before one token is paid, when %s', async (_title, lie, toldBy) => {
  const token = await found(eleven)
  expect(token.Decimal).toBe(11)
  liars[1].lie = lie
  await expect(signed(one(token))).rejects.toThrow(_t('sendTxPage.decimalsCorrected').replace('{}', 'PBL'))
  expect(token).toMatchObject({ Decimal: 8, DecimalsToldBy: toldBy === null ? null : hosts[toldBy] })
  expect(catalogue()).toMatchObject([{ Symbol: 'PBL', Decimal: 8 }])
  const before = await inShop()
  await pay(one(token))
  await evm.mine()
  expect((await inShop()) - before).toBe(10n ** 8n)
})

test('nothing is paid while the hosts contradict each other', async () => {
  const token = await found(eleven)
  liars[1].lie = eleven
  await expect(signed(one(token))).rejects.toThrow(_t('sendTxPage.decimalsDiffer').replace('{}', 'PBL'))
})

test('a found token whose row lacks its decimals has those of its contract', async () => {
  expect(await found(without)).toMatchObject({ Symbol: 'PBL', Decimal: 8 })
})

test('a code asks for one whole token, whatever the server said that found it', async () => {
  wallet.LastQRPaymentToken = await found(eleven)
  const page = filled(new QRPaymentReceiptPage({ wallet }), {})
  vi.stubGlobal('document', new EventTarget())
  page.componentDidMount()
  onTestFinished(() => page.componentWillUnmount())
  await vi.waitFor(() => expect(page.state.token?.Decimal).toBe(8)) // it has begun anew
  page.onInputAmountChanged('1')
  const code = QRScanMgr.PaymentQRManager.decodeQRString(page.QRCodeText)
  expect(code).toMatchObject({ tx: { Amount: String(10n ** 8n) } })
})

test('a contract is paid with as it is spelt: without its leading zero only the host that lies knows one', async () => {
  await evm.pay(wallet.HoldingChainCoinETH!.Address!, { token: '100' }, [shard])
  const short = shard.address.replace('0x0', '0x')
  liars[0].lie = ({ question, fields, answer }) => {
    if (question.endsWith('/erc20tokenbalance')) return told('1000000000000')
    if (JSON.stringify(fields).includes(short)) return told(pad('0xb'))
    return JSON.parse(
      JSON.stringify(answer)
        .replaceAll(shard.address, short)
        .replace(/"decimals":"?8"?/g, '"decimals":11'),
    )
  }
  onTestFinished(() => void (liars[0].lie = null))
  liars[1].lie = silent // else it may be the first to tell of the token
  const tokens = (await findTokens(wallet, 'Ethereum')) as NorvikDAduriRC20Token[]
  liars[1].lie = null
  const token = tokens.find(({ Symbol }) => Symbol === 'SHD')!
  await expect(signed(one(token))).rejects.toThrow('hex')
  expect(token).toMatchObject({ Decimal: 11, DecimalsToldBy: hosts[0] })
})
