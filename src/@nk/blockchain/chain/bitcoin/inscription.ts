import { utf8ToBytes } from '@noble/hashes/utils.js'
import { NETWORK, p2tr, Script, type ScriptType, Transaction } from '@scure/btc-signer'

// Inscriptions in a Taproot branch: https://docs.ordinals.com/inscriptions.html

export interface Inscription {
  contentType: Uint8Array
  content: Uint8Array
}
export interface Outpoint {
  txid: string
  index: number
  amount: bigint
}

const LEAF_VERSION = 0xc0

/** The text that moves an amount of a BRC-20 token, in whole tokens, to the owner of the inscribed output. */
export const transferText = (tick: string, amt: string): string =>
  JSON.stringify({ p: 'brc-20', op: 'transfer', tick, amt })

export const createTextInscription = (text: string): Inscription => ({
  contentType: utf8ToBytes('text/plain;charset=utf-8'),
  content: utf8ToBytes(text),
})

/** Spendable by the key's owner; the inscription stands in a branch that never runs. */
export const createInscriptionScript = (
  xOnlyPublicKey: Uint8Array,
  { contentType, content }: Inscription,
): ScriptType => [
  xOnlyPublicKey,
  'CHECKSIG',
  0,
  'IF',
  utf8ToBytes('ord'),
  Uint8Array.of(1), // the tag of the content type: pushed as a byte, not OP_1
  contentType,
  0,
  content,
  'ENDIF',
]

/** The Taproot output that commits to an inscription, and the script that reveals it. */
export function createCommitTxData(publicKey: Uint8Array, inscription: Inscription) {
  const internalKey = publicKey.slice(1)
  const outputScript = Script.encode(createInscriptionScript(internalKey, inscription))
  const payment = p2tr(internalKey, { script: outputScript, leafVersion: LEAF_VERSION }, NETWORK, true)
  return { outputScript, payment, revealAddress: payment.address! }
}

/** Spends the committed output through its script: from then on the inscription is on the chain, in the new output. */
export function createRevealTx(
  { payment }: Pick<ReturnType<typeof createCommitTxData>, 'payment'>,
  { txid, index, amount }: Outpoint,
  output: { script: Uint8Array; amount: bigint },
  privateKey: Uint8Array,
) {
  const transaction = new Transaction({ version: 2, allowUnknownInputs: true })
  // Without the internal key: it is the signer's own, and a signature by it alone would reveal nothing
  const { script, tapLeafScript } = payment
  transaction.addInput({ txid, index, tapLeafScript, witnessUtxo: { script, amount } })
  transaction.addOutput(output)
  transaction.signIdx(privateKey, 0)
  transaction.finalize()
  return { rawTx: transaction.hex, txId: transaction.id, txSize: transaction.vsize }
}
