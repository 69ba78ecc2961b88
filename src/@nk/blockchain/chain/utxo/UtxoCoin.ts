import { BigNumber } from '@core/bigNumber'
import { _t, StoreMgr } from '@core/globals'
import { DAY } from '@core/spans'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import { BlockChainCoin } from '../../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../../coin/BlockchainTransaction'
import { lookUpOverdue } from '../../payment/lookUp'
import { outputsOfDropped, readPaymentsAt, sentFrom } from '../../payment/sentFrom'
import { isSoundRow } from '../../coin/soundRows'
import { fresh, type Source, type Store } from '../../model'
import { listFor, type Way } from '../../network/paging'
import type { NetworkMember } from '../chains'
import type { ValueRecord } from '../units'
import { isLayerToken } from '../../coin/kinds'
import { readPages } from '../../coin/readPages'
import { type CrystalBTC, type CrystalUTXO, maturityOf, type SpentMark } from './Crystal'
import type { AddressBalance, AddressHistory, AddressUnspent } from './NorvikUtxoClient'
import { type AddressOperation, NorvikUtxoClient, type UtxoNetwork, type UtxoSource } from './NorvikUtxoClient'
import { mostFor, selectCoins, type Target } from './selectCoins'
import type { TransactionBTC } from './TransactionBTC'
import type { UtxoChain } from './UtxoChain'

type CoinRecord = NewRecord<'CoinBTCMgr'>

/** So many outputs are asked for one by one. */
const FEW = 3
const ASKED_AT_ONCE = 16
/** By then any server knows what a settled payment has spent. */
const LONGEST_LAG = DAY
const lacksInputs = (one: TransactionBTC) =>
  Math.abs(Date.now() - one.Time) < LONGEST_LAG && one.claims.length === 0 && one.TxDirection() === 'SEND'

/**
 * It begins with a key or a number, not with the address's own check: coins for a bare key or for several, or a name on
 * Namecoin. Some servers list them too, so anybody could put one into a payment, which the network would refuse.
 */
const OTHER_SCRIPT = /^(21|41|5[1-3])/

const sumOf = (crystals: readonly { readonly Satoshis: string }[]) =>
  crystals.reduce((sum, { Satoshis }) => sum.plus(Satoshis), BigNumber(0)).toFixed()

/** The coin of one address: balance, unspent outputs, history, and payments from these outputs. */
export class UtxoCoin extends BlockChainCoin<CoinRecord, TransactionBTC> {
  declare readonly chain: UtxoChain
  /** As last fetched. Never stored: empty until the first refresh. */
  declare UnspentCrystal: CrystalUTXO[]
  /** Before the user's choices change it. */
  declare protected toldBalance: string | undefined
  /** Outputs that this wallet has spent while the server still lists them. */
  declare hadSpentUTXO: CrystalUTXO[]
  /** Payments that went out, or are built together with others: not all are in a history yet. */
  declare private readonly setAside: Set<TransactionBTC>
  /** By output and value. */
  declare private valueChecks: Record<string, Promise<void>>

  protected override setDefaults(): void {
    super.setDefaults()
    this.UnspentCrystal = []
    this.hadSpentUTXO = []
    Object.assign(this, { setAside: new Set() })
    this.valueChecks = {}
  }

  override initWithSourceData(source: Source<CoinRecord>): void {
    super.initWithSourceData(source)
    if (typeof source.Transaction === 'string' && !this.keepsHistory) this.renewHistoryAfterUpdate()
  }
  protected get keepsHistory(): boolean {
    return false
  }

  override get isGasToken(): boolean {
    return true
  }

  // Network

  /** `BtcNetwork`, `LtcNetwork` …: member of the wallet and of the facade. */
  protected get networkMember(): NetworkMember {
    return Object.keys(this.chain.networks ?? {})[0] as NetworkMember
  }
  get walletNetwork(): UtxoNetwork | null {
    return (this.BelongToWallet?.[this.networkMember] ?? null) as UtxoNetwork | null
  }
  override get RunInNetwork(): UtxoNetwork | null {
    return this.walletNetwork
  }
  /** Throws when the line's source lacks the operation that is needed: its callback would never come. */
  protected clientOf(network: UtxoNetwork | null, needed?: AddressOperation): UtxoSource {
    const client = network?.Network
    if (!client) throw new Error(this.chain.failures?.noClient ?? `${this.networkMember} === null`)
    if (needed && 'lacks' in client && client.lacks.includes(needed)) throw new Error(_t('coinPage.nodeTellsNothing'))
    return client as UtxoSource
  }

  // Balance and unspent outputs

  override formatValue(smallest: string | number | null | undefined): ValueRecord<string> {
    return this.chain.formatValue(smallest)
  }
  override get ValidBalance(): ReturnType<this['formatValue']> {
    return this.formatValue(sumOf(this.spendable)) as ReturnType<this['formatValue']>
  }
  /** Without what is spent already. */
  get spendable(): CrystalUTXO[] {
    return this.UnspentCrystal.filter(({ isSpendable }) => isSpendable)
  }
  override isEnoughGasFee(): boolean {
    return BigNumber(this._BalanceCache).gt(this.chain.gasFloor)
  }

  override getBalance(): Promise<this> {
    const remembered = () => this
    return fresh(this, 'BalanceUpdateTime', this.updateInterval, 500, remembered, async () => {
      if ((await this.readBalance()) === '0') this.UnspentCrystal = []
      else await this.getUnspentList()
      return this
    })
  }
  protected async readBalance(): Promise<AddressBalance['balance']> {
    if (!this.Address) throw new Error('wallet address is null!!')
    await readPaymentsAt(this) // what waits has spent outputs
    const address = this.Address
    const client = this.clientOf(this.walletNetwork, 'getBalance')
    const { balance } = await this.askForMoney<AddressBalance>(async (doubts) =>
      this.checked(await this.ask<AddressBalance>((callback) => client.getBalance(address, callback, doubts))),
    )
    this.toldBalance = String(balance)
    this.setBalance(this.toldBalance)
    await lookUpOverdue(this)
    return balance
  }
  /** Only the history tells whether money had its block, and the user may never open it. */
  override async learnBlocks(): Promise<void> {
    if (this._BalanceCache === '0' || !this.couldGetMoreTransactionList || this.hasBlocks) return
    await this.getTransactionList().catch((error: unknown) => console.log('no news of the history: ', error))
  }
  private get hasBlocks(): boolean {
    return this.recentTransactions.some(({ BlockNumber }) => BlockNumber > 0)
  }
  protected override async isForgotten(): Promise<boolean> {
    if (!this.couldGetMoreTransactionList) return false // a node of the user's own may have no lists
    await this.readStoredHistory()
    if (!this.hasBlocks) return false // what never had one may really be gone
    const client = this.clientOf(this.walletNetwork, 'getTransactionList')
    const newest = this.ask<AddressHistory>((callback) =>
      client.getTransactionList(this.Address!, { currentTxList: [] }, callback),
    )
    return (await newest).transactionList.length === 0
  }
  async getUnspentList(): Promise<void> {
    const rows = await this.askForUnspent()
    this.addUtxoListFromDataList(await this.withoutImmature(rows))
  }
  /** Lists what a payment with a block has spent: the network would refuse the next one. */
  private isBehind(rows: readonly Source[]): boolean {
    // Lists don't tell each chain's confirmations
    const mined = this.spenders.flatMap((coin) => coin.recentTransactions.filter(({ BlockNumber }) => BlockNumber > 0))
    const spent = new Set(mined.flatMap(({ claims }) => claims))
    return rows.some((row) => spent.has(new this.chain.classes.CrystalUTXO(row).claim))
  }
  /** Newly mined coins can't be spent at once. Lists of outputs don't say which these are, and some no heights. */
  private async withoutImmature(rows: readonly Source[]): Promise<readonly Source[]> {
    const made = new Set(rows.map(({ TransactionHash }) => TransactionHash))
    const mined = this.recentTransactions.filter(({ isCoinBase, Hash }) => isCoinBase && made.has(Hash))
    if (mined.length === 0) return rows
    const client = this.clientOf(this.walletNetwork)
    const tip = await this.ask<number>((callback) => client.getCurrentBlock(callback)).catch(() => 0)
    if (!tip) return rows // some explorers answer 0 when they know nothing
    const young = mined.filter(({ BlockNumber }) => tip - BlockNumber + 1 < maturityOf(this.chain))
    return rows.filter(({ TransactionHash }) => !young.some(({ Hash }) => Hash === TransactionHash))
  }
  /** Each output once: a payment that spends one twice is invalid. */
  protected async askForUnspent(): Promise<Source[]> {
    const client = this.clientOf(this.walletNetwork, 'getUnspentList')
    const isNothing = ({ listed, unspentList }: AddressUnspent) =>
      (this._BalanceCache !== '0' && listed === 0) || this.isBehind(unspentList.filter(isSoundRow))
    const reply = await this.ask<AddressUnspent>((callback) =>
      client.getUnspentList(this.Address!, callback, { isNothing }),
    )
    const rows = this.checked(reply, this.chain.failures?.otherAddress).unspentList.filter(isSoundRow)
    return [...new Map(rows.map((row) => [`${row.TransactionHash}-${row.OutIndex}`.toLowerCase(), row])).values()]
  }
  protected checked<T extends { readonly address: string }>(reply: T, failure?: string): T {
    if (Tools.removeHexHeader(reply.address) === Tools.removeHexHeader(this.Address ?? '')) return reply
    throw new Error(failure ?? 'get balance, but is not this wallet address!')
  }

  addUtxoListFromDataList(list: readonly Source[]): CrystalUTXO[] {
    const own = list.filter(({ Script }) => !OTHER_SCRIPT.test(String(Script)))
    this.UnspentCrystal = own.map((row) => new this.chain.classes.CrystalUTXO(row))
    this.renewHadSpentUtxoList()
    return this.UnspentCrystal
  }
  /** The coin itself, and the tokens whose transfers spend its outputs. */
  private get spenders(): BlockChainCoin[] {
    const held = this.BelongToWallet?.HoldingChainCoin ?? []
    return [this, ...held.filter((coin) => coin.GasToken === this && isLayerToken(coin))]
  }

  /** Rejects unless the transactions that made these outputs tell the same values. Each output is asked for once. */
  async checkValues(inputs: readonly CrystalUTXO[]): Promise<void> {
    const open = await this.compareWithHistory(inputs)
    const check = (input: CrystalUTXO) =>
      (this.valueChecks[`${input.claim} ${input.Satoshis}`] ??= this.askForValue(input))
    // Not all at once: behind the first failure hundreds of questions would hold up all others
    for (let n = 0; n < open.length; n += ASKED_AT_ONCE) await Promise.all(open.slice(n, n + ASKED_AT_ONCE).map(check))
  }
  /**
   * The history comes from another question, and a payment may take hundreds of outputs: a page of it tells of more of them
   * than a question about one transaction. Resolves with those that it doesn't confirm.
   */
  private async compareWithHistory(inputs: readonly CrystalUTXO[]): Promise<readonly CrystalUTXO[]> {
    const compare = () => {
      const held = new Map(this.Transactions.map((one) => [one.Hash.toLowerCase(), one]))
      return inputs.filter((input) => {
        const origin = held.get(String(input.TransactionHash).toLowerCase())
        return !origin || !(this.isMadeBy(origin, input) || this.isAllOf(origin, input))
      })
    }
    let open = compare()
    if (open.length <= FEW) return open
    await this.wholeHistory().catch((error: unknown) => console.log('no news of the history: ', error))
    open = compare()
    while (open.length > FEW && this.couldGetMoreTransactionList) {
      const before = open.length
      this.OlderListUpdateTime = null
      await this.getMoreTransactionList().catch((error: unknown) => console.log('no older history: ', error))
      open = compare()
      if (open.length === before) break
    }
    return open
  }
  private async askForValue(input: CrystalUTXO): Promise<void> {
    try {
      const known = this.transactionInSaveList({ Hash: input.TransactionHash })
      const isSignedHere = known?.isLocalSendTx && known.RawTxData // no server knows better
      if (isSignedHere || !this.isMadeBy(await this.askForOrigin(input), input))
        throw new Error(_t('common.unclearAnswer'))
    } catch (error) {
      delete this.valueChecks[`${input.claim} ${input.Satoshis}`]
      throw error
    }
  }

  private askForOrigin({ TransactionHash }: Pick<CrystalUTXO, 'TransactionHash'>): Promise<object> {
    const client = this.clientOf(this.walletNetwork)
    return this.ask((callback) => client.getTransaction(TransactionHash!, callback))
  }
  private isMadeBy(origin: object, { OutIndex, OwnerAddress, Satoshis }: CrystalUTXO): boolean {
    const outputs = [Reflect.get(origin, 'OutputCrystals')].flat() as readonly Partial<CrystalBTC>[]
    const output = outputs.find((one) => Number(one.OutIndex) === OutIndex)
    return this.isSameAddress(output?.OwnerAddress, OwnerAddress) && String(output?.Satoshis) === Satoshis
  }
  /** A short row tells only what the address got in all. No output of it is worth more. */
  private isAllOf(
    { OutputCrystals, FromAddress, ToAddress, Amount }: TransactionBTC,
    { Satoshis }: CrystalUTXO,
  ): boolean {
    const isReceipt = !this.isSameAddress(FromAddress, this.Address) && this.isSameAddress(ToAddress, this.Address)
    return OutputCrystals.length === 0 && isReceipt && Amount === Satoshis
  }

  // Spent marks: an output that a payment holds isn't offered to the next one

  override hadSendTransaction(transaction: TransactionBTC): void {
    this.setAside.add(transaction)
    this.renewHadSpentUtxoList()
  }
  override forgetSpent(transaction: TransactionBTC): void {
    this.setAside.delete(transaction)
    this.renewHadSpentUtxoList()
  }
  /** For as long as the server lists an output, the states of the payments that spend it say whether it is there. */
  renewHadSpentUtxoList(): void {
    const payments = [...this.setAside, ...sentFrom(this), ...this.recentTransactions]
    const marks = new Map<string, SpentMark>()
    for (const payment of payments)
      if (this.isHolding(payment))
        for (const claim of payment.claims) marks.set(claim, { txHash: payment.Hash, time: payment.Time })
    for (const output of this.UnspentCrystal) output.hadSpent = marks.get(output.claim)
    this.hadSpentUTXO = this.UnspentCrystal.filter(({ hadSpent }) => hadSpent)
  }
  /** Not for ever once it has its block: a server may have said so though none has it, and its outputs are still there. */
  isHolding({ state, Time }: BlockchainTransaction): boolean {
    return state === 'pending' || (state === 'confirmed' && Math.abs(Date.now() - Time) < LONGEST_LAG)
  }

  // History

  /** Only the maker's servers page by what the caller has. */
  override get couldGetMoreTransactionList(): boolean {
    return this.RunInNetwork?.Network instanceof NorvikUtxoClient
  }

  protected override async askForHistory(way: Way): Promise<TransactionBTC[]> {
    const network = this.RunInNetwork
    if (!network) throw new Error('null net work')
    const { Address } = this
    if (!Address || !this.isValidatdAduriAddress(Address, network.NetworkName)) throw new Error('invalid address!')
    const client = this.clientOf(network, listFor(way))
    const isPaged = this.couldGetMoreTransactionList
    let isFirst = way !== 'older'
    const readPage = async (from?: object) => {
      const options = isPaged ? { currentTxList: this.Transactions, ...from } : {}
      const reply = await this.ask<AddressHistory>((callback) => client[listFor(way)](Address, options, callback))
      if (reply.address !== Address) throw new Error('found transaction list, but different address!')
      if (isFirst) this._cleanPoolTx()
      isFirst = false // the next pages don't name again what waits
      this.mergeTransactionList(reply.transactionList)
    }
    await (isPaged ? readPages(() => this.Transactions, way, readPage) : readPage())
    this.renewHadSpentUtxoList()
    return this.Transactions
  }
  /** Asks for news of the first transactions that still wait for confirmations. Its tokens' transfers spend its outputs, too. */
  override async updateLocalSendTransactionInfo(): Promise<TransactionBTC[]> {
    void Promise.allSettled(this.spenders.slice(1).map((token) => token.updateLocalSendTransactionInfo()))
    const pending = this.Transactions.filter(({ ReceiptStatus }) => ReceiptStatus === 0)
    for (const transaction of pending.slice(0, this.pendingRefreshes))
      await transaction.updateTransactionInfo().catch((error: Error) => console.log(`${this.Name}: ${error.message}`))
    await this.learnInputs()
    this.renewHadSpentUtxoList()
    return this.Transactions
  }
  /** Rows of what another phone has sent may have none, and a server that still offers these outputs would be believed. */
  private async learnInputs(): Promise<void> {
    const sent = this.spenders.flatMap((coin) => coin.recentTransactions) as TransactionBTC[]
    for (const payment of sent.filter(lacksInputs).slice(0, this.pendingRefreshes)) {
      const details = await this.askForOrigin({ TransactionHash: payment.Hash }).catch(() => ({}))
      if (!isSoundRow(details)) continue
      payment.InputCrystals = payment.updateUtxoListWithListData([], Reflect.get(details, 'InputCrystals'))
    }
  }
  protected get pendingRefreshes(): number {
    return 2
  }
  // Payments

  async createNewTransaction(targets: readonly Target[], feeRate: string | number): Promise<TransactionBTC> {
    if (!targets?.length) throw new Error('no output target')
    for (const { address, value } of targets) {
      if (!this.isValidatdAduriAddress(address, this.RunInNetwork?.NetworkName))
        throw new Error('input address invalid')
      if (BigNumber(String(value)).lt(0)) throw new Error('input value negative')
    }
    const total = targets.reduce((sum, { value }) => sum.plus(String(value)), BigNumber(0))
    if (total.gt(this._BalanceCache)) throw new Error('Balance insufficient')
    if (total.gt(sumOf(this.spendable))) throw new Error(_t('paymentBTCPage.ValidBalanceInsufficient'))
    // The first receiver stands for the payment, here as in what a server tells of it (`payeeOf`)
    const isOwn = ({ address }: Target) => Number(this.isSameAddress(address, this.Address))
    return this.payment(
      targets.toSorted((a, b) => isOwn(a) - isOwn(b)),
      feeRate,
    )
  }

  /** An unsigned transaction that pays the targets from this coin's outputs. */
  protected payment(targets: readonly Target[], feeRate: string | number): TransactionBTC | Promise<TransactionBTC> {
    const { address, value } = targets[0]!
    return this.newTransaction({
      ...this.choose(targets, feeRate),
      Time: Date.now(),
      FromAddress: this.Address,
      ToAddress: address,
      Amount: String(value),
      isLocalSendTx: true,
    })!
  }
  get inputBytes(): number {
    return 148
  }

  /** What a transaction that pays the targets spends and makes. Tokens on the chain pay with it too. */
  choose(targets: readonly Target[], feeRate: string | number, { extraBytes = 0 } = {}) {
    const { must: retaken, isOthers } = outputsOfDropped(this, this.spendable, targets[0]?.address)
    const candidates = this.spendable.map((crystal) => {
      const { TransactionHash, OutIndex: vout, Satoshis: value } = crystal
      return { txId: TransactionHash!, vout, value, crystal, doubt: Number(isOthers(crystal)) }
    })
    const must = candidates.find(({ crystal }) => crystal === retaken)
    const options = { dust: this.chain.dust, inputBytes: this.inputBytes, extraBytes, must }
    const { inputs, outputs, fee, most } = selectCoins(candidates, targets, feeRate, options)
    if (most !== undefined) {
      const { defaultUnit } = this.formatValue(String(most))
      throw new Error(_t('paymentBTCPage.tooManyOutputs').replace('{}', () => `${defaultUnit} ${this.Symbol}`))
    }
    if (!inputs || !outputs) throw new Error('utxo selection fail')
    const { Crystal } = this.chain.classes
    const InputCrystals = inputs.map(({ crystal }) => new Crystal(crystal.dbInfo))
    const OutputCrystals = outputs.map(({ address, value }, OutIndex) => {
      return new Crystal({ OwnerAddress: address ?? this.Address, Satoshis: String(value), OutIndex, Change: !address })
    })
    return {
      InputCrystals,
      OutputCrystals,
      ValueIn: sumOf(InputCrystals),
      ValueOut: sumOf(OutputCrystals),
      TxFee: String(fee),
      FeeRate: String(feeRate),
      ChangeAddress: this.Address,
    }
  }
  /** In the smallest unit: the most that a payment can carry to that address, beside the others in it. */
  mostFor(address: string, others: readonly Target[], feeRate: string | number): string {
    const values = this.spendable.map(({ Satoshis: value }) => ({ value }))
    return String(mostFor(address, values, others, feeRate, { inputBytes: this.inputBytes }))
  }

  // Storage

  override cleanAllInfo(): void {
    this.UnspentCrystal = []
    this.setAside.clear()
    super.cleanAllInfo()
  }
  override get DBKey(): string | null {
    return this.Address && this.WalletID && `${this.chain.keyPrefix}${this.Address}@${this.WalletID}`
  }
  protected override get store(): Store<CoinRecord> {
    return StoreMgr[`Coin${this.chain.stores}Mgr`]
  }
  protected override record(): CoinRecord | null {
    const common = this.commonRecord()
    return common && { ...common, CompositeKey: this.DBKey!, UnspentOut: '[]' }
  }
}
