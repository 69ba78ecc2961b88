import { StoreMgr } from '@core/globals'
import type { Source } from '../../../model'
import { CrystalBTC } from '../../utxo/Crystal'

/** As the server gives them. */
const serverFields = ['Message', 'Sequence', 'TxInWitness', 'ReqSigs', 'Type'] as const

export interface CrystalNMCUTXO extends Record<(typeof serverFields)[number], unknown> {}

/** An input, output or unspent output. Its records call the amount `Swartz`. */
export class CrystalNMCUTXO extends CrystalBTC {
  protected override setDefaults(): void {
    super.setDefaults()
    for (const field of serverFields) this[field] = null
  }
  protected override get fields(): readonly string[] {
    return ['OwnerAddress', 'Satoshis', 'TransactionHash', 'BlockNumber', 'Script', 'Change', ...serverFields]
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData({ ...source, Satoshis: source.Swartz ?? source.Satoshis })
  }
  get Swartz(): string {
    return this.Satoshis
  }
  override get dbInfo() {
    const { Swartz, Message, Sequence, TxInWitness, ReqSigs, Type } = this
    return { ...super.dbInfo, Swartz, Message, Sequence, TxInWitness, ReqSigs, Type }
  }

  /** The keys that old transactions name are those of Bitcoin's crystals. */
  override loadFromDataBase(key: string): boolean {
    const record = StoreMgr.CrystalBTCMgr.get(key)
    if (record) this.initWithSourceData(record)
    return !!record
  }
  protected override get store() {
    return this.storeNamed('CrystalNMCUTXOMgr')
  }
  protected override record() {
    const record = super.record()
    const texts = Object.fromEntries(
      serverFields.map((field) => [field, this[field] === null ? null : String(this[field])]),
    )
    return record && { ...record, ...texts, Swartz: this.Swartz }
  }
}
