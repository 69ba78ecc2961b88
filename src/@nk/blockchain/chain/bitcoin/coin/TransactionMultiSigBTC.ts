import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { _t, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { type Source, take } from '../../../model'
import type { KeyNode } from '../../keys'
import { isSignatureOf, signDigest } from '../../utxo/signature'
import { TransactionBTC } from '../../utxo/TransactionBTC'
import { BitcoinUtil } from '../BitcoinUtil'
import { names } from '../names'
import type { MultiSigBTC } from './MultiSigBTC'
import type { MultiSigPartner } from './MultiSigPartner'

/** What an input signs, and one partner's signature of it. */
export interface HashSignPair {
  readonly hash: string
  readonly sign: string | null
}

const listOf = <T>(value: unknown): T[] | null => (typeof value === 'string' ? Tools.JSONParse<T[]>(value) : null)
const isSignedBy = (publicKey: string, pairs: readonly HashSignPair[]): boolean => {
  try {
    const key = hexToBytes(publicKey)
    // With another hash type than 01 the network would check it against another digest
    return pairs.every(
      ({ hash, sign }) => !!sign?.endsWith('01') && isSignatureOf(hexToBytes(sign), hexToBytes(hash), key),
    )
  } catch {
    return false // no signature at all
  }
}

/** Who has made a set of signatures. Finding that out takes milliseconds for each input and each key. */
const signerOfSet = new WeakMap<readonly HashSignPair[], MultiSigPartner>()

/** A payment from an address of several keys. Until enough partners have signed it is kept under a key of its own. */
export class TransactionMultiSigBTC extends TransactionBTC {
  declare Coin: MultiSigBTC | null
  /** One pair for each input, in order, without signatures. */
  declare hashUnSignPairs: HashSignPair[]
  /** One list of pairs for each partner who has signed. */
  declare hashSignedPairs: HashSignPair[][]
  declare isUnFinish: boolean

  protected override setDefaults(): void {
    super.setDefaults()
    this.hashUnSignPairs = []
    this.hashSignedPairs = []
    this.isUnFinish = false
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as TransactionMultiSigBTC, source, 'isUnFinish')
    this.hashUnSignPairs = listOf(source.hashUnSignPairs) ?? this.hashUnSignPairs
    this.hashSignedPairs = listOf(source.hashSignedPairs) ?? this.hashSignedPairs
  }
  override get TokenName(): string {
    return names.COIN_NAME.MultiSigBTC
  }

  /** Notes what the partners have to sign. */
  async prepare(): Promise<this> {
    const { legacyDigest } = await import('../../utxo/sign')
    const unsigned = this.unsigned()
    const code = hexToBytes(this.Coin!.RedeemScript)
    this.hashUnSignPairs = unsigned.inputs.map((_, index) => {
      return { hash: bytesToHex(legacyDigest(unsigned, index, code)), sign: null }
    })
    return this
  }

  /** True when another payment has spent one of its inputs: one from here, or as far as the server tells. */
  async hasLostInput(): Promise<boolean> {
    const coin = this.Coin!
    if (coin.Transactions.some((one) => coin.isHolding(one) && this.excludes(one))) return true
    return !this.InputCrystals.every((input) => coin.UnspentCrystal.some((output) => output.isSameUtxo(input)))
  }

  get NeedSignNumber(): number {
    return this.Coin?.SignTotal ?? Infinity
  }
  /** The partners who have signed, in that order. */
  get signers(): MultiSigPartner[] {
    return this.hashSignedPairs.flatMap((pairs) => this.signerOf(pairs) ?? [])
  }
  private signerOf(pairs: readonly HashSignPair[]): MultiSigPartner | undefined {
    const signer = signerOfSet.get(pairs) ?? this.Coin?.Partners.find(({ PublicKey }) => isSignedBy(PublicKey!, pairs))
    if (signer) signerOfSet.set(pairs, signer)
    return signer
  }
  isSelfSigned(): boolean {
    return this.signers.some(({ Address }) => Address === this.Coin?.BelongBTC?.Address)
  }

  /** One key can make many signatures, and two of them spoil the payment: the signers are compared. */
  addHashSignedPair(pairs: readonly HashSignPair[]): { error: boolean; msg: string | null } {
    const asked = this.hashUnSignPairs
    if (pairs.length !== asked.length || pairs.some(({ hash }, index) => hash !== asked[index]!.hash))
      return { error: true, msg: _t('MultiSigBTC.invalidData') }
    const set = [...pairs]
    const signer = this.signerOf(set)
    if (!signer) return { error: true, msg: null }
    if (this.signers.includes(signer)) return { error: true, msg: _t('MultiSigBTC.signedAdd') }
    this.hashSignedPairs.push(set)
    const signed: object = { hashSignedPairs: JSON.stringify(this.hashSignedPairs) }
    this.updatePureProperty(signed)
    return { error: false, msg: null }
  }

  /** Completes the transaction when M partners have signed, the given key's owner among them. `Hash` stays the temporary key. */
  override async constructTransaction(node?: KeyNode | null): Promise<this> {
    try {
      if (node) this.sign(node)
      const { encodeTransaction } = await import('../../utxo/sign')
      const scripts = this.hashUnSignPairs.map(({ hash }) => this.inputScript(hash))
      this.RawTxData = bytesToHex(encodeTransaction(this.unsigned(), scripts))
      this.updatePureProperty({ RawTxData: this.RawTxData })
      return this
    } catch (error) {
      console.log('complete payment error: ', error)
      throw new Error('sign multisig btc transaction error', { cause: error })
    }
  }

  private sign({ privateKey }: KeyNode): void {
    const own = this.hashUnSignPairs.map(({ hash }) => {
      return { hash, sign: bytesToHex(signDigest(hexToBytes(hash), privateKey)) }
    })
    this.addHashSignedPair(own)
  }

  /** The signatures have to stand in the order of their keys in the redeem script. */
  private inputScript(hash: string): Uint8Array {
    const { RedeemScript } = this.Coin!
    const { pubkeys, m } = BitcoinUtil.analyzeRedeemScript(RedeemScript)
    const keyOf = (pairs: readonly HashSignPair[]) => this.signerOf(pairs)?.PublicKey?.toLowerCase()
    const sets = pubkeys.flatMap((key) => this.hashSignedPairs.filter((pairs) => keyOf(pairs) === key))
    const signatures = sets.flatMap((pairs) => pairs.filter((pair) => pair.hash === hash).map(({ sign }) => sign!))
    if (signatures.length < m) throw new Error(`${signatures.length} signatures, not ${m}`)
    // More partners may have signed than it takes
    const pushes = [...signatures.slice(0, m), RedeemScript].map((hex) => push(hexToBytes(hex)))
    return Uint8Array.from([0, ...pushes.flat()]) // CHECKMULTISIG takes one element too many
  }

  /** What the network will call it. Empty until it is complete. */
  override get signedHash(): string {
    const { isUnFinish, Hash, RawTxData } = this
    if (!isUnFinish) return Hash
    return RawTxData ? bytesToHex(sha256(sha256(hexToBytes(RawTxData))).toReversed()) : ''
  }

  protected override get store() {
    return StoreMgr.TransactionMultiSigBTCMgr
  }
  protected override get recordForms() {
    return {
      ...super.recordForms,
      hashUnSignPairs: JSON.stringify(this.hashUnSignPairs),
      hashSignedPairs: JSON.stringify(this.hashSignedPairs),
      SendFeedback: this.SendFeedback && JSON.stringify(this.SendFeedback),
    }
  }
}

/** Puts bytes on the stack, by the shortest of the forms. */
function push(bytes: Uint8Array): number[] {
  const { length } = bytes
  const prefix = length < 0x4c ? [length] : length < 0x100 ? [0x4c, length] : [0x4d, length & 0xff, length >> 8]
  return [...prefix, ...bytes]
}
