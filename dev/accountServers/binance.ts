import { createHash } from 'node:crypto'
import { secp256k1 } from '@noble/curves/secp256k1.js'
import { ripemd160 } from '@noble/hashes/legacy.js'
import { bech32 } from '@scure/base'
import type { Server } from '../servers.ts'
import { type Entry, Ledger, type Options } from './ledger.ts'

interface Extra {
  readonly memo: string
  /** In place of the explorer's own: rows of other kinds and assets. */
  readonly row: object
}

const BNB = 10n ** 8n
const FEE = 7500n
const sha256 = (data: Uint8Array) => createHash('sha256').update(data).digest()
const addressOf = (hash: Uint8Array) => bech32.encodeFromBytes('bnb', hash)

function readNumber(bytes: Buffer): [value: bigint, rest: Buffer] {
  const length = bytes.findIndex((byte) => byte < 128) + 1
  const value = bytes.subarray(0, length).reduceRight((sum, byte) => (sum << 7n) | BigInt(byte & 127), 0n)
  return [value, bytes.subarray(length)]
}

/** The fields of an amino record that begins with the prefix of its type. */
function readRecord(record: Buffer, prefix = '') {
  if (!record.toString('hex').startsWith(prefix)) throw new Error('tx parse error')
  const [numbers, texts] = [new Map<bigint, bigint>(), new Map<bigint, Buffer>()]
  for (let rest = record.subarray(prefix.length / 2); rest.length > 0;) {
    const [tag, afterTag] = readNumber(rest)
    const [value, afterValue] = readNumber(afterTag)
    const length = tag & 7n ? Number(value) : 0
    if (tag & 7n) texts.set(tag >> 3n, afterValue.subarray(0, length))
    else numbers.set(tag >> 3n, value)
    if (afterValue.length === rest.length) throw new Error('tx parse error')
    rest = afterValue.subarray(length)
  }
  return {
    number: (field: bigint) => Number(numbers.get(field) ?? 0),
    bytes: (field: bigint) => texts.get(field) ?? Buffer.of(),
  }
}

function readTransfer(wire: Buffer) {
  const [length, body] = readNumber(wire)
  if (Number(length) !== body.length) throw new Error('tx parse error')
  const transaction = readRecord(body, 'f0625dee')
  const message = readRecord(transaction.bytes(1n), '2a2c87fa')
  const signer = readRecord(transaction.bytes(2n))
  const party = (field: bigint) => {
    const record = readRecord(message.bytes(field))
    const coin = readRecord(record.bytes(2n))
    return { address: addressOf(record.bytes(1n)), coins: [{ amount: coin.number(2n), denom: String(coin.bytes(1n)) }] }
  }
  return {
    input: party(1n),
    output: party(2n),
    memo: String(transaction.bytes(3n)),
    publicKey: signer.bytes(1n).subarray(5),
    signature: signer.bytes(2n),
    sequence: signer.number(4n),
  }
}

const coins = (smallest: bigint) => Number(smallest) / Number(BNB)
const rowOf = ({ hash, from, to, amount, fee, block, time, memo = '', row }: Entry<Extra>) => ({
  txHash: hash,
  txType: 'TRANSFER',
  timeStamp: time,
  blockHeight: block,
  fromAddr: from,
  toAddr: to,
  txFee: coins(fee),
  value: coins(amount),
  txAsset: 'BNB',
  memo,
  ...row,
})

/** The beacon chain's explorer and DEX API under one base. With a faucet each new address finds 10 BNB. */
export function binanceServer(options: Options = {}) {
  const treasury = addressOf(Buffer.alloc(20, 1))
  const ledger = new Ledger<Extra>({ ...options, treasury, gift: 10n * BNB, hashOf: (hex) => hex.toUpperCase() })
  const accountNumber = (address: string) => ledger.entries.findIndex(({ to }) => to === address) + 1

  function broadcast(wire: Buffer): string {
    const { input, output, memo, publicKey, signature, sequence } = readTransfer(wire)
    const from = input.address
    const document = JSON.stringify({
      account_number: String(accountNumber(from)),
      chain_id: 'Binance-Chain-Tigris',
      data: null,
      memo,
      msgs: [{ inputs: [input], outputs: [output] }],
      sequence: String(sequence),
      source: '0',
    })
    const asInGo = document.replaceAll('<', '\\u003c').replaceAll('>', '\\u003e').replaceAll('&', '\\u0026')
    const isOwner = addressOf(ripemd160(sha256(publicKey))) === from
    if (!isOwner || !secp256k1.verify(signature, Buffer.from(asInGo), publicKey))
      throw new Error('signature verification failed')
    if (sequence !== ledger.sequence(from, true)) throw new Error('Invalid sequence')
    if (JSON.stringify(input.coins) !== JSON.stringify(output.coins)) throw new Error("inputs and outputs don't match")
    const amount = BigInt(input.coins[0]!.amount)
    if (ledger.balance(from) < amount + FEE) throw new Error('insufficient fund')
    const hash = sha256(wire).toString('hex').toUpperCase()
    ledger.accept({ hash, from, to: output.address, amount, fee: FEE, sequence, memo })
    return hash
  }

  const handle: Server = (path, fields, _headers, body) => {
    ledger.start()
    const [, operation, address = ''] = path.split('/')
    switch (operation) {
      case 'blocks':
        return { blockArray: [{ blockHeight: ledger.height }] }
      case 'balances':
        ledger.welcome(address)
        return { balance: ledger.knows(address) ? [{ asset: 'BNB', free: coins(ledger.balance(address)) }] : [] }
      case 'account':
        if (!ledger.knows(address)) return undefined
        return { account_number: accountNumber(address), sequence: ledger.sequence(address, true) }
      case 'txs': {
        const [history, rows] = [ledger.history(fields.address), Number(fields.rows)]
        const start = (Number(fields.page) - 1) * rows
        return { txNums: history.length, txArray: history.slice(start, start + rows).map(rowOf) }
      }
      case 'tx': {
        const entry = ledger.find(fields.txHash)
        return entry?.block ? { ...rowOf(entry), sequence: entry.sequence } : undefined
      }
      case 'broadcast':
        try {
          return [{ code: 0, ok: true, hash: broadcast(Buffer.from(String(body), 'hex')) }]
        } catch (error) {
          return { error: { message: (error as Error).message } }
        }
    }
  }
  return { handle, ledger }
}
