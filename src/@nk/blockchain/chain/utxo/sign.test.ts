import { secp256k1 } from '@noble/curves/secp256k1.js'
import { hexToBytes } from '@noble/hashes/utils.js'
import { Transaction } from '@scure/btc-signer'
import { expect, it } from 'vitest'
import { hash160, keyHashScript } from './address'
import { encodeTransaction, signTransaction, transactionId } from './sign'

it('gives the same bytes as another signer', () => {
  const privateKey = hexToBytes('11'.repeat(32))
  const publicKey = secp256k1.getPublicKey(privateKey)
  const script = keyHashScript(hash160(publicKey))
  const funding = {
    version: 1,
    inputs: [{ txid: '22'.repeat(32), index: 3, amount: 0n }],
    outputs: [1000n, 2500n].map((amount) => ({ amount, script })),
  }
  const previous = encodeTransaction(funding, [])
  const txid = transactionId(previous)
  const tx = {
    version: 2,
    inputs: [
      { txid, index: 1, amount: 2500n },
      { txid, index: 0, amount: 1000n },
    ],
    outputs: [{ amount: 3000n, script }],
  }

  const other = new Transaction({ version: 2 })
  for (const { index } of tx.inputs) other.addInput({ txid, index, nonWitnessUtxo: previous })
  other.addOutput(tx.outputs[0]!)
  other.sign(privateKey)
  other.finalize()
  expect(signTransaction(tx, { privateKey, publicKey }, 'legacy')).toEqual({ hash: other.id, rawTx: other.hex })
})
