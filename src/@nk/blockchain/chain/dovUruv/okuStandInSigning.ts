import { Script, RawOldTx } from '@scure/btc-signer/script.js'
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, concatBytes, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { schnorr } from '@core/keyCode'
import { reasonOf } from '@core/tools'
import type { OKUInput, OKULibraryKey, OKUOutput, OKUSignature, OKUTarget } from '../../../../platform/okuSignature'
import { hash160 } from '../utxo/address'
import { MATURE } from '../utxo/Crystal'
import { selectCoins } from '../utxo/selectCoins'
import { encodeTransaction, legacyDigest, transactionId } from '../utxo/sign'
import { addressOfHash, hashOfAddress } from './okuStandIn'

const TOO_LITTLE = 'The coins do not cover the amount and the fee.'

const twoBytes = (keyType: number) => Uint8Array.of(keyType >> 8, keyType & 255)
const addressOfKey = (publicKey: string) => addressOfHash(hash160(hexToBytes(publicKey)))
/** Texts of keys begin with four digits for the key type. */
const withoutType = (key: string) => hexToBytes(key.slice(4))
const publicKeyOf = (key: OKULibraryKey) => ('pubKey' in key ? key.pubKey : key.pubKeyArray.join(''))

function outputScript(address: string): Uint8Array {
  const hash = hashOfAddress(address)
  if (!hash) throw new Error('invalid address')
  return Uint8Array.of(hash.length, ...hash, 0xac) // CHECKSIG
}

/** An input carries a signature and the public key, or the position where the chain has seen that key already. */
const inputBytes = (hasPosition: boolean) => 41 + 65 + (hasPosition ? 16 : 35)

interface Choice {
  inputs: OKUInput[]
  outputs: OKUOutput[]
  fee: bigint
}

/** Newly mined coins stay out. What the targets and the fee leave goes to the target that takes all, else to `change`. */
function choose(
  targets: readonly OKUTarget[],
  offered: readonly OKUInput[],
  feeRate: string | number,
  hasPosition: boolean,
  change: string,
): Choice {
  const spendable = offered.filter(({ isCoinBase, height }) => !isCoinBase || height >= MATURE)
  const candidates = spendable.map((input) => ({ txId: input.txHash, vout: input.index, value: input.value, input }))
  const options = { dust: 1, inputBytes: inputBytes(hasPosition) }
  const total = spendable.reduce((sum, { value }) => sum + BigInt(value), 0n)
  const amounts = targets.map((target) => ('amount' in target ? BigInt(target.amount) : 0n))
  const pays = (rest: bigint) =>
    targets.map((target, n) => ({ address: target.address, value: 'amount' in target ? amounts[n]! : rest }))

  if (targets.some((target) => 'isPayAll' in target)) {
    const { fee } = selectCoins(candidates, pays(total + 1n), feeRate, options) // too much: the fee is that of all coins
    const rest = total - fee - amounts.reduce((sum, amount) => sum + amount, 0n)
    if (rest <= 0n) throw new Error(TOO_LITTLE)
    const outputs = pays(rest).map(({ address, value }) => ({ OwnerAddress: address, Satoshis: String(value) }))
    return { inputs: spendable, outputs, fee }
  }
  const { inputs, outputs, fee } = selectCoins(candidates, pays(0n), feeRate, options)
  if (!inputs || !outputs) throw new Error(TOO_LITTLE)
  return {
    inputs: inputs.map(({ input }) => input),
    outputs: outputs.map(({ address, value }) => ({ OwnerAddress: address ?? change, Satoshis: String(value) })),
    fee,
  }
}

const refusal = (error: unknown) => ({
  error: true as const,
  message: reasonOf(error),
})

/** What a stranger hands over to be signed must be no transaction's digest. */
const digestOfMessage = (message: string) => sha256(utf8ToBytes(`oku-standin message\n${message}`))

export const signing: Omit<OKUSignature, 'getSupportedKeyTypes' | 'validateAddress'> = {
  async createKeyWithSeed(seed, keyType) {
    const type = twoBytes(keyType)
    const secret = sha256(concatBytes(utf8ToBytes('oku-standin'), type, seed))
    const priKey = bytesToHex(concatBytes(type, secret))
    const pubKey = bytesToHex(concatBytes(type, schnorr.getPublicKey(secret)))
    return { address: addressOfKey(pubKey), type: keyType, priKey, priKeyStr: priKey, pubKey, pubKeyStr: pubKey }
  },

  async signMessage(message, key) {
    const SignerPubKey = publicKeyOf(key)
    const signature = schnorr.sign(digestOfMessage(message), withoutType(key.priKey))
    const data = { SignedMessage: bytesToHex(signature), SignerAddress: addressOfKey(SignerPubKey), SignerPubKey }
    return { error: false, data }
  },

  async verifySignedMessage(message, signedMessage, publicKey) {
    try {
      if (schnorr.verify(hexToBytes(signedMessage), digestOfMessage(message), withoutType(publicKey)))
        return { isVerify: true, data: { SignerAddress: addressOfKey(publicKey) } }
    } catch {
      // texts that are no signature or key
    }
    return { isVerify: false, message: 'The signature does not belong to this message and key.' }
  },

  async selectCoins(targets, inputs, feeRate, hasPublicKeyPos) {
    try {
      const { outputs, fee } = choose(targets, inputs, feeRate, hasPublicKeyPos, inputs[0]?.owner ?? '')
      return { error: false, data: { OutputCrystals: outputs, fee: String(fee) } }
    } catch (error) {
      return refusal(error)
    }
  },

  async createTransaction(targets, offered, key, { pubKeyPos, feeRate, version }) {
    try {
      const publicKey = publicKeyOf(key)
      const { inputs, outputs, fee } = choose(
        targets,
        offered,
        Number(feeRate) / 1000,
        !!pubKeyPos,
        addressOfKey(publicKey),
      )
      const unsigned = {
        version,
        inputs: inputs.map(({ txHash, index, value }) => ({ txid: txHash, index, amount: BigInt(value) })),
        outputs: outputs.map(({ OwnerAddress, Satoshis }) => {
          return { script: outputScript(OwnerAddress), amount: BigInt(Satoshis) }
        }),
      }
      const owner = pubKeyPos ? utf8ToBytes(pubKeyPos) : hexToBytes(publicKey)
      const scripts = inputs.map((input, n) => {
        const digest = legacyDigest(unsigned, n, outputScript(input.owner))
        return Script.encode([schnorr.sign(digest, withoutType(key.priKey)), owner])
      })
      const raw = encodeTransaction(unsigned, scripts)
      const data = {
        RawTxData: bytesToHex(raw),
        Hash: transactionId(raw),
        TxFee: String(fee),
        InputCrystals: inputs.map(({ txHash, index }) => ({ TransactionHash: txHash, OutIndex: index })),
        OutputCrystals: outputs.map((output, OutIndex) => {
          return { ...output, Script: bytesToHex(unsigned.outputs[OutIndex]!.script), OutIndex }
        }),
      }
      return { error: false, data }
    } catch (error) {
      return refusal(error)
    }
  },

  async decodeTransaction(rawTx) {
    try {
      const raw = hexToBytes(rawTx)
      const { inputs, outputs, lockTime } = RawOldTx.decode(raw)
      if (lockTime !== 0) throw new Error('The transaction is locked.')
      if (inputs.some(({ finalScriptSig }) => Script.decode(finalScriptSig).length !== 2))
        throw new Error('An input is not signed.')
      const OutputCrystals = outputs.map(({ script, amount }, OutIndex) => {
        const OwnerAddress = addressOfHash(script.subarray(1, -1))
        if (bytesToHex(outputScript(OwnerAddress)) !== bytesToHex(script)) throw new Error('An output has no address.')
        return { OwnerAddress, Satoshis: String(amount), Script: bytesToHex(script), OutIndex }
      })
      const InputCrystals = inputs.map(({ txid, index }) => ({ TransactionHash: bytesToHex(txid), OutIndex: index }))
      return {
        error: false,
        data: { RawTxData: bytesToHex(raw), Hash: transactionId(raw), InputCrystals, OutputCrystals },
      }
    } catch (error) {
      return refusal(error)
    }
  },
}
