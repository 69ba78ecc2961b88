import { BigNumber } from '@core/bigNumber'
import { RedEvave, StoreMgr } from '@core/globals'
import { DAY } from '@core/spans'
import { reasonOf, Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import type { SignedAnswer } from '../../../coin/BlockchainTransaction'
import { largestFor } from '../../../coin/largestFor'
import { ask, type Callback, type Source, take } from '../../../model'
import type { Found } from '../../../payment/state'
import { clientOf } from '../../account/AccountChain'
import { AccountTransaction } from '../../account/accountTx'
import type { KeyNode } from '../../keys'
import type { TxDirection } from '../../registry'
import type { ValueRecord } from '../../units'
import type { NorvikMoneroNetwork } from '../client'
import { type BuiltPayment, type Decoy, type DecoyGroup, MoneroCore, type PaymentRequest } from '../core'
import { HIGHEST_SIZE, type MixinUtxo, MoneroUTXO } from '../MoneroUTXO'
import type { MoneroNetwork } from '../network'
import { MoneroUtil } from '../util'
import type { MoneroXMR } from './MoneroXMR'

type PaymentRecord = NewRecord<'TransactionXMRMgr'>

const BUILDS = 11
const DECOY_TRIES = 20

const sumOf = (outputs: readonly MoneroUTXO[]) => BigNumber.sum(0, ...outputs.map(({ Piconero }) => Piconero))
/** From a list, or from the JSON text in which a record keeps one. */
function outputsOf(given: unknown): MoneroUTXO[] | null {
  const list = typeof given === 'string' ? Tools.JSONParse(given) : given
  return Array.isArray(list) ? list.map((output) => new MoneroUTXO(output)) : null
}
const listText = (held: readonly MoneroUTXO[], given: unknown) =>
  JSON.stringify(held.length > 0 ? held : (outputsOf(given) ?? []))
const result = (Direction: TxDirection, amount: BigNumber.Value) => ({ Direction, Amount: BigNumber(amount).toFixed() })
const isDecoy = (row: Partial<Decoy> | null): row is Decoy => !!(row?.public_key && row.global_index && row.rct)
const failsAs = (step: string) => (cause: unknown) =>
  Promise.reject(new Error(`Monero ${step} err: ${reasonOf(cause)}`, { cause }))

/** A row of the history, which knows only the account's own outputs, or a payment that is built here. */
export class TransactionXMR extends AccountTransaction<PaymentRecord> {
  declare Coin: MoneroXMR | null
  declare isCoinBase: boolean
  /** Piconero for each byte. */
  declare FeeRate: string
  /** The fee is a multiple of it. */
  declare FeeMask: number
  declare InputCrystals: MoneroUTXO[]
  declare OutputCrystals: MoneroUTXO[]
  /** Of a payment built here: the key by which it can be proved. */
  declare PublicKey: string | null
  declare PaymentID: string | null
  /** The outputs that the core may choose from. */
  declare UTXO: readonly MoneroUTXO[] | null
  /** Until it is signed: of these it will spend at least one. */
  declare claimsOffered: readonly string[]
  /** The decoys for an offline device. */
  declare MixinUtxo: readonly MixinUtxo[] | null

  protected override setDefaults(): void {
    super.setDefaults()
    Object.assign(this, { isCoinBase: false, FeeRate: '10000', FeeMask: 10_000, InputCrystals: [], OutputCrystals: [] })
    this.PublicKey = this.PaymentID = this.UTXO = this.MixinUtxo = null
    this.claimsOffered = []
  }
  override initWithSourceData(source: Source<PaymentRecord>): void {
    super.initWithSourceData(source)
    take(
      this as TransactionXMR,
      source,
      'isCoinBase',
      'PublicKey',
      'FeeRate',
      'FeeMask',
      'PaymentID',
      'UTXO',
      'MixinUtxo',
    )
    this.InputCrystals = outputsOf(source.InputCrystalKeyList ?? source.InputCrystals) ?? this.InputCrystals
    this.OutputCrystals = outputsOf(source.OutputCrystalKeyList ?? source.OutputCrystals) ?? this.OutputCrystals
  }

  override get RunInNetwork(): MoneroNetwork | null {
    return (this.BelongToWallet ?? RedEvave.Blockchain).MoneroNetwork
  }

  // Direction and amount

  override _analysisTxDirection(owner = this.Coin?.Address): { Direction: TxDirection; Amount: string } {
    const isOwn = ({ OwnerAddress }: MoneroUTXO) => !!owner && OwnerAddress === owner
    const { InputCrystals: inputs, OutputCrystals: outputs } = this
    const [ownInputs, ownOutputs] = [inputs.filter(isOwn), outputs.filter(isOwn)]
    const [spent, received] = [sumOf(ownInputs), sumOf(ownOutputs)]
    if (this.isCoinBase) return result('RECEIPT', received)
    if (inputs.length === 0) return result(this.isLocalSendTx ? 'SEND' : 'RECEIPT', this.Amount)
    if (outputs.length === 0) return result('SEND', this.Amount)
    if (ownInputs.length === 0) return result(ownOutputs.length > 0 ? 'RECEIPT' : 'SEND', received)
    if (ownOutputs.length === 0) return result('SEND', ownInputs.length < inputs.length ? spent : sumOf(outputs))
    if (spent.lt(received)) return result('RECEIPT', received)
    const paid = spent.minus(received).minus(this.TxFee)
    return paid.gt(0) ? result('SEND', paid) : result('SELF', received)
  }
  /** The chain hides whom a payment went to: the address in a row of the server is that of the change. */
  override get ShowToAddress(): string {
    return !this.isLocalSendTx && this.TxDirection() === 'SEND' ? '' : this.ToAddress
  }

  // Building

  /** Only the signature settles the fee. What it may come to is asked about before. */
  override get MaxFeeString(): ValueRecord | null {
    return this.Hash ? super.MaxFeeString : this.chain.formatValue(BigNumber(this.FeeRate).times(HIGHEST_SIZE))
  }
  /** Chooses the inputs, hides each among decoys and signs, all in one. */
  override async constructTransaction(node: KeyNode): Promise<this> {
    const { FromAddress: from, ToAddress: to, Amount: amount, UTXO: outputs } = this
    if (!this.WalletID) throw new Error('No WalletID')
    if (!outputs?.length) throw new Error('No UTXO')
    const fee = { feeRate: this.FeeRate, feeMask: this.FeeMask }
    const request = { from, to, amount, ...fee, paymentId: this.PaymentID, outputs, keys: MoneroUtil.keysOfNode(node) }
    const built = await MoneroCore.use((core) => this.build(core, request))

    this.PublicKey = built.tx_key
    this.TxFee = built.using_fee
    this.InputCrystals = built.using_outs.map((input) => new MoneroUTXO({ ...input, OwnerAddress: from }))
    const origin = { TransactionHash: built.tx_hash, TransactionPublicKey: built.tx_key }
    this.OutputCrystals = this.paymentAndChange(built.change_amount, origin)
    return this.signedAs({ hash: built.tx_hash, rawTx: built.signed_serialized_tx })
  }
  private paymentAndChange(change: string, origin: Partial<MoneroUTXO>): MoneroUTXO[] {
    return [
      new MoneroUTXO({ ...origin, OwnerAddress: this.ToAddress, Piconero: this.Amount, OutIndex: 0 }),
      new MoneroUTXO({ ...origin, OwnerAddress: this.FromAddress, Piconero: change, OutIndex: 1 }),
    ]
  }
  private async build(core: MoneroCore, request: PaymentRequest): Promise<BuiltPayment> {
    for (let attempt = 0; attempt < BUILDS; attempt++) {
      const { inputs, mixin } = await core.prepareTransactionParams(request)
      const decoys = await this.getFakeUnspendOut(inputs, mixin).catch(failsAs('getFakeUnspendOut'))
      const built = await core.tryCreateTransaction(request, decoys).catch(failsAs('tryCreateTransaction'))
      if (built) return built
    }
    throw new Error('Unable to construct a transaction with sufficient fee for unknown reason')
  }

  /** For an offline device, which reads ten decoys with each output. */
  offerFewer(): void {
    const fee = BigInt(Math.ceil(Number(this.FeeRate) * HIGHEST_SIZE))
    this.UTXO &&= largestFor(this.UTXO, BigInt(this.Amount), fee)
  }
  override async contextForSigner() {
    return { feeMask: this.FeeMask }
  }
  protected override async readSigned({ txHex, InputCrystalInfos }: SignedAnswer): Promise<Source> {
    const { checkSigned } = await import('../signedOutside')
    const numbers = { amount: BigInt(this.Amount), feeRate: BigInt(this.FeeRate), feeMask: BigInt(this.FeeMask) }
    const account = { from: this.FromAddress, offered: this.UTXO ?? [], viewKey: this.Coin?.PrivateViewKey ?? null }
    const outputs = outputsOf(InputCrystalInfos) ?? []
    const { hash, rawTx, inputs, fee, change } = checkSigned({ ...numbers, ...account }, txHex, outputs)
    const OutputCrystals = this.paymentAndChange(String(change), { TransactionHash: hash })
    return { Hash: hash, RawTxData: rawTx, TxFee: String(fee), InputCrystals: inputs, OutputCrystals }
  }

  /** One group for each input, of exactly `mixin` decoys. */
  async getFakeUnspendOut(inputs: number, mixin: number): Promise<DecoyGroup[]> {
    const rows = await fetchDecoys(clientOf(this.RunInNetwork, 'Network === null'), inputs, mixin)
    return Array.from({ length: inputs }, (_, i) => ({ amount: '0', outputs: rows.slice(i * mixin, (i + 1) * mixin) }))
  }

  // The network

  protected override broadcast(client: NorvikMoneroNetwork, rawTx: string, callback: Callback<string>): void {
    client.sendRawTx(rawTx, callback, this)
  }
  protected override lookUpAt(client: NorvikMoneroNetwork, callback: Callback<Source>): void {
    const own = this.Coin ?? this.BelongToWallet?.HoldingChainCoinXMR
    client.getTransaction(this.Hash, callback, own?.Address || this.FromAddress || this.ToAddress)
  }

  /** It holds until another payment has spent one of its inputs. */
  override async findUnlisted(): Promise<Found> {
    const { Coin } = this
    if (!Coin) return 'unknown'
    await Coin.getUnspendOut()
    const isUnspent = (input: MoneroUTXO) => Coin.UnspentCrystal.some(({ PublicKey }) => PublicKey === input.PublicKey)
    return this.InputCrystals.every(isUnspent) ? 'unlisted' : 'unknown'
  }
  override get claims(): readonly string[] {
    return this.InputCrystals.map(({ claim }) => claim)
  }
  override get givesWayAfter(): number {
    return DAY
  }

  protected override get changing() {
    return ['isCoinBase']
  }
  /** A payment that was built here knows more of its inputs and outputs than any row. */
  protected override changedBy(info: Source<PaymentRecord>): Source<PaymentRecord> {
    return {
      ...super.changedBy(info),
      InputCrystalKeyList: listText(this.InputCrystals, info.InputCrystals),
      OutputCrystalKeyList: listText(this.OutputCrystals, info.OutputCrystals),
    }
  }

  // The record

  /** Whom it has paid only the phone knows. That stays until the wallet goes, since the coin may come back. */
  override removeWithCoin(key: string): void {
    if (!this.storedWith(key)?.isLocalSendTx) super.removeWithCoin(key)
  }
  protected override get hidesParties(): boolean {
    return true
  }
  protected override get store() {
    return StoreMgr.TransactionXMRMgr
  }
  protected override get recordForms() {
    return {
      InputCrystalKeyList: JSON.stringify(this.InputCrystals),
      OutputCrystalKeyList: JSON.stringify(this.OutputCrystals),
    }
  }
}

/** `inputs` × `mixin` decoys. Servers sometimes leave rows or fields out: then another place is asked for. */
export async function fetchDecoys(client: NorvikMoneroNetwork, inputs: number, mixin: number): Promise<Decoy[]> {
  for (let attempt = 0; attempt < DECOY_TRIES; attempt++) {
    const asked = ask<{ unspentList: unknown }>((callback) => client.getFakeUnspentList(inputs, mixin, callback))
    const rows = (await asked.catch(() => null))?.unspentList
    if (Array.isArray(rows) && rows.length === inputs * mixin && rows.every(isDecoy)) return rows
  }
  throw new Error('Get mixin utxo from network fail')
}
