import { _t, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import { type Source, type Store, StoredModel } from '../../model'
import type { ValueRecord } from '../units'
import type { UtxoChain, UtxoStores } from './UtxoChain'

/** Set on an output that this wallet has spent, until the server stops listing it. */
export interface SpentMark {
  txHash: string
  time: number
}

type CrystalRecord = NewRecord<'CrystalUTXOMgr'>

/** One unspent output of an address. */
export class CrystalUTXO extends StoredModel<CrystalRecord> {
  declare readonly chain: UtxoChain
  declare OwnerAddress: string | null
  declare Satoshis: string
  declare TransactionHash: string | null
  declare OutIndex: number
  declare BlockNumber: number
  declare Script: string | null
  declare hadSpent?: SpentMark

  protected override setDefaults(): void {
    this.OwnerAddress = null
    this.Satoshis = '0'
    this.TransactionHash = null
    this.OutIndex = 0
    this.BlockNumber = 0
    this.Script = null
  }

  protected get fields(): readonly string[] {
    return ['OwnerAddress', 'Satoshis', 'TransactionHash', 'BlockNumber', 'Script']
  }

  /** What the source leaves open keeps its value. */
  override initWithSourceData(source: Source): void {
    for (const field of this.fields) if (source[field]) Object.assign(this, { [field]: source[field] })
    if (typeof source.OutIndex === 'number') this.OutIndex = source.OutIndex
    // Servers spell it in their own ways, and claims are compared as text
    if (this.TransactionHash) this.TransactionHash = Tools.removeHexHeader(this.TransactionHash).toLowerCase()
  }

  isSameUtxo(other: CrystalUTXO | null | undefined): boolean {
    return this.claim === other?.claim
  }

  get isSpendable(): boolean {
    return !this.hadSpent
  }
  /** How the payments that spend it claim it. */
  get claim(): string {
    return `${this.TransactionHash} ${this.OutIndex}`.toLowerCase()
  }
  /** How a signature names it. In other values a library could read another output than the one that was checked. */
  get outpoint(): { readonly txid: string; readonly index: number } {
    const { TransactionHash: txid, OutIndex: index } = this
    const fits = index < 2 ** 32 && this.amount < 2n ** 63n
    if (!txid || !/^[\da-f]{64}$/i.test(txid) || !fits) throw new Error(_t('common.unclearAnswer'))
    return { txid, index }
  }
  get amount(): bigint {
    return BigInt(this.Satoshis)
  }
  get Value(): ValueRecord<string> {
    return this.chain.formatValue(this.Satoshis)
  }

  /** The plain record that transactions keep of it. */
  get dbInfo() {
    const { OwnerAddress, Satoshis, TransactionHash, OutIndex, BlockNumber, Script } = this
    return { OwnerAddress, Satoshis, TransactionHash, OutIndex, BlockNumber, Script }
  }
  override toString(): string {
    return JSON.stringify(this.dbInfo)
  }

  override get DBKey(): string | null {
    return this.TransactionHash && `${this.chain.keyPrefix}${this.TransactionHash}-${this.OutIndex}`
  }
  protected override get store(): Store<CrystalRecord> | null {
    const { stores } = this.chain
    return this.storeNamed(`Crystal${stores === 'BTC' ? '' : stores}UTXOMgr`)
  }
  /** The younger chains keep crystals only inside their transactions. */
  protected storeNamed(name: `Crystal${UtxoStores | ''}${'' | 'UTXO'}Mgr`): Store<CrystalRecord> | null {
    const managers: Partial<Record<typeof name, Store>> = StoreMgr
    return (managers[name] ?? null) as Store<CrystalRecord> | null
  }
  protected override record(): CrystalRecord | null {
    const { DBKey: CompositeKey, OwnerAddress, TransactionHash } = this
    if (!CompositeKey || !TransactionHash || !OwnerAddress) return null
    return { ...this.dbInfo, CompositeKey, OwnerAddress, TransactionHash }
  }
}

/** One input or output of a transaction. An input is the output that it spends. */
export class CrystalBTC extends CrystalUTXO {
  declare isSpent: boolean
  declare SpentTxHash: string | null
  declare SpentTxIndex: number
  declare SpentBlockNumber: number
  /** What comes back to the sender of a payment made here. */
  declare Change: boolean

  protected override setDefaults(): void {
    super.setDefaults()
    this.isSpent = false
    this.SpentTxHash = null
    this.SpentTxIndex = 0
    this.SpentBlockNumber = 0
    this.Change = false
  }
  protected override get fields(): readonly string[] {
    return [...super.fields, 'isSpent', 'SpentTxHash', 'SpentTxIndex', 'SpentBlockNumber', 'Change']
  }
  protected override get store(): Store<CrystalRecord> | null {
    return this.storeNamed(`Crystal${this.chain.stores}Mgr`)
  }
  protected override record() {
    const record = super.record()
    const { isSpent, SpentTxHash, SpentTxIndex, SpentBlockNumber } = this
    return record && { ...record, isSpent, SpentTxHash, SpentTxIndex, SpentBlockNumber }
  }
}

/** In confirmations, where the chain doesn't say more. */
export const MATURE = 100
export const maturityOf = ({ maturity = MATURE }: UtxoChain): number => maturity

/** On chains that tell which outputs are newly mined: these can't be spent at once. */
export class MaturingCrystal extends CrystalBTC {
  declare isCoinBase: boolean
  declare ConfirmBlock: number

  protected override setDefaults(): void {
    super.setDefaults()
    this.isCoinBase = false
    this.ConfirmBlock = 0
  }
  protected override get fields(): readonly string[] {
    return [...super.fields, 'isCoinBase', 'ConfirmBlock']
  }
  override get isSpendable(): boolean {
    return super.isSpendable && (!this.isCoinBase || this.ConfirmBlock >= maturityOf(this.chain))
  }
  override get dbInfo() {
    const { isCoinBase, ConfirmBlock } = this
    return { ...super.dbInfo, isCoinBase, ConfirmBlock }
  }
}
