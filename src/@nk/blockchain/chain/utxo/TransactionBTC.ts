import { BigNumber } from '@core/bigNumber'
import { BlockchainDef, RedEvave, StoreMgr } from '@core/globals'
import { MINUTE } from '@core/spans'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import { BlockchainTransaction, pick, type SignedAnswer } from '../../coin/BlockchainTransaction'
import { ask, type Callback, type Source, type Store, take } from '../../model'
import type { Found } from '../../payment/state'
import type { ChainNetworkDescriptor } from '../../network/ChainNetworkDescriptor'
import type { KeyNode } from '../keys'
import type { TxDirection } from '../registry'
import type { ValueRecord } from '../units'
import { addressToScript } from './address'
import type { CrystalBTC } from './Crystal'
import type { SigningRule, UnsignedTransaction } from './sign'
import type { UtxoChain } from './UtxoChain'
import type { UtxoCoin } from './UtxoCoin'

type TransactionRecord = NewRecord<'TransactionBTCMgr'>
type Crystals = readonly Source[] | string | null | undefined

/** Every source of these chains tells its height. */
interface HeightSource {
  getCurrentBlock(callback: Callback<number>): void
}

export const sumOf = (crystals: readonly CrystalBTC[]) =>
  crystals.reduce((sum, { Satoshis }) => sum.plus(Satoshis), BigNumber(0))

const total = (list: readonly { amount: bigint }[]) => list.reduce((sum, { amount }) => sum + amount, 0n)
const answer = (Direction: TxDirection, amount: BigNumber.Value) => ({ Direction, Amount: BigNumber(amount).toFixed() })

/** A transaction as the coin of one address sees it: built here to be signed, or told by the data server. */
export class TransactionBTC extends BlockchainTransaction<TransactionRecord> {
  declare readonly chain: UtxoChain
  declare isCoinBase: boolean
  declare ValueIn: string | null
  declare ValueOut: string | null
  declare TxFee: string
  declare FeeRate: string
  declare ChangeAddress: string | null
  declare private inputs: CrystalBTC[] | string
  declare private outputs: CrystalBTC[] | string

  protected override setDefaults(): void {
    super.setDefaults()
    this.isCoinBase = false
    this.ValueIn = null
    this.ValueOut = null
    this.TxFee = '0'
    this.FeeRate = '1'
    this.ChangeAddress = null
    this.TokenSymbol = Object.values(this.chain.names.COIN_SYMBOL)[0]!
    this.inputs = []
    this.outputs = []
  }

  override initWithSourceData(source: Source<TransactionRecord>): void {
    super.initWithSourceData(source)
    take(this as TransactionBTC, source, 'isCoinBase', 'ValueIn', 'ValueOut', 'TxFee', 'FeeRate', 'ChangeAddress')
    if (source.isCoinBase && this.ConfirmBlock <= (this.chain.coinbaseConfirmations ?? -1))
      this.ReceiptStatus = BlockchainDef.TX_RECEIPT_STATUS.PENDING
    const { InputCrystals, OutputCrystals } = source as { InputCrystals?: Crystals; OutputCrystals?: Crystals }
    if (InputCrystals || OutputCrystals) {
      if (InputCrystals) this.inputs = this.later(InputCrystals)
      if (OutputCrystals) this.outputs = this.later(OutputCrystals)
      return
    }
    const { InputCrystalKeyList, OutputCrystalKeyList } = source
    if (InputCrystalKeyList) this.inputs = this.initCrystalListWithKeyList(InputCrystalKeyList)
    if (OutputCrystalKeyList) this.outputs = this.initCrystalListWithKeyList(OutputCrystalKeyList)
  }

  // Inputs and outputs. Those of a stored transaction stay text until somebody reads them: histories are long

  private later(list: readonly Source[] | string): CrystalBTC[] | string {
    return typeof list === 'string' ? list : this.initUtxoListWithListData(list)
  }
  override get InputCrystals(): CrystalBTC[] {
    if (typeof this.inputs === 'string') this.inputs = this.initUtxoListWithListData(this.inputs)
    return this.inputs
  }
  override set InputCrystals(list: CrystalBTC[]) {
    this.inputs = list
  }
  override get OutputCrystals(): CrystalBTC[] {
    if (typeof this.outputs === 'string') this.outputs = this.initUtxoListWithListData(this.outputs)
    return this.outputs
  }
  override set OutputCrystals(list: CrystalBTC[]) {
    this.outputs = list
  }

  initUtxoListWithListData(list: readonly Source[] | string): CrystalBTC[] {
    const records = typeof list === 'string' ? (Tools.JSONParse<Source[]>(list) ?? []) : list
    return records.map((record) => new this.chain.classes.Crystal(record))
  }
  /** For old records, which name crystals that are records of their own. */
  private initCrystalListWithKeyList(keys: string): CrystalBTC[] {
    const crystals = (Tools.JSONParse<string[]>(keys) ?? []).map((key) => {
      const crystal = new this.chain.classes.Crystal({})
      return crystal.loadFromDataBase(key) ? crystal : null
    })
    return crystals.filter((crystal) => crystal !== null)
  }
  /** The list after a server's answer. A list of the same length keeps what the answer leaves open. */
  updateUtxoListWithListData(list: CrystalBTC[], data: Crystals): CrystalBTC[] {
    if (!data) return list
    const records = typeof data === 'string' ? (Tools.JSONParse<Source[]>(data) ?? []) : data
    if (records.length !== list.length) return this.initUtxoListWithListData(records)
    for (const [index, crystal] of list.entries()) crystal.initWithSourceData(records[index]!)
    return list
  }
  dbDataFromUtxoList(list: readonly CrystalBTC[] | null | undefined): string {
    // A payment of several keys is shown once more after a restart, before it is sent
    return JSON.stringify((list ?? []).map(({ dbInfo, Change }) => (Change ? { ...dbInfo, Change } : dbInfo)))
  }

  // What the transaction means to an owner

  _analysisTxDirection(owner = this.Coin?.Address): { Direction: TxDirection; Amount: string } {
    const { InputCrystals, OutputCrystals, FromAddress, ToAddress } = this
    const isOwn = ({ OwnerAddress }: CrystalBTC) => OwnerAddress === owner
    const ownInputs = InputCrystals.filter(isOwn)
    const ownOutputs = OutputCrystals.filter(isOwn)
    const received = sumOf(ownOutputs)
    if (this.isCoinBase) return answer('RECEIPT', received)
    if (InputCrystals.length === 0 || OutputCrystals.length === 0) {
      if (FromAddress === ToAddress) return answer('SELF', this.Amount)
      if (FromAddress === owner) return answer('SEND', this.Amount)
      // The sender may be hidden, as on Zcash. Short rows name no outputs
      if (ToAddress === owner) return answer('RECEIPT', ownOutputs.length > 0 ? received : this.Amount)
    }
    if (!owner) return answer('SEND', 0)

    const spent = sumOf(ownInputs)
    const paid = spent.minus(received).minus(this.TxFee || 0)
    const allInputs = ownInputs.length === InputCrystals.length
    // Explorers leave out what goes to a script, but count it in the total
    const allOutputs = ownOutputs.length === OutputCrystals.length && received.gte(this.ValueOut ?? 0)
    if (ownInputs.length === 0) return ownOutputs.length > 0 ? answer('RECEIPT', received) : answer('SEND', 0)
    if (ownOutputs.length === 0) return answer('SEND', allInputs ? sumOf(OutputCrystals) : spent)
    if (allInputs && allOutputs) {
      // The last of several outputs is the change
      return answer('SELF', ownOutputs.length === 1 ? received : received.minus(ownOutputs.at(-1)!.Satoshis))
    }
    if (allInputs) return answer('SEND', paid)
    if (allOutputs || spent.lt(received)) return answer('RECEIPT', received)
    return paid.isZero() ? answer('SELF', received) : answer('SEND', paid)
  }

  AmountForOwner(owner = this.Coin?.Address): string {
    if (!owner) return this.ValueOut ?? '0'
    const { Amount } = this._analysisTxDirection(owner)
    return Amount === '0' && this.Amount ? this.Amount : Amount
  }
  override AmountString(owner?: string | null): ValueRecord<string> {
    return this.chain.formatValue(this.AmountForOwner(owner ?? undefined))
  }
  override TxDirection(owner: string | null = this.Coin?.Address ?? null): TxDirection {
    return owner ? this._analysisTxDirection(owner).Direction : 'SEND'
  }
  override get TxFeeString(): ValueRecord<string> {
    return this.chain.formatValue(this.TxFee)
  }
  override get MaxFeeString(): ValueRecord<string> {
    return this.TxFeeString
  }
  get InAmountString(): ValueRecord<string> {
    return this.chain.formatValue(this.ValueIn)
  }
  get OutAmountString(): ValueRecord<string> {
    return this.chain.formatValue(this.ValueOut)
  }

  // Signing and refresh

  override get RunInNetwork(): ChainNetworkDescriptor | null {
    return super.RunInNetwork ?? RedEvave.Blockchain.getNetworkOfChain(this.BelongToChain)
  }

  protected askForHeight(network = this.RunInNetwork): Promise<number> {
    const client = network?.Network as HeightSource | null | undefined
    return client ? ask((callback) => client.getCurrentBlock(callback)) : Promise.reject(new Error('null network'))
  }

  override get givesWayAfter(): number {
    return 10 * MINUTE
  }
  override get claimedFrom(): UtxoCoin | null {
    return this.spentCoin
  }
  override async findUnlisted(): Promise<Found> {
    return (await this.askForHeight()) ? 'unlisted' : 'unknown' // some explorers answer 0 when they know nothing
  }
  /** One that is behind proves nothing. */
  override async hasLeftChain(): Promise<boolean> {
    return this.isShallow && (await this.askForHeight()) >= this.BlockNumber
  }
  /**
   * A node that passes it on can write its signatures in another form: it gets its block under another id, and is listed by that.
   * It must not read as failed beside it, or the user would pay again.
   */
  override expire(): void {
    super.expire()
    const paid = (one: TransactionBTC) => {
      // Codes may have an address in capitals, and servers tell it in small letters
      const outputs = one.OutputCrystals.map(
        ({ OwnerAddress, Satoshis }) => `${OwnerAddress?.toLowerCase()} ${Satoshis}`,
      )
      return [Reflect.get(one, 'TokenAmount'), ...outputs].join() // a token's transfer says more than its outputs
    }
    const isItself = (other: TransactionBTC) =>
      other.BlockNumber > 0 && this.excludes(other) && paid(other) === paid(this)
    const coin = this.Coin as UtxoCoin | null
    if (coin?.Transactions.some(isItself)) coin.takeBackTransaction(this)
  }
  /** Whose outputs it spends. */
  protected get spentCoin(): UtxoCoin | null {
    return this.Coin as UtxoCoin | null
  }
  /** The outputs that must be there before it. */
  get fundingInputs(): CrystalBTC[] {
    return this.InputCrystals
  }
  /** Payments from here whose change it spends, until they have their block: it can't arrive without them. */
  private get parents(): readonly TransactionBTC[] {
    if (this.BlockNumber > 0 || !this.isOpen || this.InputCrystals.length === 0) return []
    const origins = new Set(this.InputCrystals.map(({ TransactionHash }) => TransactionHash))
    const sent = this.spentCoin?.recentTransactions ?? []
    return sent.filter(({ isWaiting, Hash }) => isWaiting && origins.has(Hash.toLowerCase()) && Hash !== this.Hash)
  }
  override get claims(): readonly string[] {
    return [...this.InputCrystals.map(({ claim }) => claim), ...this.parents.flatMap(({ claims }) => claims)]
  }
  override isMadeOf(other: BlockchainTransaction): boolean {
    return super.isMadeOf(other) || this.parents.some((parent) => parent.isMadeOf(other))
  }

  protected outputsToSign(): { script: Uint8Array; amount: bigint }[] {
    return this.OutputCrystals.map(({ OwnerAddress, Satoshis }) => {
      return { script: addressToScript(OwnerAddress!, this.chain.net), amount: BigInt(Satoshis) }
    })
  }

  /**
   * On most of these chains no signature covers what an input is worth: told too little, the rest would join the fee. On others
   * each covers only its own input, and those of two attempts can be joined.
   */
  override async checkBeforeSigning(): Promise<void> {
    if (this.chain.signing === 'legacy' || this.claims.length > 1) await this.spentCoin?.checkValues(this.fundingInputs)
  }

  /** What the inputs sign. */
  protected unsigned(): UnsignedTransaction {
    const inputs = this.InputCrystals.map(({ outpoint, amount }) => ({ ...outpoint, amount }))
    const outputs = this.outputsToSign()
    // The fee is whatever no output takes: it must be the one that the user has seen
    if (total(inputs) - total(outputs) !== BigInt(this.TxFee)) throw new Error('inputs, outputs and fee do not match')
    return { version: 2, inputs, outputs }
  }

  /** @param _signed what an offline device has made of it */
  protected async signingRule(_signed?: string): Promise<SigningRule> {
    return this.chain.signing
  }

  override async constructTransaction(node: KeyNode): Promise<this> {
    const { signTransaction } = await import('./sign')
    const { hash, rawTx } = signTransaction(this.unsigned(), node, await this.signingRule())
    this.Hash = hash
    this.RawTxData = rawTx
    for (const crystal of this.OutputCrystals) crystal.TransactionHash = hash
    return this
  }

  protected override async readSigned({ txHex }: SignedAnswer): Promise<Source> {
    const { checkSigned } = await import('./signedOutside')
    const sender = addressToScript(this.FromAddress, this.chain.net)
    const { hash, rawTx, places } = checkSigned(this.unsigned(), sender, txHex, await this.signingRule(txHex))
    const outputs = this.OutputCrystals.map((crystal, n) => ({
      ...crystal,
      TransactionHash: hash,
      OutIndex: places[n]!,
    }))
    return { Hash: hash, RawTxData: rawTx, OutputCrystals: outputs.toSorted((a, b) => a.OutIndex - b.OutIndex) }
  }

  protected override changedBy(info: Source<TransactionRecord>): Source<TransactionRecord> {
    return {
      // Rows of a list have no count: their transactions are unconfirmed until the details say more
      BlockNumber: 0,
      ConfirmBlock: info.BlockNumber === this.BlockNumber ? this.ConfirmBlock : 0,
      isPoolTx: false,
      isUpdateFromListApi: false,
      ...super.changedBy(info),
      Time: info.Time || undefined, // a node knows none before the block
      ...(!this.isLocalSendTx && this.contentOf(info)),
    }
  }
  protected contentOf(info: Source<TransactionRecord>): Source<TransactionRecord> {
    const { isCoinBase, InputCrystals, OutputCrystals } = info as { isCoinBase?: boolean } & Record<string, Crystals>
    const inputs = isCoinBase ? this.InputCrystals : this.updateUtxoListWithListData(this.InputCrystals, InputCrystals)
    const outputs = this.updateUtxoListWithListData(this.OutputCrystals, OutputCrystals)
    // Short rows name none. The record may be that of the payer, on the same phone, who knows them
    return {
      ...pick(info, ['ValueIn', 'ValueOut', 'TxFee', 'FeeRate', 'isCoinBase']),
      ...(inputs.length > 0 && { InputCrystals: this.dbDataFromUtxoList(inputs) }),
      ...(outputs.length > 0 && { OutputCrystals: this.dbDataFromUtxoList(outputs) }),
    }
  }

  /** Not every script has an address. */
  protected override get hidesParties(): boolean {
    return true
  }
  /** Others may still replace its block. */
  get isShallow(): boolean {
    return this.BlockNumber > 0 && this.ReceiptStatus === BlockchainDef.TX_RECEIPT_STATUS.PENDING
  }

  protected override get store(): Store<TransactionRecord> {
    return StoreMgr[`Transaction${this.chain.stores}Mgr`]
  }
  protected override get recordForms() {
    return {
      InputCrystals: this.dbDataFromUtxoList(this.InputCrystals),
      OutputCrystals: this.dbDataFromUtxoList(this.OutputCrystals),
    }
  }
}
