import { createHash } from 'node:crypto'
import type { WebSocket, WebSocketServer } from 'ws'
import type { Server } from '../servers.ts'
import { type Entry, Ledger, type Options } from './ledger.ts'

interface Extra {
  readonly tag: number
  /** In place of the ledger's own: payments in other currencies, and partial ones. */
  readonly fields: object
  readonly delivered: unknown
}
type Command = Readonly<Record<string, string>>

const XRP = 1_000_000n
/** What an account must hold to exist. */
const RESERVE = XRP
const YEAR_2000 = 946_684_800

class Refusal extends Error {}

function entryOf({ hash, from, to, amount, fee, sequence, block, time, hasFailed, ...extra }: Entry<Extra>) {
  const payment = { Account: from, Destination: to, Amount: String(amount), Fee: String(fee), Sequence: sequence }
  const tx = { TransactionType: 'Payment', ...payment, DestinationTag: extra.tag, hash, ...extra.fields }
  if (!block) return { tx, validated: false }
  const result = hasFailed
    ? { TransactionResult: 'tecUNFUNDED_PAYMENT' }
    : { TransactionResult: 'tesSUCCESS', delivered_amount: extra.delivered ?? tx.Amount }
  const place = { ledger_index: block, date: Math.floor(time / 1000) - YEAR_2000 }
  return { tx: { ...tx, ...place }, meta: { ...result, TransactionIndex: 0 }, validated: true }
}
const engine = (engine_result: string, engine_result_message: string) => ({ engine_result, engine_result_message })

/** A ledger server's WebSocket commands over a ledger in memory. With a faucet each new address finds 1000 XRP. */
export function rippleServer(options: Options = {}) {
  const treasury = 'rHb9CJAWyB4rj91VRWn96DkukG4bwdtyTh'
  const ledger = new Ledger<Extra>({ ...options, treasury, gift: 1000n * XRP, hashOf: (hex) => hex.toUpperCase() })
  const nextSequence = (account: string) => ledger.sequence(account, true) + 1

  async function submit(blob: string) {
    const [codec, keys] = await Promise.all([import('ripple-binary-codec'), import('ripple-keypairs')])
    const tx = codec.decode(blob) as Command
    const { Account: from = '', Destination: to = '', SigningPubKey = '', TxnSignature = '' } = tx
    if (!keys.verify(codec.encodeForSigning(tx), TxnSignature, SigningPubKey)) throw new Refusal('invalidTransaction')
    if (keys.deriveAddress(SigningPubKey) !== from)
      return engine('tefBAD_AUTH', "Transaction's public key is not authorized.")
    const [sequence, amount, fee] = [Number(tx.Sequence), BigInt(tx.Amount!), BigInt(tx.Fee!)]
    if (sequence < nextSequence(from)) return engine('tefPAST_SEQ', 'This sequence number has already passed.')
    if (sequence > nextSequence(from)) return engine('terPRE_SEQ', 'Missing/inapplicable prior transaction.')
    if (fee < 10n) return engine('telINSUF_FEE_P', 'Fee insufficient.')
    if (!ledger.knows(to) && amount < RESERVE)
      return engine('tecNO_DST_INSUF_XRP', 'Destination does not exist. Too little XRP sent to create it.')
    const digest = createHash('sha512').update('TXN\0').update(blob, 'hex').digest('hex')
    const hash = digest.slice(0, 64).toUpperCase()
    ledger.accept({ hash, from, to, amount, fee, sequence, tag: Number(tx.DestinationTag ?? 0) })
    return engine('tesSUCCESS', 'The transaction was applied. Only final in a validated ledger.')
  }

  const commands: Record<string, (command: Command) => unknown> = {
    account_info({ account = '' }) {
      ledger.welcome(account)
      if (!ledger.knows(account)) throw new Refusal('actNotFound')
      const Balance = String(ledger.balance(account))
      return { account_data: { Account: account, Balance, Sequence: nextSequence(account), OwnerCount: 0 } }
    },
    account_tx({ account, limit, ledger_index_max, marker = '0' }) {
      const newest = Number(ledger_index_max)
      const entries = ledger.history(account).filter(({ block }) => newest < 0 || block <= newest)
      const end = Number(marker) + Number(limit)
      const transactions = entries.slice(Number(marker), end).map(entryOf)
      return { transactions, ...(end < entries.length && { marker: String(end) }) }
    },
    tx({ transaction }) {
      const entry = ledger.find(transaction)
      if (!entry) throw new Refusal('txnNotFound')
      const { tx, ...state } = entryOf(entry)
      return { ...tx, ...state }
    },
    submit: ({ tx_blob = '' }) => submit(tx_blob),
    fee: () => ({ drops: { base_fee: '10', minimum_fee: '10', open_ledger_fee: '10' } }),
  }

  async function respond(socket: WebSocket, text: string): Promise<void> {
    let id: unknown
    try {
      const command: Command = JSON.parse(text)
      id = command.id
      if (!Object.hasOwn(commands, command.command ?? '')) throw new Refusal('unknownCmd')
      const result = await commands[command.command!]!(command)
      socket.send(JSON.stringify({ id, type: 'response', status: 'success', result }))
    } catch (error) {
      const code = error instanceof Refusal ? error.message : 'invalidParams'
      socket.send(JSON.stringify({ id, type: 'response', status: 'error', error: code }))
    }
  }

  const sockets = new Set<WebSocket>()
  let starting: Promise<WebSocketServer> | undefined
  const upgrade: Server['upgrade'] = async (request, connection, head) => {
    ledger.start()
    starting ??= import('ws').then((ws) => new ws.WebSocketServer({ noServer: true }))
    ;(await starting).handleUpgrade(request, connection, head, (socket) => {
      sockets.add(socket)
      socket.on('close', () => sockets.delete(socket))
      socket.on('error', () => socket.terminate())
      socket.on('message', (data) => void respond(socket, String(data)))
    })
  }
  const handle: Server = Object.assign(() => undefined, { upgrade })
  return { handle, ledger, commands, sockets }
}
