import { expect, onTestFinished, test, vi } from 'vitest'
import { RedEvave } from '@core/globals'
import type { DataServerClient } from '@nk/blockchain/network/DataServerClient'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { BadLine, type Signed } from '@test/badLine'
import { send } from '@test/send'
import { PASSWORD, WORDS } from '@test/wallet'
import { openWorld } from '@test/world'
import { listen, type Server } from '../../../../../dev/servers.ts'
import { utxoServer } from '../../../../../dev/utxoServer/index.ts'
import { PaymentBTCPage, type UtxoPayer } from './utxoChains'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

const friend = '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2'

const held = (wallet: HDWallet, symbol: string) =>
  wallet.HoldingChainCoin.find(({ Symbol }) => Symbol === symbol) as UtxoPayer

/** A wallet of two servers. The one that answers first can be made to stand still. */
async function openBesideStill() {
  const { servers, mine } = utxoServer({ faucet: true })
  const line = new BadLine()
  const late: Server = (...request) =>
    new Promise((done) => setTimeout(() => done(servers['/api/btc/v2']!(...request)), 50))
  const behind = { ...servers, ...line.before({ '/api/btc/v2': servers['/api/btc/v2']! }) }
  const [still, good] = await Promise.all([behind, { '/api/btc/v2': late }].map((one) => listen(one)))
  onTestFinished(async () => void (await Promise.all([still!.close(), good!.close()])))
  await openWorld({ url: still!.url })
  const wallet = await RedEvave.WalletMgr.createHDWallet({
    Name: 'Mine',
    Mnemonic: { str: WORDS, language: 'en' },
    Password: PASSWORD,
    PasswordType: 'Passphrase',
  })
  const client = wallet.BtcNetwork!.Network as DataServerClient
  client.ApiUrl = [still!, good!].map(({ url }) => `${url}/api/btc/v2`)

  const btc = wallet.HoldingChainCoinBTC!
  await btc.getBalance()
  const sign = async (paid: string) => {
    const payer = held(wallet, paid)
    await payer.getBalance()
    const payment = await payer.createNewTransaction([{ address: friend, value: '30000000' }], 1)
    await wallet.signTransaction(payment, PASSWORD)
    line.standStill()
    line.watch(payment as Signed)
    return payment
  }
  return { wallet, btc, mine, sign }
}

test.each([
  ['BTC', 'BTC'],
  ['BTC', 'USDT (OMNI)'],
  ['USDT (OMNI)', 'BTC'],
])('the change of a payment of %s pays for %s while the server that answers first stands still', async (paid, next) => {
  const { wallet, btc, mine, sign } = await openBesideStill()
  await send(await sign(paid))
  await mine()
  // Neither coin's own page has been opened since
  const form = new PaymentBTCPage({ token: held(wallet, next) } as never)
  await form['renew']()
  expect(Number(btc.ValidBalance.defaultUnit)).toBeGreaterThan(0.6)
})
