import type { NewRecord } from '@store/storeMgr'
import type { Source } from '../../model'
import { SupportNorvikDAduriRC20Token } from '../evm/supportToken'

type CatalogueRecord = NewRecord<'SupportBTC20TokenMgr'>

/** A BRC-20 token that the user added. The inscription that created it stands for its contract. */
export class SupportBTC20Token extends SupportNorvikDAduriRC20Token<CatalogueRecord> {
  get InscriptionId(): string | null {
    return this.ContractAddress
  }
  override initWithSourceData(source: Source<CatalogueRecord>): void {
    super.initWithSourceData({ ...source, ContractAddress: source.InscriptionId || source.ContractAddress })
  }
  protected override record(): CatalogueRecord | null {
    const record = super.record()
    return record && { ...record, InscriptionId: record.ContractAddress }
  }
}
