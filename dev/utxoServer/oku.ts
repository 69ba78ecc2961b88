import { schnorr } from '@noble/curves/secp256k1.js'
import { bech32m, hex } from '@scure/base'
import { RawOldTx, Script } from '@scure/btc-signer/script.js'
import { equalBytes, hash160, sha256x2 } from '@scure/btc-signer/utils.js'
import { fail, page, rowsOf, serve, type Answers } from './answers.ts'
import { FAILED } from './judges.ts'
import { decode, encode, Ledger, sum, type Entry, type Output } from './ledger.ts'

interface Options {
  /** Pays every address that asks for its balance, once. */
  faucet?: boolean
  /** Milliseconds from one block to the next; without it only `mine` makes blocks. */
  blockTime?: number
  /** Of the newest block. */
  height?: number
}

const PREFIX = 'okusim'
const TREASURY = bech32m.encode(PREFIX, bech32m.toWords(new Uint8Array(20)))
const COIN = 100_000_000n
const NO_SCRIPT = new Uint8Array()

const scriptOf = (address = '') => {
  const { prefix, words } = bech32m.decode(address as `${string}1${string}`)
  if (prefix !== PREFIX) throw new Error('address of another chain')
  return hex.encode(Script.encode([bech32m.fromWords(words), 'CHECKSIG']))
}
const hashIn = (script: string) => Script.decode(hex.decode(script))[0] as Uint8Array
const addressOf = (script: string) => bech32m.encode(PREFIX, bech32m.toWords(hashIn(script)))

/** Where the chain has a public key, for transactions that leave it out. */
const positionOf = ({ height, position }: Entry) => `${height}-${position}`

/** What the chain lets sign: from this height on, in this version, these key types. */
const forks: [height: number, version: number, keyTypes: number[]][] = [
  [267120, 101, [0, 262, 265, 268, 274, 280, 286, 513, 1537]],
  [0, 1, [0]],
]

/** The data server of the OKU chain, for the signatures of the stand-in that the app has without a native library. */
export function okuServer({ faucet = false, blockTime, height = 300_000 }: Options = {}) {
  const ledger = new Ledger()
  ledger.height = height
  const { find, details } = rowsOf(ledger, addressOf)
  const welcomed = new Set<string>()
  /** Public keys by the hash of the transaction that showed them first. */
  const keys = new Map<string, Uint8Array>()
  let clock: NodeJS.Timeout | undefined

  const keyAt = (position: string) =>
    [...keys].find(([hash]) => positionOf(find(hash)) === position)?.[1] ?? fail(`${FAILED} (no public key there)`)

  /** As a node does it: the key must belong to the coin, be of an allowed type, and have signed this very transaction. */
  function checkSignatures(raw: string) {
    const tx = decode(raw)
    const [, version, keyTypes] = forks.find(([from]) => ledger.height >= from)!
    if (tx.version !== version) fail('bad-txns-version')
    const shown: Uint8Array[] = []
    for (const [n, { txid, index, finalScriptSig }] of tx.inputs.entries()) {
      const [signature, owner] = Script.decode(finalScriptSig) as [Uint8Array, Uint8Array]
      const key = owner.length === 34 ? owner : keyAt(new TextDecoder().decode(owner))
      const { script } = find(hex.encode(txid)).outputs[index] ?? fail('bad-txns-inputs-missingorspent')
      const inputs = tx.inputs.map((input, i) => ({
        ...input,
        finalScriptSig: i === n ? hex.decode(script) : NO_SCRIPT,
      }))
      const digest = sha256x2(RawOldTx.encode({ ...tx, inputs }), Uint8Array.of(1, 0, 0, 0))
      if (!keyTypes.includes(key[0]! * 256 + key[1]!)) fail(`${FAILED} (key type not allowed)`)
      if (!equalBytes(hash160(key), hashIn(script))) fail(`${FAILED} (the key does not own the coin)`)
      if (!schnorr.verify(signature, digest, key.subarray(2))) fail(`${FAILED} (bad signature)`)
      shown.push(key)
    }
    return shown
  }

  function send(raw: string): string {
    const [key] = checkSignatures(raw)
    const { hash } = ledger.accept(raw)
    if (![...keys.values()].some((known) => equalBytes(known, key!))) keys.set(hash, key!)
    return hash
  }

  /** Gives an address coins. The next block confirms them. */
  function pay(address: string, amount: bigint): string {
    const { hash } = ledger.mint(hex.decode(scriptOf(TREASURY)), amount)
    const input = { txid: hex.decode(hash), index: 0, finalScriptSig: NO_SCRIPT, sequence: 0xffffffff }
    return ledger.accept(encode([input], [{ script: hex.decode(scriptOf(address)), amount }])).hash
  }
  /** The reward of a block, which matures for a hundred more. */
  const reward = (address: string, amount: bigint) => ledger.mint(hex.decode(scriptOf(address)), amount).hash
  const mine = (blocks = 1) => {
    for (let n = 0; n < blocks; n++) ledger.mine()
  }

  const isMined = (hash: string | null) => !!hash && find(hash).height > 0
  /** What waits for a block changes nothing here: the wallet applies that itself. */
  const confirmedOf = (address?: string): Output[] =>
    ledger
      .historyOf(scriptOf(address))
      .flatMap(({ outputs }) => outputs)
      .filter((output) => output.script === scriptOf(address) && isMined(output.hash) && !isMined(output.spentBy))

  const answers: Answers = {
    '/latestblocknum': () => ({ blockNumber: ledger.height }),
    '/balance': ({ okuAddress = '' }) => {
      if (faucet && !welcomed.has(okuAddress)) {
        welcomed.add(okuAddress)
        pay(okuAddress, 500n * COIN)
        mine()
      }
      return String(sum(ledger.unspentOf(scriptOf(okuAddress))))
    },
    '/utxo': ({ okuAddress }) =>
      confirmedOf(okuAddress).map(({ hash, index, script, amount }) => {
        const { height: block, isCoinBase } = find(hash)
        return { txHash: hash, index, script, value: String(amount), height: block, coinBase: isCoinBase }
      }),
    '/publickeypos': ({ addr = '' }) => {
      const hash = [...keys].find(([, key]) => equalBytes(hash160(key), hashIn(scriptOf(addr))))?.[0]
      return hash && isMined(hash) ? positionOf(find(hash)) : fail('not on the chain yet')
    },
    '/pendingtxs': ({ addr, size }) =>
      ledger
        .historyOf(scriptOf(addr))
        .filter((entry) => !entry.height)
        .slice(0, Number(size))
        .map(details),
    '/transactionlist': (fields) => page(ledger.historyOf(scriptOf(fields.address)), fields).map(details),
    '/transactioninfo': ({ transactionHash }) => details(find(transactionHash)),
    '/sendRawTransactione': ({ signedTransactionData = '' }) => send(signedTransactionData),
  }

  const handle = serve(answers, () => {
    if (blockTime) clock ??= setInterval(mine, blockTime, 1).unref()
  })
  /** For the explorer. */
  const newest = () => [...ledger.transactions.values()].toReversed()
  function drop(hash: string): void {
    ledger.drop(hash)
    keys.delete(hash)
  }
  return { handle, ledger, treasury: TREASURY, pay, reward, mine, drop, newest, close: () => clearInterval(clock) }
}
