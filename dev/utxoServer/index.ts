import { hex } from '@scure/base'
import { Address, Decimal, OutScript } from '@scure/btc-signer'
import type { Servers } from '../servers.ts'
import { fail, page, rowsOf, serve, type Answers } from './answers.ts'
import { decode, encode, feeOf, Ledger, sum, type Entry, type Output } from './ledger.ts'
import type { Node } from './node.ts'
import { dataScript, omniBalance, omniPayload, omniTransfer } from './omni.ts'

interface Options {
  /** Pays every address that asks for its balance, once. */
  faucet?: boolean
  /** Milliseconds from one block to the next; without it only `mine` makes blocks. */
  blockTime?: number
  /** Has the last word on transactions and makes the blocks. Its addresses look different, their hashes are the same. */
  node?: Node
}

const TETHER = 31
const TREASURY = '1BitcoinEaterAddressDontSendf59kuE'
const REGTEST = { bech32: 'rltc', pubKeyHash: 0x6f, scriptHash: 0x3a, wif: 0xef }

const scriptOf = (address = '') => hex.encode(OutScript.encode(Address().decode(address)))
const addressOf = (script: string) => {
  try {
    return Address().encode(OutScript.decode(hex.decode(script)) as ReturnType<ReturnType<typeof Address>['decode']>)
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

/** The data servers of Bitcoin and its Omni tokens, over a ledger in memory or a real node. */
export function utxoServer({ faucet = false, blockTime, node }: Options = {}) {
  const ledger = new Ledger(node ? 0 : 1)
  const welcomed = new Set<string>()
  const issued = new Set<string>()
  let clock: NodeJS.Timeout | undefined

  const mine = async () => ledger.mine(await node?.mine())

  async function send(raw: string): Promise<Entry> {
    await node?.call('sendrawtransaction', raw)
    return ledger.accept(raw)
  }

  /** Gives an address satoshis, or tokens when there is a property id. The next block confirms it. */
  async function pay(address: string, amount: bigint, propertyId?: number): Promise<string> {
    const isToken = propertyId !== undefined
    const satoshis = isToken ? 546n : amount
    const data = isToken ? omniPayload(propertyId, amount) : null
    const { hash } = await (node
      ? payFromNode(node, address, satoshis, data)
      : payFromTreasury(address, satoshis, data))
    if (isToken) issued.add(hash)
    return hash
  }

  function payFromTreasury(address: string, amount: bigint, data: string | null): Entry {
    const coin = ledger.mint(hex.decode(scriptOf(TREASURY)), amount + 1000n)
    const input = { txid: hex.decode(coin.hash), index: 0, finalScriptSig: new Uint8Array(), sequence: 0xffffffff }
    const outputs = [{ script: hex.decode(scriptOf(address)), amount }]
    if (data) outputs.push({ script: dataScript(data), amount: 0n })
    return ledger.accept(encode([input], outputs))
  }

  async function payFromNode({ call }: Node, address: string, amount: bigint, data: string | null): Promise<Entry> {
    const outputs = [{ [Address(REGTEST).encode(Address().decode(address))]: Decimal.encode(amount) }]
    if (data) outputs.push({ data })
    const draft = await call('createrawtransaction', [], outputs)
    const funded = await call<{ hex: string }>('fundrawtransaction', draft, { changePosition: 0 })
    const signed = await call<{ hex: string }>('signrawtransactionwithwallet', funded.hex)
    for (const { txid } of decode(signed.hex).inputs) {
      ledger.accept(await call('getrawtransaction', hex.encode(txid)))
    }
    return send(signed.hex)
  }

  async function welcome(address: string) {
    if (!faucet || welcomed.has(address)) return
    welcomed.add(address)
    await pay(address, 1000_00000000n, TETHER)
    await pay(address, 100_000_000n - 546n) // one bitcoin with what came along with the tokens
    await mine() // only confirmed coins can be spent
  }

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
      await welcome(btcAddress)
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
    }
  }

  const omni: Answers = {
    '/latestblocknum': () => ledger.height,
    '/balance': async ({ usdtAddress = '', propertyid }) => {
      await welcome(usdtAddress)
      return String(omniBalance(ledger.transactions.values(), issued, addressOf, usdtAddress, Number(propertyid)))
    },
    '/transactionlist': (fields) => {
      const isAsked = (entry: Entry) => omniTransfer(entry, addressOf)?.propertyId === Number(fields.propertyid)
      return page(ledger.historyOf(scriptOf(fields.address)).filter(isAsked), fields).map(omniRow)
    },
    '/transactioninfo': ({ transactionHash }) => omniRow(find(transactionHash)),
    '/sendRawTransactione': bitcoin['/sendRawTransactione']!,
  }

  const tick = () => {
    if (blockTime) clock ??= setInterval(mine, blockTime).unref()
  }
  const servers: Servers = { '/api/btc/v2': serve(bitcoin, tick), '/api/omni/v2': serve(omni, tick) }
  return { servers, pay, mine, drop: (hash: string) => ledger.drop(hash), close: () => clearInterval(clock) }
}
