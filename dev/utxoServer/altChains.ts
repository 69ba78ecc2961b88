import { sha256 } from '@noble/hashes/sha2.js'
import { createBase58check, hex } from '@scure/base'
import { Address, NETWORK, OutScript } from '@scure/btc-signer'
import { fail, page, rowsOf, serve, type Answers } from './answers.ts'
import { type ChainOptions, type Destination, openChain } from './chain.ts'
import type { Judge, Upgrade } from './judges.ts'
import { sum } from './ledger.ts'

interface Dialect {
  /** Version bytes of the addresses, and the prefix of those with a witness. */
  readonly addresses: readonly [key: string, script: string, bech32?: string]
  /** The field of the address in requests for balance and outputs, and in those for lists. */
  readonly fields: readonly [address: string, list: string]
  readonly details?: readonly [path: string, hash: string]
  readonly heightInRecord?: true
  /** The lowest rate; null where the server tells none. */
  readonly fee: number | null
  readonly judge: Judge
  /** Whole coins from the faucet. */
  readonly gift: bigint
}

const cash = { addresses: ['00', '05'], fee: 1, gift: 10n } as const
/** Written apart from the app's records, so that client and server can't agree on a mistake. */
const dialects = {
  BCH: { ...cash, fields: ['bchAddress', 'address'], judge: 'bch' },
  BCHA: { ...cash, fields: ['bchAddress', 'address'], judge: 'xec' },
  BSV: { ...cash, fields: ['addr', 'addr'], details: ['/txinfo', 'txId'], judge: 'bsv' },
  LTC: { addresses: ['30', '32', 'ltc'], fields: ['addr', 'addr'], fee: null, judge: 'legacy', gift: 10n },
  NMC: { addresses: ['34', '0d', 'nc'], fields: ['addr', 'addr'], fee: 5, judge: 'legacy', gift: 10n },
  DOGE: {
    addresses: ['1e', '16'],
    fields: ['dogeAddress', 'address'],
    heightInRecord: true,
    fee: 1000,
    judge: 'legacy',
    gift: 1000n,
  },
  ZEC: { addresses: ['1cb8', '1cbd'], fields: ['addr', 'addr'], fee: 50, judge: 'zcash', gift: 10n },
} satisfies Record<string, Dialect>
export type AltChainKey = keyof typeof dialects

const base58 = createBase58check(sha256)

function addressCoder([key, script, bech32]: Dialect['addresses']) {
  const witness = Address({ ...NETWORK, bech32: bech32 ?? '' })
  return {
    scriptOf(address = ''): string {
      if (bech32 && address.startsWith(`${bech32}1`)) return hex.encode(OutScript.encode(witness.decode(address)))
      const text = hex.encode(base58.decode(address))
      const [version, hash] = [text.slice(0, -40), text.slice(-40)]
      if (version === key) return `76a914${hash}88ac`
      return version === script ? `a914${hash}87` : fail('address of another chain')
    },
    addressOf(output: string): string {
      if (/^76a914.{40}88ac$/.test(output)) return base58.encode(hex.decode(key + output.slice(6, 46)))
      if (/^a914.{40}87$/.test(output)) return base58.encode(hex.decode(script + output.slice(4, 44)))
      const hasWitness = bech32 && /^(0014|0020|5120)/.test(output)
      return hasWitness ? witness.encode(OutScript.decode(hex.decode(output)) as Destination) : ''
    },
  }
}

interface Options extends ChainOptions {
  /** What Zcash takes; without it, what the build signs by default. */
  upgrade?: Upgrade
}

/** The data server of one of Bitcoin's relatives. Without a node, the chain's judge checks every signature. */
export function altChainServer(key: AltChainKey, options: Options = {}) {
  const {
    addresses,
    fields,
    details: [detailsPath, hashField] = ['/transactioninfo', 'transactionHash'],
    heightInRecord,
    fee,
    judge,
    gift,
  }: Dialect = dialects[key]
  const chain = openChain(options)
  const { ledger } = chain
  const { scriptOf, addressOf } = addressCoder(addresses)
  const { find, details } = rowsOf(ledger, addressOf)
  const welcomed = new Set<string>()

  const pay = async (address: string, amount: bigint) => (await chain.pay(scriptOf(address), amount)).hash

  async function send(raw: string): Promise<string> {
    if (options.node) return (await chain.send(raw)).hash
    // The script machines are big: they wait for the first payment
    const { check } = await import('./judges.ts')
    return ledger.accept(raw, check(judge, raw, ledger, options.upgrade)).hash
  }

  const answers: Answers = {
    '/latestblocknum': () => (heightInRecord ? { blockNumber: ledger.height } : ledger.height),
    ...(fee && { '/fee': () => ({ safeLow: fee, standard: fee, fast: fee * 2, fastest: fee * 4 }) }),
    '/balance': async ({ [fields[0]]: address = '' }) => {
      if (options.faucet && !welcomed.has(address)) {
        welcomed.add(address)
        await pay(address, gift * 100_000_000n)
        await chain.mine() // only confirmed coins can be spent
      }
      return String(sum(ledger.unspentOf(scriptOf(address))))
    },
    '/utxo': ({ [fields[0]]: address }) =>
      ledger.unspentOf(scriptOf(address)).map(({ hash, index, script, amount }) => {
        return { txHash: hash, index, script, value: String(amount), height: find(hash).height }
      }),
    '/transactionlist': (asked) => page(ledger.historyOf(scriptOf(asked[fields[1]])), asked).map(details),
    [detailsPath]: ({ [hashField]: hash }) => details(find(hash)),
    '/sendRawTransactione': ({ signedTransactionData = '' }) => send(signedTransactionData),
  }

  return {
    path: `/api/${key.toLowerCase()}/v2`,
    handle: serve(answers, chain.tick),
    ledger,
    pay,
    mine: chain.mine,
    /** What an address holds, with what waits for a block. */
    balanceOf: (address: string) => sum(ledger.unspentOf(scriptOf(address))),
    close: chain.close,
  }
}

/** All seven, by their paths. */
export function altChainServers(options: Options = {}) {
  const all = (Object.keys(dialects) as AltChainKey[]).map((key) => altChainServer(key, options))
  return Object.fromEntries(all.map(({ path, handle }) => [path, handle]))
}
