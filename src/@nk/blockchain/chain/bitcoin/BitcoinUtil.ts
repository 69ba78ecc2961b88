import { hexText } from '../hexText'
import { unitsOf, valueFormatter } from '../units'
import { type AddressNet, decodeAddress, decodeSegWit, hashToAddress, segWitAddress } from '../utxo/address'

const unitMap = { sat: 1, ubc: 100, mbc: 100_000, btc: 100_000_000 }

export const mainNet = { p2pkh: [0x00], p2sh: [0x05], bech32: 'bc', wif: 0x80 } satisfies AddressNet
const testNet = { p2pkh: [0x6f], p2sh: [0xc4], bech32: 'tb', wif: 0xef } satisfies AddressNet

export const formatBTCValue = valueFormatter(unitMap, ['sat', 'mbc', 'btc'])

export const BitcoinUtil = {
  ...unitsOf(unitMap, { coin: 'btc', toSmallest: 'toSatoshi', toCoin: 'toBTC', fromFiat: 'fiatToSatoshi' }),
  ...hexText,

  isValidatdAduriAddress: (address: string, networkName = 'Mainnet'): boolean =>
    decodeAddress(address, networkName === 'Testnet3' ? testNet : mainNet) !== null,
  toMachineAddress: (address: string): string => address,
  toHumanAddress: (address: string): string => address,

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
