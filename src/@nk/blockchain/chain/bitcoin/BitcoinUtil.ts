import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { secp256k1 } from '@core/keyCode'
import { hexText } from '../hexText'
import { unitsOf, valueFormatter } from '../units'
import { type AddressNet, decodeAddress, decodeSegWit, hash160, hashToAddress, segWitAddress } from '../utxo/address'

const unitMap = { sat: 1, ubc: 100, mbc: 100_000, btc: 100_000_000 }

export const mainNet = { p2pkh: [0x00], p2sh: [0x05], bech32: 'bc', wif: 0x80 } satisfies AddressNet
const testNet = { p2pkh: [0x6f], p2sh: [0xc4], bech32: 'tb', wif: 0xef } satisfies AddressNet
export const netNamed = (networkName: string) => (networkName === 'Testnet3' ? testNet : mainNet)

export const formatBTCValue = valueFormatter(unitMap, ['sat', 'mbc', 'btc'])

export const BitcoinUtil = {
  ...unitsOf(unitMap, { coin: 'btc', toSmallest: 'toSatoshi', toCoin: 'toBTC', fromFiat: 'fiatToSatoshi' }),
  ...hexText,

  isValidatdAduriAddress: (address: string, networkName = 'Mainnet'): boolean =>
    decodeAddress(address, netNamed(networkName)) !== null,
  toMachineAddress: (address: string): string => address,
  toHumanAddress: (address: string): string => address,

  /** The script that M of the keys satisfy. They stand in the order given. */
  redeemScriptFromPubs(publicKeys: readonly string[] | null | undefined, m: number): Uint8Array | null {
    if (!publicKeys) return null
    const keys = publicKeys.map((key) => hexToBytes(key))
    if (!keys.every((key) => secp256k1.utils.isValidPublicKey(key))) throw new Error('invalid public key')
    if (!(m >= 1 && m <= keys.length && keys.length <= 16)) throw new Error('invalid number of signatures')
    const pushes = keys.flatMap((key) => [key.length, ...key])
    const script = Uint8Array.of(0x50 + m, ...pushes, 0x50 + keys.length, 0xae) // OP_M … OP_N CHECKMULTISIG
    // No input can carry a longer one: the coins would be lost
    if (script.length > 520) throw new Error('too many keys for one address')
    return script
  },
  /** The keys of such a script in their order, and how many of them must sign. */
  analyzeRedeemScript(script: string): { pubkeys: string[]; m: number } {
    const bytes = hexToBytes(script)
    const pubkeys: string[] = []
    let at = 1
    for (let end = 0; bytes[at] === 33 || bytes[at] === 65; at = end) {
      end = at + 1 + bytes[at]!
      pubkeys.push(bytesToHex(bytes.subarray(at + 1, end)))
    }
    const m = bytes[0]! - 0x50
    const isWhole = bytes.length === at + 2 && bytes[at] === 0x50 + pubkeys.length && bytes[at + 1] === 0xae
    if (!isWhole || m < 1 || m > pubkeys.length) throw new Error('invalid redeem script')
    return { pubkeys, m }
  },
  multisigAddressFromPubs(publicKeys: readonly string[] | null | undefined, m: number): string | null {
    const script = BitcoinUtil.redeemScriptFromPubs(publicKeys, m)
    return script && hashToAddress(hash160(script), mainNet.p2sh)
  },

  /** The address of the same key in the other form. Null for an address of a script: it has none that can be spent from. */
  toSegWitAddress(address: string | null | undefined): string | null {
    if (!address) return null
    const to = decodeAddress(address, mainNet)
    if (!to || to.type === 'witness') throw new Error('invalid address')
    return to.type === 'p2pkh' ? segWitAddress(0, to.hash, mainNet.bech32) : null
  },
  toLegacyAddress(address: string | null | undefined): string | null {
    if (!address) return null
    const to = decodeSegWit(address, mainNet.bech32)
    if (!to) throw new Error('invalid address')
    return to.hash.length === 20 ? hashToAddress(to.hash, mainNet.p2pkh) : null
  },
}

/** The same for every spelling of a key: either letter case, compressed or not. Null for what is no point of the curve. */
export function pointOf(publicKey: string): string | null {
  try {
    return secp256k1.Point.fromHex(publicKey).toHex()
  } catch {
    return null
  }
}

/** Whether the address is that of the script, and the script has just these keys, each once, and this M. */
export function isAddressOf(
  address: string,
  redeemScript: string,
  publicKeys: readonly string[],
  signTotal: number,
): boolean {
  try {
    const { pubkeys, m } = BitcoinUtil.analyzeRedeemScript(redeemScript)
    const given = publicKeys.map((key) => key.toLowerCase())
    const hasTheseKeys = given.length === pubkeys.length && pubkeys.every((key) => given.includes(key))
    const isEachOnce = new Set(pubkeys.map(pointOf)).size === pubkeys.length
    return hasTheseKeys && isEachOnce && m === signTotal && BitcoinUtil.multisigAddressFromPubs(pubkeys, m) === address
  } catch {
    return false // no such script at all
  }
}
