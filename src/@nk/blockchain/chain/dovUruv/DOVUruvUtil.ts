import { iOS } from '@core/globals'
import { reasonOf, Tools } from '@core/tools'
import type { OKULibraryKey } from '../../../../platform/okuSignature'
import type { KeyNode } from '../keys'
import { unitsOf, valueFormatter } from '../units'
import { OKUSignatureLib } from './okuSignature'

export const OKU_NETWORK_NAME = { Mainnet: 'Mainnet', Testnet: 'testnet' } as const

interface KeyTypeInfo {
  readonly SubName: string
  readonly Desc: string
}
const scheme = (SubName: string, words: string): KeyTypeInfo => ({
  SubName,
  Desc: `Using ${words} signature algorithm.`,
})

/** The signature schemes by key type. */
export const RainbowNameOfKeyType: Readonly<Record<number, KeyTypeInfo>> = {
  0: scheme('Rainbow_SL0.8', 'Rainbow Security Level0.8'),
  262: scheme('UOV_SL1', 'UOV Security Level1'),
  265: scheme('UOV_SL3', 'UOV Security Level3'),
  268: scheme('UOV_SL5', 'UOV Security Level5'),
  274: scheme('Rainbow_SL1', 'Rainbow Security Level1'),
  280: scheme('Rainbow_SL3', 'Rainbow Security Level3'),
  286: scheme('Rainbow_SL5', 'Rainbow Security Level5'),
  513: {
    SubName: 'Mix:Rainbow_SL5|UOV_SL5',
    Desc: 'Using Mixing signature algorithm by UOV Security Level5 and Rainbow Security Level5 signature algorithm.',
  },
}
/** Fixed for ever: addresses are derived by it. No type has 7. */
export const AddressIndexOfKeyType: Readonly<Record<number, number>> = {
  0: 0,
  262: 1,
  265: 2,
  268: 3,
  274: 4,
  280: 5,
  286: 6,
  513: 8,
}

const OKUChainForkList = [
  { StartBlock: 0, TxVersion: 1, SupportKeyType: [0] },
  { StartBlock: 267120, TxVersion: 101, SupportKeyType: [0, 262, 265, 268, 274, 280, 286, 513, 1537] },
]

/** The keys of one coin, in the library's own texts. */
export interface OKUKeys {
  readonly KeyType: number
  readonly PrivateKey: string
  readonly PublicKey: string
  /** The forms for people: backup and message verification. */
  readonly PrivateKeyStr: string
  readonly PublicKeyStr: string
}

const units = unitsOf(
  { sat: '1', ubc: '100', mbc: '100000', oku: '100000000' },
  { coin: 'oku', toSmallest: 'toSatoshi', toCoin: 'toOKU', fromFiat: 'fiatToSatoshi' },
)
export const formatOKUValue = valueFormatter(units.unitMap, ['sat', 'oku'])

/** iOS takes no longer text at once. */
const PIECE = 190000
const pieces = (text: string) =>
  Array.from({ length: Math.floor(text.length / PIECE) + 1 }, (_, n) => text.slice(n * PIECE, (n + 1) * PIECE))

export const DOVUruvUtil = {
  ...units,
  OKUChainForkList,

  /** The entry that governs a height. One that is no number counts as later than all. */
  _forkIndexOfBlockNumber(height: number): number {
    const next = OKUChainForkList.findIndex(({ StartBlock }) => StartBlock > height)
    return next < 0 ? OKUChainForkList.length - 1 : Math.max(0, next - 1)
  },
  txVersionOfBlockNumber: (height: number): number =>
    OKUChainForkList[DOVUruvUtil._forkIndexOfBlockNumber(height)]!.TxVersion,
  isBlockNumberSupportOKUKeyType: (height: number, keyType: number): boolean =>
    OKUChainForkList[DOVUruvUtil._forkIndexOfBlockNumber(height)]!.SupportKeyType.includes(keyType),
  /** The words in which screens refuse a payment. */
  keyTypeRefusal(height: number, keyType: number): string {
    const name = RainbowNameOfKeyType[keyType]?.SubName ?? `key type(${keyType})`
    return `Current block number(${height}) not support ${name} now`
  },
  getLibSupportKeyTypeList: (): unknown => new OKUSignatureLib().getSupportedKeyTypes(),

  /** Made from the node's public key alone, which is therefore as secret as a private one. */
  okuSeedOfNode: (node: Pick<KeyNode, 'publicKey'>): Uint8Array =>
    Tools.hexToBytes(Tools.toHash(Tools.bytesToHex(node.publicKey))),

  async okuKeysOfNode(node: Pick<KeyNode, 'publicKey' | 'KeyType'>): Promise<{ address: string; keys: OKUKeys }> {
    const keyType = node.KeyType ?? 0
    const made = await new OKUSignatureLib()
      .createKeyWithSeed(DOVUruvUtil.okuSeedOfNode(node), keyType)
      .catch((error: unknown) => {
        throw new Error(`error: ${reasonOf(error)}`)
      })
    const { address, type, priKey, priKeyStr, pubKey, pubKeyStr } = made
    if (!address || !priKey || !pubKey) throw new Error('get empty keys')
    const keys = {
      KeyType: type || keyType,
      PrivateKey: priKey,
      PrivateKeyStr: priKeyStr,
      PublicKey: pubKey,
      PublicKeyStr: pubKeyStr,
    }
    return { address, keys }
  },

  rnKeyToLibKey({ KeyType: type, PrivateKey: priKey, PublicKey: pubKey }: OKUKeys): OKULibraryKey {
    return iOS ? { type, priKey, pubKeyArray: pieces(pubKey) } : { type, priKey, pubKey }
  },

  async signMessage(message: string, keys: OKUKeys) {
    const result = await new OKUSignatureLib().signMessage(message, DOVUruvUtil.rnKeyToLibKey(keys))
    if (result.error) throw new Error(result.message)
    return result.data
  },
  async verifySignMessage(message: string, signedMessage: string, publicKeyStr: string) {
    const result = await new OKUSignatureLib().verifySignedMessage(message, signedMessage, publicKeyStr)
    if (!result.isVerify) throw new Error(result.message)
    return result.data
  },

  isValidatdAduriAddress: (address: string, networkName: string | null = OKU_NETWORK_NAME.Mainnet): boolean =>
    OKUSignatureLib.validateAddress(address, networkName !== OKU_NETWORK_NAME.Mainnet),
  KeyTypeOfAddress: (_address: string): number => -99,
  toMachineAddress: (address: string): string => address,
  toHumanAddress: (address: string): string => address,

  nameOfKeyType(keyType: number): KeyTypeInfo | null {
    const known = RainbowNameOfKeyType[keyType]
    if (known) return known
    return keyType > 0 ? { SubName: String(keyType), Desc: `OKU with key type ${keyType}` } : null
  },
  addressIndexOfKeyType: (keyType: number): number => AddressIndexOfKeyType[keyType] ?? 0,
}
