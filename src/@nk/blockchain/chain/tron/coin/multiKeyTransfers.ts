import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { type Source, take } from '../../../model'
import type { KeyNode } from '../../keys'
import { names } from '../names'
import { Transaction } from '../protobuf'
import { signBytes, verifySignedData } from '../sign'
import { TronUtil } from '../util'
import { type coinTransfer, MULTISIG_FEE, signedBy } from './fees'
import { TRC20Token } from './coins'
import type { MultiKeyCoin, MultiKeyTRX } from './multiKey'
import { TransactionTRC20, TransactionTRX, type TronTransaction } from './transactions'

/** A transfer that m of the partners sign. Until the network has taken it, it is kept under a random `Hash`. */
// oxlint-disable-next-line typescript/no-explicit-any -- TypeScript takes no other constructor for a mixin
function signedByPartners<Base extends abstract new (...args: any[]) => TronTransaction>(Parent: Base) {
  abstract class PartnersTransfer extends Parent {
    declare Coin: MultiKeyCoin | null
    /** The unsigned transaction. */
    declare rawTransaction: string | null
    /** Its raw data: the bytes that every partner signs. */
    declare hashUnSignPairs: string
    /** The signatures so far, in order of arrival. */
    declare hashSignedPairs: string[]
    declare isUnFinish: boolean

    protected override setDefaults(): void {
      super.setDefaults()
      Object.assign(this, { rawTransaction: null, hashUnSignPairs: '', hashSignedPairs: [], isUnFinish: false })
    }
    override initWithSourceData(source: Source): void {
      super.initWithSourceData(source)
      take(this as PartnersTransfer, source, 'rawTransaction', 'hashUnSignPairs', 'isUnFinish')
      const { hashSignedPairs } = source
      if (typeof hashSignedPairs === 'string') this.hashSignedPairs = Tools.JSONParse<string[]>(hashSignedPairs) ?? []
    }

    get MultiKeyGasToken(): MultiKeyTRX | null {
      return this.Coin?.Account ?? null
    }
    /** Without its account no number of signatures is enough. */
    get NeedSignNumber(): number {
      return this.MultiKeyGasToken?.Threshold ?? Infinity
    }
    /** The id under which the chain will know it. */
    get realHash(): string {
      return this.hashUnSignPairs && TronUtil.toTronHash(this.hashUnSignPairs)
    }
    override get signedHash(): string {
      return this.realHash
    }

    protected override get payer(): MultiKeyTRX | null {
      return this.MultiKeyGasToken
    }
    protected override bandwidthFee(transfer: typeof coinTransfer): string {
      return BigNumber(super.bandwidthFee(signedBy(this.payer?.Threshold, transfer)))
        .plus(MULTISIG_FEE)
        .toFixed()
    }

    /** That of the bytes which the partners sign. */
    protected override get feeLimit(): bigint {
      return this.rawTransaction ? Transaction.decode(hexToBytes(this.rawTransaction)).raw_data.fee_limit : 0n
    }

    /** The addresses that have signed. */
    get signers(): (string | null)[] {
      return this.hashSignedPairs.map((signature) => verifySignedData(this.rawTransaction, signature))
    }
    /** One key can make many signatures, and the chain refuses two of them: the signers are compared. */
    addHashSignedPair(signature: string): { error: boolean; msg: string | null; data: null } {
      const signer = verifySignedData(this.rawTransaction, signature)
      if (!this.MultiKeyGasToken?.hasPartner(signer)) return refusal(_t('MultiSigBTC.invalidData'))
      if (this.signers.includes(signer)) return refusal(_t('MultiSigBTC.signedAdd'))
      this.hashSignedPairs.push(signature)
      const signed: object = { hashSignedPairs: JSON.stringify(this.hashSignedPairs) }
      this.updatePureProperty(signed)
      return { error: false, msg: null, data: null }
    }

    isSelfSigned(): boolean {
      const own = this.Coin?.BelongTRX?.Address
      return !!own && this.signers.includes(own)
    }
    isNeedSelfSign(): boolean {
      return this.hashSignedPairs.length !== this.NeedSignNumber
    }
    /** The wallet's own signature can be the last one. */
    isConstructTx(): boolean {
      return this.hashSignedPairs.length + (this.isSelfSigned() ? 0 : 1) >= this.NeedSignNumber
    }

    /** Joins the signatures, with that of the given key where it is needed. `Hash` stays the temporary key. */
    override async constructTransaction(node?: KeyNode | null): Promise<this> {
      const signature = [...this.hashSignedPairs]
      if (node && this.isNeedSelfSign()) {
        const signer = TronUtil.addressFromPrivateKey(node.privateKey)
        if (this.MultiKeyGasToken?.hasPartner(signer) && !this.signers.includes(signer))
          signature.push(bytesToHex(signBytes(node.privateKey, hexToBytes(this.hashUnSignPairs))))
      }
      if (!this.rawTransaction || signature.length < this.NeedSignNumber) throw new Error('multiKeyTrx tx is error')
      const { raw_data } = Transaction.decode(hexToBytes(this.rawTransaction))
      this.RawTxData = bytesToHex(Transaction.encode({ raw_data, signature }))
      return this
    }

    protected override get recordForms(): object {
      return {
        ...super.recordForms,
        hashSignedPairs: JSON.stringify(this.hashSignedPairs),
        SendFeedback: this.SendFeedback && JSON.stringify(this.SendFeedback),
      }
    }
  }
  return PartnersTransfer
}
const refusal = (msg: string) => ({ error: true, msg, data: null })

export class TransactionMultiKeyTRX extends signedByPartners(TransactionTRX) {}

/** Its records name it as any other transfer of a TRC20 token, but have a store of their own. */
export class TransactionMultiKeyTRC20 extends signedByPartners(TransactionTRC20) {
  override get TokenName(): string {
    return names.COIN_NAME.TRC20TOKEN
  }
  override get Contract(): string {
    return names.COIN_CONTRACT_VERSION.MultiKeyTRC20
  }
  protected override get stores() {
    return this.chain.stores[names.COIN_NAME.MultiKeyTRC20TOKEN]
  }
  /** It may have waited for hours. What the account can't pay any more would fail, and cost its energy all the same. */
  override async checkBeforeSigning(): Promise<void> {
    await super.checkBeforeSigning()
    const { Coin, ToAddress, Amount } = this
    if (!(Coin instanceof TRC20Token)) return
    if ((await Coin.balanceLeft()).lt(Amount)) throw new Error(_t('paymentETHPage.notEnoughBalance'))
    const problem = await Coin.whyNoFee(await Coin.getEstimatedFee(ToAddress, Amount))
    if (problem) throw new Error(problem)
  }
}

export type MultiKeyTransfer = TransactionMultiKeyTRX | TransactionMultiKeyTRC20
