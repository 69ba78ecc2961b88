import { BigNumber } from '@core/bigNumber'
import { RedEvave, StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import type { OpenEnd } from '../../../coin/BlockChainCoin'
import type { Source } from '../../../model'
import { wholeNumber } from '../../../network/DataServerClient'
import { tokenUnits } from '../../units'
import type { Target } from '../../utxo/selectCoins'
import type { BTC20Network, TokenHistory } from '../BTC20Network'
import { listFor, type Way } from '../../../network/paging'
import { LayerToken } from './LayerToken'
import type { TransactionBTC20 } from './TransactionBTC20'

/** An output this small may carry an inscription: spending it as money would lose the tokens on it. */
const INSCRIBED = 546

export class BTC20Token extends LayerToken<NewRecord<'CoinBTC20Mgr'>, TransactionBTC20> {
  protected override setDefaults(): void {
    super.setDefaults()
    this.Name = 'BTC20'
    this.Symbol = 'BTC20'
  }
  override initWithSourceData(source: Source<NewRecord<'CoinBTC20Mgr'>>): void {
    super.initWithSourceData(source)
    // The inscription that created the token is what tokens of other chains have in their contract
    const id = source.InscriptionId || source.ContractAddress
    if (typeof id === 'string' && id) this.InscriptionId = this.ContractAddress = id
  }
  override get ShowName(): string {
    return this.Name || 'BTC20 Token'
  }
  override isSameCoinType(other: BTC20Token): boolean {
    const same = ['BelongToChain', 'Name', 'Symbol', 'Decimal', 'InscriptionId'] as const
    return same.every((field) => this[field] === other[field])
  }

  override get RunInNetwork(): BTC20Network | null {
    return RedEvave.Blockchain.BTC20Network
  }
  override get couldGetMoreTransactionList(): boolean {
    return this.RunInNetwork !== null
  }
  protected override get id() {
    return this.Symbol
  }
  private toSmallest(amount: unknown): string {
    return tokenUnits.decimalToMiniToken(amount, this.Decimal)
  }
  protected override async askForBalance(owner: string) {
    const client = this.clientOf(this.BelongToWallet?.BTC20Network, 'btc20Network === null')
    type Reply = { address: string; Symbol: string; balance: string }
    const reply = await this.ask<Reply>((callback) => client.getBalance(owner, this.Symbol, callback))
    return { address: reply.address, id: reply.Symbol, balance: wholeNumber(this.toSmallest(reply.balance)) }
  }
  protected override async askForPage(owner: string, way: Way, from?: object) {
    const client = this.clientOf(this.BelongToWallet?.BTC20Network, 'BTC20Network === null')
    const question = { address: owner, tokenName: this.Symbol, currentTxList: this.Transactions, ...from }
    const inSmallest = (row: Source) => ({
      Time: this.transactionInSaveList(row)?.Time ?? Date.now(), // without one a waiting transfer could not be stored
      ...row,
      BTC20TokenAmount: this.toSmallest(row.BTC20TokenAmount),
    })
    const page = await this.ask<TokenHistory>((callback) => client[listFor(way)](question, callback))
    const { address, tokenName, transactionList } = page
    return { address, id: tokenName, transactionList: transactionList.map(inSmallest) }
  }

  /** A transfer goes to one receiver: only the first target counts. What it spends is settled when it is signed. */
  async createNewTransaction([target]: readonly Target[], feeRate: string | number): Promise<TransactionBTC20> {
    if (!target) throw new Error('no output target')
    const transaction = this.draft(target, feeRate)
    const { feeOfTransfer } = await import('../inscribedTransfer')
    transaction.TxFee = String(feeOfTransfer(transaction.transfer))
    return transaction
  }
  /** Without its fee. */
  draft(target: Target, feeRate: string | number): TransactionBTC20 {
    const btc = this.BelongBTC
    if (!btc) throw new Error('Found no belonged BTC instance.')
    const pool = btc.spendable.filter(({ Satoshis }) => BigNumber(Satoshis).gt(INSCRIBED))
    if (pool.length === 0) throw new Error('utxo selection fail')
    const amount = BigNumber(String(target.value)).toFixed()
    return this.newTransaction({
      Time: Date.now(),
      FromAddress: this.Address,
      ToAddress: target.address,
      Amount: amount,
      isLocalSendTx: true,
      FeeRate: String(feeRate),
      ChangeAddress: this.Address,
      InscriptionId: this.InscriptionId,
      TokenSymbol: this.Symbol,
      TokenDecimal: this.Decimal,
      BTC20TokenAmount: amount,
      InputCrystals: pool.map(({ dbInfo }) => dbInfo),
    })!
  }

  /** Only the token knows which outputs carry what a transfer has not handed over yet. */
  override get openEnds(): readonly OpenEnd[] {
    return super.openEnds.map((end) => (end === 'payment' ? 'transfer' : end))
  }

  override migrationInfo() {
    const { Name, Symbol, Decimal, InscriptionId } = this
    return { ...this.migrationBaseCoinInfo(), Name, Symbol, Decimal, InscriptionId }
  }
  override get DBKey(): string | null {
    const { InscriptionId, Address, WalletID } = this
    return InscriptionId && Address && WalletID ? `BTC20${InscriptionId}-${Address}@${WalletID}` : null
  }
  protected override get store() {
    return StoreMgr.CoinBTC20Mgr
  }
  protected override record() {
    const record = this.layerRecord()
    return record && this.InscriptionId ? { ...record, InscriptionId: this.InscriptionId } : null
  }
}
