import { bytesToHex } from '@noble/hashes/utils.js'
import { Script } from '@scure/btc-signer/script.js'
import { equalBytes } from '@scure/btc-signer/utils.js'
import { Tools } from '@core/tools'
import { hash160, keyHashScript } from './address'
import { ruleOf, type SigningRule, type UnsignedTransaction } from './sign'
import { isSignatureOf } from './signature'

/** Where each of the wanted stands among the given. Throws unless both hold the same. */
function placesOf<Wanted, Given>(
  wanted: readonly Wanted[],
  given: readonly Given[],
  isSame: (a: Wanted, b: Given) => boolean,
): number[] {
  const places: number[] = []
  for (const one of wanted) places.push(given.findIndex((other, n) => !places.includes(n) && isSame(one, other)))
  if (places.includes(-1) || wanted.length !== given.length) throw new Error('It has other inputs or outputs.')
  return places
}

/**
 * Throws unless the bytes spend and pay exactly what is wanted, each input signed by the key of the sender's script.
 * A device may put inputs and outputs in an order of its own: `places` tells where the wanted outputs stand.
 */
export function checkSigned(wanted: UnsignedTransaction, sender: Uint8Array, txHex: string, rule: SigningRule) {
  const { digest, hashType, encode, decode, id } = ruleOf(rule)
  const raw = Tools.hexToBytes(txHex)
  const { version, inputs, outputs } = decode(raw)
  const places = placesOf(wanted.outputs, outputs, (a, b) => a.amount === b.amount && equalBytes(a.script, b.script))
  const spent = placesOf(inputs, wanted.inputs, (a, b) => bytesToHex(a.txid) === b.txid && a.index === b.index)
  const signed = { ...wanted, version, inputs: spent.map((n) => wanted.inputs[n]!), outputs }
  const scripts = inputs.map(({ finalScriptSig }) => finalScriptSig)
  // A lock time would let the payment turn up long after the user has given it up
  if (!equalBytes(encode(signed, scripts), raw)) throw new Error('It is locked, or may be replaced.')

  for (const [n, script] of scripts.entries()) {
    const [signature, key, more] = Script.decode(script)
    if (!(signature instanceof Uint8Array) || !(key instanceof Uint8Array) || more !== undefined)
      throw new Error('An input is not signed.')
    const isSenders = equalBytes(keyHashScript(hash160(key)), sender) && signature.at(-1) === hashType
    if (!isSenders || !isSignatureOf(signature, digest(signed, n, sender), key))
      throw new Error('Another key has signed it.')
  }
  return { hash: id(raw, signed), rawTx: bytesToHex(raw), places }
}
