import { hex } from '@scure/base'
import { formatUnits, parseUnits } from 'viem'
import type { Server } from '../servers.ts'
import { decode, feeOf, type Entry, type Ledger } from './ledger.ts'

interface Transfer {
  entry: Entry
  ticker: string
  from: string
  to: string
  amount: bigint
  /** A sender without enough moves nothing. */
  valid: boolean
}

const DECIMALS = 18
const found = (data: unknown) => ({ code: 0, msg: 'ok', data })

/** What the witness of a transaction reveals, if that is the text of a transfer. */
function inscriptionOf({ raw }: Entry): { tick: string; amt: string } | null {
  const script = decode(raw).witnesses?.[0]?.[1]
  const text = script && /\{"p":"brc-20","op":"transfer".*?\}/.exec(Buffer.from(script).toString())?.[0]
  return text ? JSON.parse(text) : null
}

const rowOf = ({ entry, amount, ...transfer }: Transfer) => ({
  ...transfer,
  txid: entry.hash,
  inscriptionId: `${entry.inputs[0]!.hash}i0`,
  amount: formatUnits(amount, DECIMALS),
  fee: Number(feeOf(entry)),
  height: entry.height || 4_194_303, // as UniSat's indexer has it
  blocktime: entry.height && entry.time,
  blockhash: entry.height ? hex.encode(Buffer.from(String(entry.height).padStart(32, '0'))) : '',
})

/**
 * An indexer of BRC-20 tokens over the ledger. A transfer is the first spending of an output that an inscription was
 * revealed into. `welcome` runs before an address's balance is told.
 */
export function brc20Indexer(
  ledger: Ledger,
  addressOf: (script: string) => string,
  welcome: (address: string, ticker: string) => Promise<void>,
) {
  /** By the hash of the transaction that stands for it: tokens that come from nobody's balance. */
  const issued = new Map<string, { tick: string; amt: string; to: string }>()

  function transferIn(entry: Entry) {
    const [input] = entry.inputs
    if (!input) return null
    const reveal = input.index === 0 && ledger.transactions.get(input.hash)
    const gift = issued.get(entry.hash)
    const inscription = gift ?? (reveal && inscriptionOf(reveal))
    if (!inscription) return null
    const parties = { from: addressOf(input.script), to: gift?.to ?? addressOf(entry.outputs[0]!.script) }
    return { entry, ticker: inscription.tick, amount: parseUnits(inscription.amt, DECIMALS), ...parties }
  }

  /** Oldest first. A transfer moves nothing before it has its block. */
  function index(ticker: string) {
    const balances = new Map<string, bigint>()
    const add = (address: string, amount: bigint) => balances.set(address, (balances.get(address) ?? 0n) + amount)
    const transfers: Transfer[] = []
    for (const entry of ledger.transactions.values()) {
      const transfer = transferIn(entry)
      if (transfer?.ticker !== ticker) continue
      const { from, to, amount } = transfer
      const isIssued = issued.has(entry.hash)
      const valid = isIssued || (balances.get(from) ?? 0n) >= amount
      if (valid && entry.height) {
        if (!isIssued) add(from, -amount)
        add(to, amount)
      }
      transfers.push({ ...transfer, valid })
    }
    return { balances, transfers }
  }

  const handle: Server = async (path, { start = '0', limit = '20' }, { authorization }) => {
    const [, address, held = '', operation] = /^\/address\/(\w+)\/brc20\/([^/]+)\/(info|history)$/.exec(path) ?? []
    const [, sent = '', hash] = /^\/brc20\/([^/]+)\/tx\/(\w+)\/history$/.exec(path) ?? []
    if (!address && !hash) return undefined
    if (!authorization?.startsWith('Bearer')) return { code: -1, msg: 'unauthorized', data: null }
    const ticker = decodeURIComponent(held || sent)
    if (address) await welcome(address, ticker)
    const { balances, transfers } = index(ticker)
    if (operation === 'info') return found({ availableBalance: formatUnits(balances.get(address!) ?? 0n, DECIMALS) })
    const asked = transfers.filter(({ entry, from, to }) =>
      hash ? entry.hash === hash : [from, to].includes(address!),
    )
    return found({
      detail: asked
        .toReversed()
        .slice(Number(start), Number(start) + Number(limit))
        .map(rowOf),
    })
  }
  return { handle, issued }
}
