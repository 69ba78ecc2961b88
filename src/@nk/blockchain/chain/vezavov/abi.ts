import { type AbiCoder, AbiLib } from '../evm/abi'
import { jxAddresses } from './address'

const { isJXAddress, toJXAddress, toLegacyAddress } = jxAddresses
const SELECTOR = 10 // characters, with "0x"

/** The standard coder, but the word of an address holds all its 23 bytes. */
export const vezavovAbi: AbiCoder = {
  encodeMethod(entry, values) {
    const isAddress = (i: number) => entry.inputs[i]?.type === 'address'
    const wrong = values.findIndex((value, i) => isAddress(i) && !isJXAddress(String(value)))
    if (wrong >= 0) throw new Error(`This is no address: ${String(values[wrong])}`)

    // The function's signature still says "address", so selector and words come from two encodings
    const short = values.map((value, i) => (isAddress(i) ? toLegacyAddress(String(value)) : value))
    const inputs = entry.inputs.map((input, i) => (isAddress(i) ? { ...input, type: 'uint184' } : input))
    const selector = AbiLib.encodeMethod(entry, short).slice(2, SELECTOR)
    return `0x${selector}${AbiLib.encodeMethod({ ...entry, inputs }, values).slice(SELECTOR)}`
  },

  decodeMethod: (entry, result) =>
    AbiLib.decodeMethod(entry, result).map((value, i) =>
      entry.outputs[i]?.type === 'address' ? toJXAddress(String(value)) : value,
    ),
}
