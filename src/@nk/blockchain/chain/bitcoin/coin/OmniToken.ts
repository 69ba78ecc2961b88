import { BigNumber } from '@core/bigNumber'
import { _t, RedEvave, StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import { type Source, take } from '../../../model'
import type { Target } from '../../utxo/selectCoins'
import type { OmniNetwork, TokenBalance, TokenHistory } from '../OmniNetwork'
import { listFor, type Way } from '../../../network/paging'
import { LayerToken } from './LayerToken'
import type { TransactionOmni } from './TransactionOmni'

/** What goes to the receiver beside the tokens: the smallest output that nodes pass on. */
export const REFERENCE = 546
export const PAYLOAD_BYTES = 31
const TETHER = 31

const digits = (value: bigint | number, width: number) => value.toString(16).padStart(width, '0')

/** The "simple send" of https://github.com/OmniLayer/spec: "omni", version and kind 0, property, amount. */
export function omniPayload(propertyId: number, amount: string): string {
  if (propertyId >= 2 ** 32 || BigInt(amount) >= 2n ** 64n) throw new Error('The amount does not fit an Omni transfer.')
  return `6f6d6e690000${digits(propertyId, 12)}${digits(BigInt(amount), 16)}`
}

export class OmniToken extends LayerToken<NewRecord<'CoinOmniMgr'>, TransactionOmni> {
  /** The last page that a node gave; the maker's server pages by the list itself. */
  declare CurrentTxPage: number

  protected override setDefaults(): void {
    super.setDefaults()
    this.Name = 'Token'
    this.Symbol = 'Token'
    this.CurrentTxPage = 0
  }
  override initWithSourceData(source: Source<NewRecord<'CoinOmniMgr'>>): void {
    super.initWithSourceData(source)
    take(this as OmniToken, source, 'PropertyID')
    if (this.Symbol === 'USDT' && this.PropertyID === TETHER) this.Symbol = 'USDT (OMNI)'
  }
  override get ShowName(): string {
    return this.Name || 'Omni Token'
  }
  protected override get priceKey(): string {
    return this.Symbol.replace(' (OMNI)', '')
  }
  override isSameCoinType(other: OmniToken): boolean {
    const same = ['BelongToChain', 'Name', 'Symbol', 'Decimal', 'PropertyID'] as const
    return same.every((field) => this[field] === other[field])
  }

  override get RunInNetwork(): OmniNetwork | null {
    return RedEvave.Blockchain.OmniNetwork
  }
  override get couldGetMoreTransactionList(): boolean {
    return this.RunInNetwork !== null
  }
  private get client() {
    return this.clientOf(this.BelongToWallet?.OmniNetwork, 'OmniNetwork === null')
  }
  protected override get id() {
    return this.PropertyID
  }
  protected override async askForBalance(address: string) {
    const { client } = this
    const reply = await this.ask<TokenBalance>((callback) => client.getBalance(address, this.PropertyID!, callback))
    return { ...reply, id: reply.propertyId }
  }
  protected override async askForPage(address: string, way: Way, from?: object) {
    const { client } = this
    const page = way === 'older' ? this.CurrentTxPage + 1 : 0
    const question = { address, propertyID: this.PropertyID!, currentTxList: this.Transactions, page, ...from }
    const reply = await this.ask<TokenHistory>((callback) => client[listFor(way)](question, callback))
    this.CurrentTxPage = page
    return { ...reply, id: reply.propertyID }
  }

  /** In satoshis: the most that BTC pays for a transfer. */
  costAt(feeRate: string | number): string | null {
    const { BelongBTC: btc, Address: address } = this
    if (!btc || !address) return null
    return BigNumber(btc.ValidBalance.sat)
      .minus(btc.mostFor(address, [{ address, value: REFERENCE }], feeRate))
      .toFixed()
  }

  /** A transfer goes to one receiver: only the first target counts. */
  async createNewTransaction([target]: readonly Target[], feeRate: string | number): Promise<TransactionOmni> {
    if (!target) throw new Error('no output target')
    const { address } = target
    const amount = BigNumber(String(target.value)).toFixed()
    if (!this.isValidatdAduriAddress(address, this.RunInNetwork?.NetworkName)) throw new Error('input address invalid')
    if (amount.startsWith('-')) throw new Error('input value negative')
    if (BigNumber(amount).gt(this._BalanceCache)) throw new Error('Balance insufficient')
    if (BigNumber(amount).gt(this.ValidBalance.minimumUnit))
      throw new Error(_t('paymentBTCPage.ValidBalanceInsufficient'))
    const btc = this.BelongBTC
    if (!btc) throw new Error('Found no belonged BTC instance.')
    if (BigNumber(btc.ValidBalance.sat).lt(REFERENCE))
      throw new Error(`BTC ${_t('paymentBTCPage.ValidBalanceInsufficient')}`)
    return this.newTransaction({
      ...btc.choose([{ address, value: REFERENCE }], feeRate, { extraBytes: PAYLOAD_BYTES }),
      Time: Date.now(),
      FromAddress: this.Address,
      ToAddress: address,
      Amount: String(REFERENCE),
      isLocalSendTx: true,
      PropertyID: this.PropertyID,
      TokenSymbol: this.Symbol,
      TokenDecimal: this.Decimal,
      OmniTokenAmount: amount,
      ContractData: omniPayload(this.PropertyID!, amount),
    })!
  }

  override migrationInfo() {
    const { Name, Symbol, Decimal, PropertyID } = this
    return { ...this.migrationBaseCoinInfo(), Name, Symbol, Decimal, PropertyID }
  }
  override get DBKey(): string | null {
    const { PropertyID, Address, WalletID } = this
    return PropertyID && Address && WalletID ? `Omni${PropertyID}-${Address}@${WalletID}` : null
  }
  protected override get store() {
    return StoreMgr.CoinOmniMgr
  }
  protected override record() {
    const record = this.layerRecord()
    return record && this.PropertyID ? { ...record, PropertyID: this.PropertyID } : null
  }
}
