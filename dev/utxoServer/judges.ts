import { createVirtualMachineBCH, createVirtualMachineXEC, decodeTransactionUnsafe } from '@bitauth/libauth'
import { LockingScript, Spend } from '@bsv/sdk/script'
import { Transaction } from '@bsv/sdk/transaction'
import { secp256k1 } from '@noble/curves/secp256k1.js'
import { blake2b } from '@noble/hashes/blake2.js'
import { hex } from '@scure/base'
import { RawOldTx, Script } from '@scure/btc-signer/script.js'
import { hash160, sha256x2 } from '@scure/btc-signer/utils.js'
import { fail } from './answers.ts'
import { type Ledger, type Output, read, type Read } from './ledger.ts'

// What stands in for a node's verdict on signatures: the chain's script machine where a package has one, else a digest
// that shares no code with the app's

export type Judge = 'bch' | 'xec' | 'bsv' | 'legacy' | 'zcash'
/** The form of Zcash's transactions, and the network upgrade that is in force. */
export interface Upgrade {
  readonly version: number
  readonly group: number
  readonly branch: number
}

export const FAILED = 'mandatory-script-verify-flag-failed'
const NU5: Upgrade = { version: 4, group: 0x892f2085, branch: 0xc2d6d0b4 }

/** Throws a node's words unless every input is signed by its owner. Gives what the ledger has to know of the bytes. */
export function check(judge: Judge, raw: string, ledger: Ledger, upgrade = NU5): Read {
  if (judge === 'zcash') return checkZcash(Buffer.from(raw, 'hex'), ledger, upgrade)
  const known = read(raw)
  const spent = spentBy(known.tx, ledger)
  if (judge === 'legacy') checkKeys(known.tx, spent, (n) => legacyDigest(known.tx, n, spent[n]!))
  else if (judge === 'bsv') checkBsv(raw, spent)
  else {
    const machine = judge === 'bch' ? createVirtualMachineBCH() : createVirtualMachineXEC()
    const sourceOutputs = spent.map(({ script, amount }) => ({
      lockingBytecode: hex.decode(script),
      valueSatoshis: amount,
    }))
    const verdict = machine.verify({ sourceOutputs, transaction: decodeTransactionUnsafe(hex.decode(raw)) })
    if (verdict !== true) fail(`${FAILED} (${verdict})`)
  }
  return known
}

const spentBy = ({ inputs }: Read['tx'], ledger: Ledger): Output[] =>
  inputs.map(
    ({ txid, index }) =>
      ledger.transactions.get(hex.encode(txid))?.outputs[index] ?? fail('bad-txns-inputs-missingorspent'),
  )

function checkBsv(raw: string, spent: readonly Output[]): void {
  const { version, inputs, outputs, lockTime } = Transaction.fromHex(raw)
  for (const [inputIndex, input] of inputs.entries()) {
    const { hash, index, script, amount } = spent[inputIndex]!
    const spend = new Spend({
      sourceTXID: hash,
      sourceOutputIndex: index,
      sourceSatoshis: Number(amount),
      lockingScript: LockingScript.fromHex(script),
      transactionVersion: version,
      otherInputs: inputs.toSpliced(inputIndex, 1),
      outputs,
      unlockingScript: input.unlockingScript!,
      inputSequence: input.sequence!,
      inputIndex,
      lockTime,
      verifyFlags: ['SIGHASH_FORKID', 'STRICTENC', 'LOW_S', 'UTXO_AFTER_GENESIS'], // a node's; by itself it takes any hash type
    })
    try {
      if (!spend.validate()) fail('false')
    } catch (error) {
      fail(`${FAILED} (${(error as Error).message.split('\n')[0]})`)
    }
  }
}

/** Inputs that pay to the hash of a key, signed over all inputs and outputs. */
function checkKeys({ inputs }: Read['tx'], spent: readonly Output[], digestOf: (n: number) => Uint8Array): void {
  for (const [n, { finalScriptSig }] of inputs.entries()) {
    const [signature, key] = Script.decode(finalScriptSig)
    const isSigned =
      signature instanceof Uint8Array &&
      key instanceof Uint8Array &&
      spent[n]!.script === `76a914${hex.encode(hash160(key))}88ac` &&
      signature.at(-1) === 1 &&
      secp256k1.verify(signature.slice(0, -1), digestOf(n), key, { prehash: false, format: 'der' })
    if (!isSigned) fail(FAILED)
  }
}

function legacyDigest(tx: Read['tx'], signed: number, { script }: Output): Uint8Array {
  const inputs = tx.inputs.map((input, n) => ({ ...input, finalScriptSig: hex.decode(n === signed ? script : '') }))
  return sha256x2(RawOldTx.encode({ ...tx, inputs }), Uint8Array.of(1, 0, 0, 0))
}

// Zcash, in hexadecimal text

const little = (value: number | bigint, bytes: number) =>
  hex.encode(hex.decode(value.toString(16).padStart(bytes * 2, '0')).toReversed())
/** Scripts here are shorter than 253 bytes. */
const withLength = (script: string) => little(script.length / 2, 1) + script
const blake = (name: string, content: string, branch = '') => {
  const personalization = Buffer.concat([Buffer.from(name), Buffer.from(branch, 'hex')])
  return hex.encode(blake2b(hex.decode(content), { dkLen: 32, personalization }))
}

function checkZcash(bytes: Buffer, ledger: Ledger, { version, group, branch: number }: Upgrade): Read {
  const raw = bytes.toString('hex')
  const branch = little(number, 4)
  const start = little(0x80000000 + version, 4) + little(group, 4) + (version === 5 ? branch : '')
  if (!raw.startsWith(start)) fail('bad-tx-version-group-id')
  if (!raw.endsWith('000000')) fail('no shielded parts here')
  const [head, body, limits] =
    version === 5
      ? [raw.slice(0, 40), raw.slice(40, -6), raw.slice(24, 40)]
      : [start, raw.slice(16, -38), raw.slice(-38, -22)]
  const expiry = Buffer.from(limits, 'hex').readUInt32LE(4)
  if (expiry > 0 && expiry <= ledger.height) fail('tx-expired')

  const tx = RawOldTx.decode(hex.decode(`00000000${body}00000000`))
  const spent = spentBy(tx, ledger)
  const points = tx.inputs.map(({ txid, index }) => hex.encode(txid.toReversed()) + little(index, 4))
  const sequences = tx.inputs.map(({ sequence }) => little(sequence, 4))
  const outputs = tx.outputs.map(({ amount, script }) => little(amount, 8) + withLength(hex.encode(script)))
  const amounts = spent.map(({ amount }) => little(amount, 8))
  const scripts = spent.map(({ script }) => withLength(script))
  const [P, S, O] = [
    ['Prevout', points],
    ['Sequenc', sequences],
    ['Outputs', outputs],
  ].map(([name, list]) => blake(`${version === 5 ? 'ZTxId' : 'Zcash'}${name}Hash`, (list as string[]).join(''))) as [
    string,
    string,
    string,
  ]

  if (version === 4) {
    const common = `${head}${P}${S}${O}${'00'.repeat(96)}${limits}${'00'.repeat(8)}01000000`
    checkKeys(tx, spent, (n) =>
      hex.decode(blake('ZcashSigHash', common + points[n] + scripts[n] + amounts[n] + sequences[n], branch)),
    )
    return { tx, hash: hex.encode(sha256x2(bytes).toReversed()) }
  }
  const shielded = blake('ZTxIdSaplingHash', '') + blake('ZTxIdOrchardHash', '')
  const root = (transparent: string) =>
    hex.decode(
      blake(
        'ZcashTxHash_',
        blake('ZTxIdHeadersHash', head) + blake('ZTxIdTranspaHash', transparent) + shielded,
        branch,
      ),
    )
  const coins = blake('ZTxTrAmountsHash', amounts.join('')) + blake('ZTxTrScriptsHash', scripts.join(''))
  checkKeys(tx, spent, (n) =>
    root(`01${P}${coins}${S}${O}${blake('Zcash___TxInHash', `${points[n]}${amounts[n]}${scripts[n]}${sequences[n]}`)}`),
  )
  return { tx, hash: hex.encode(root(P + S + O).toReversed()) }
}
