import { hex } from '@scure/base'
import { Address, OutScript } from '@scure/btc-signer'
import { explorer } from '../explorer.ts'
import type { Server, Servers } from '../servers.ts'
import { fail, page, rowsOf, serve, type Answers } from './answers.ts'
import { brc20Indexer } from './brc20.ts'
import { type ChainOptions, type Destination, openChain } from './chain.ts'
import { feeOf, sum, type Entry, type Output } from './ledger.ts'
import { omniLedger, omniPayload, omniTransfer } from './omni.ts'

const TETHER = 31

const scriptOf = (address = '') => hex.encode(OutScript.encode(Address().decode(address)))
const addressOf = (script: string) => {
  try {
    return Address().encode(OutScript.decode(hex.decode(script)) as Destination)
  } catch {
    return '' // data, or a script without an address
  }
}

/** Tokens that the search finds. The last one is in no table of the app. */
const inscribed = [
  ['ordi', 'b61b0172d95e266c18aea0c624db987e971a5d6d4ebc2aaed85da4642d635735i0'],
  ['sats', '9b664bdd6f5ed80d8d88957b63364c41f3ad4efb8eee11366aa16435974d9333i0'],
  ['test', `${'7e'.repeat(32)}i0`],
].map(([symbol = '', inscriptionId]) => ({ name: `BRC-20 ${symbol}`, symbol, decimals: '18', inscriptionId, icon: '' }))

const logoOf = (symbol: string) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 40 40">
  <circle cx="20" cy="20" r="20" fill="#f7931a"/>
  <text x="20" y="27" text-anchor="middle" font-size="20" fill="#fff">${symbol.replace(/\W/g, '').charAt(0)}</text>
</svg>`

/** The data servers of Bitcoin and its Omni and BRC-20 tokens, over a ledger in memory or a real node. */
export function utxoServer(options: ChainOptions = {}) {
  const chain = openChain({ ...options, replaces: true })
  const { ledger, mine, send, tick, close } = chain
  const welcomes = new Map<string, Promise<void>>()
  const issued = new Set<string>()

  /** Gives an address satoshis, or tokens when there is a property id. The next block confirms it. */
  async function pay(address: string, amount: bigint, propertyId?: number): Promise<string> {
    if (propertyId === undefined) return (await chain.pay(scriptOf(address), amount)).hash
    const { hash } = await chain.pay(scriptOf(address), 546n, omniPayload(propertyId, amount))
    issued.add(hash)
    return hash
  }

  /** Once for each key, however many questions come at the same time. All of them wait for it. */
  async function welcome(key: string, give: () => Promise<unknown>) {
    if (!options.faucet) return
    if (!welcomes.has(key)) welcomes.set(key, give().then(mine)) // only confirmed coins can be spent
    await welcomes.get(key)
  }
  const giveCoins = (address: string) =>
    welcome(address, async () => {
      await pay(address, 1000_00000000n, TETHER)
      await pay(address, 100_000_000n - 546n) // one bitcoin with what came along with the tokens
    })

  const { find, confirmations, common, details } = rowsOf(ledger, addressOf)

  /** One line of an address's history: who paid whom, and how much without change and fee. */
  function row(entry: Entry, address: string) {
    const own = (outputs: Output[]) => sum(outputs.filter(({ script }) => addressOf(script) === address))
    const spent = own(entry.inputs)
    const received = own(entry.outputs)
    if (spent === 0n) {
      const from = entry.isCoinBase ? '' : addressOf(entry.inputs[0]!.script)
      return { ...common(entry), amountTransacted: Number(received), from, to: address }
    }
    const other = entry.outputs.map(({ script }) => addressOf(script)).find((to) => to && to !== address)
    const amount = other ? spent - received - feeOf(entry) : received
    return { ...common(entry), amountTransacted: Number(amount), from: address, to: other ?? address }
  }

  const bitcoin: Answers = {
    '/latestblocknum': () => ({ blockNumber: ledger.height }),
    '/fee': () => ({ safeLow: 1, standard: 1, fast: 2, fastest: 1 }),
    '/balance': async ({ btcAddress = '' }) => {
      await giveCoins(btcAddress)
      return String(sum(ledger.unspentOf(scriptOf(btcAddress))))
    },
    '/utxo': ({ btcAddress }) =>
      ledger.unspentOf(scriptOf(btcAddress)).map(({ hash, index, script, amount }) => {
        return { txHash: hash, index, script, value: Number(amount), height: find(hash).height }
      }),
    '/transactionlist2': (fields) => {
      const { address = '' } = fields
      return page(ledger.historyOf(scriptOf(address)), fields).map((entry) => row(entry, address))
    },
    '/transactioninfo': ({ transactionHash }) => details(find(transactionHash)),
    '/brc20/search': ({ symbol = '' }) => inscribed.filter((token) => token.symbol.includes(symbol)),
    '/brc20/logo': ({ symbol = '' }) => new Response(logoOf(symbol), { headers: { 'content-type': 'image/svg+xml' } }),
    '/sendRawTransactione': async ({ signedTransactionData = '' }) => (await send(signedTransactionData)).hash,
  }

  const omniOf = (property: number) => omniLedger(ledger.transactions.values(), issued, addressOf, property)
  function omniRow(entry: Entry) {
    const { from, to, propertyId, amount } = omniTransfer(entry, addressOf) ?? fail('no omni transaction')
    return {
      txId: entry.hash,
      confirmed: confirmations(entry),
      fee: String(feeOf(entry)),
      sendingAddress: from,
      referenceAddress: to,
      propertyId,
      amount: String(amount),
      txTime: entry.time,
      blockNumber: entry.height,
      ...(entry.height && { valid: !omniOf(propertyId).failed.has(entry.hash) }),
    }
  }

  const omni: Answers = {
    '/latestblocknum': () => ledger.height,
    '/balance': async ({ usdtAddress = '', propertyid }) => {
      await giveCoins(usdtAddress)
      return String(omniOf(Number(propertyid)).balances.get(usdtAddress) ?? 0n)
    },
    '/transactionlist': async (fields) => {
      await giveCoins(fields.address ?? '')
      const isAsked = (entry: Entry) => omniTransfer(entry, addressOf)?.propertyId === Number(fields.propertyid)
      return page(ledger.historyOf(scriptOf(fields.address)).filter(isAsked), fields).map(omniRow)
    },
    '/transactioninfo': ({ transactionHash }) => omniRow(find(transactionHash)),
    '/sendRawTransactione': bitcoin['/sendRawTransactione']!,
  }

  /** Gives an address whole BRC-20 tokens. The next block confirms them. */
  async function payInscribed(to: string, ticker: string, amt: string): Promise<void> {
    indexer.issued.set(await pay(to, 546n), { tick: ticker, amt, to })
  }
  const indexer = brc20Indexer(ledger, addressOf, (address, ticker) =>
    welcome(`${address} ${ticker}`, () => payInscribed(address, ticker, '1000')),
  )

  /** The public explorer, of which the indexer's client asks the height of the chain. */
  const pages = explorer(() => [...ledger.transactions.values()])
  const publicExplorer: Server = (path, _, headers) => {
    if (path === '/api/blocks/tip/height') return ledger.height
    return path.startsWith('/tx/') ? pages('/Transactionpage', { data: path.slice('/tx/'.length) }, headers) : undefined
  }

  const servers: Servers = {
    '/api/btc/v2': serve(bitcoin, tick),
    '/api/omni/v2': serve(omni, tick),
    '/api/btc20/v1': indexer.handle,
    '/btc-explorer': publicExplorer,
  }
  return { servers, ledger, pay, payInscribed, mine, drop: (hash: string) => ledger.drop(hash), close }
}
