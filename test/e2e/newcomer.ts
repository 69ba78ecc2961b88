import { readFile } from 'node:fs/promises'
import { expect, onTestFinished } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { nftContracts } from '../../dev/evmServer/nfts.ts'
import { gallery } from '../../dev/gallery.ts'
import { listen, type Server, type Servers } from '../../dev/servers.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { utxoServer } from '../../dev/utxoServer/index.ts'
import { okuServer } from '../../dev/utxoServer/oku.ts'
import { build } from '../build.ts'
import { PASSWORD } from '../wallet'

/** The app in a browser, whoever drives that. */
export interface Phone {
  /** A text is the whole name of the button. */
  press(name: string | RegExp): Promise<unknown>
  type(field: string, text: string): Promise<unknown>
  /** The text of each such element. */
  read(selector: string): Promise<string[]>
  restart(): Promise<unknown>
}

/** On an origin of their own, whose visitors may send only these headers. */
async function serve(servers: Servers, ...allowed: string[]): Promise<string> {
  const { url, close } = await listen(servers, allowed.join())
  onTestFinished(close)
  return url
}

/** Builds the app for servers on other origins, which allow just what the guide to deploying has them allow. */
export async function buildApart(folder: string): Promise<void> {
  const guide = await readFile('docs/deploying.md', 'utf8')
  // It first names the header for all services, then that for data servers, then Ethereum's
  const [type, token, wid] = /by CORS.*/.exec(guide)![0].match(/(?<=`)[\w-]+(?=`)/g) as [string, string, string]
  const live = { faucet: true, blockTime: 500 }
  const [oku, bitcoin, ethereum, tron] = [okuServer(live), utxoServer(live), evmServer(live), tronServer(live)]
  for (const { close } of [oku, bitcoin, ethereum, tron]) onTestFinished(close)

  // The faucet's NFTs have their metadata on the host that was asked for them: here on one that allows what IPFS gateways do
  const gateway = await serve({ '/gallery': gallery }, 'Content-Type', 'Range', 'User-Agent', 'X-Requested-With')
  const { host } = new URL(gateway)
  const handle: Server = (path, fields, headers) => ethereum.handle(path, fields, { ...headers, host })
  const btc = await serve(bitcoin.servers, type, token)
  const hosts = {
    OKU: [await serve({ '/api/oku/v1': oku.handle }, type, token)],
    BTC: [btc],
    OMNI: [btc],
    ETH: [await serve({ '/api/eth/v2': handle }, type, token, wid)],
    TRX: [await serve({ '/api/trx/v2': tron.handle }, type, token)],
  }
  await build(folder, { hosts }, '--bypass-lock') // the other browser's test may be building, too
}

const payments = [
  { coin: 'BTC', gift: '1.00', to: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', amount: '0.25', left: '0.74' },
  { coin: 'ETH', gift: '10.00', to: '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f', amount: '1', left: '8.99' },
]

/** Makes a wallet, pays, adds an NFT, and finds all of it after a new start. Ends on the wallet tab. */
export async function goNewcomersWay({ press, type, read, restart }: Phone): Promise<void> {
  const see = (selector: string, text: string) =>
    expect.poll(async () => (await read(selector)).join('\n')).toContain(text)
  const open = (coin: string, balance: string) => press(new RegExp(`^${coin}\\s[^]*\\s${balance}`))

  await press(/^Add a wallet/)
  await press(/^Create a wallet/)
  await expect.poll(() => read('.words li')).toHaveLength(12)
  const words = await read('.words li')
  await press('Next')
  await press('I wrote them down')
  for (const word of words) await press(word)
  await press('Check')
  await type('Password', PASSWORD)
  await type('Repeat the password', PASSWORD)
  await press('Create the wallet')

  await see('.asset-list', 'Tron TRX\n1000.00')
  await see('.asset-list', 'UOV_SL1\n500.00')
  for (const { coin, gift, to, amount } of payments) {
    await open(coin, gift)
    await press('Send')
    await type('Amount', amount)
    await type('To', to)
    await press('Next')
    await type('Password', PASSWORD)
    await press('OK')
    await press('Send now')
    await see('.tx:has(.accepted)', `−${amount} ${coin}`)
    await press('Back')
  }

  await open('ETH', '8.99')
  await press('NFTs')
  await see('button', 'Moon #1') // the faucet has been there
  await press('Add an NFT')
  await type('Contract address', nftContracts.unlisted)
  await type('Token ID', '1')
  await press('Next')
  await see('button', 'Comet #1')

  await restart()
  for (const { coin, amount, left } of payments) {
    await open(coin, left)
    await see('.tx:has(.accepted)', `−${amount} ${coin}`)
    await press('Back')
  }
  await open('ETH', '8.99')
  await press('NFTs')
  await see('button', 'Comet #1')
  await press('Back')
}
