import { StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import { type Source, StoredModel, take } from '../../../model'

type PartnerRecord = NewRecord<'MultiSigPartnerMgr'>

/** One owner of a key. Every account that lists the key shares the record. */
export class MultiSigPartner extends StoredModel<PartnerRecord> {
  /** Of the key alone. */
  declare Address: string | null
  declare PublicKey: string | null
  declare Tag: string | null

  protected override setDefaults(): void {
    this.Address = null
    this.PublicKey = null
    this.Tag = null
  }
  override initWithSourceData(source: Source<PartnerRecord>): void {
    take(this as MultiSigPartner, source, 'Address', 'PublicKey', 'Tag')
  }
  override get DBKey(): string | null {
    return this.PublicKey
  }
  protected override get store() {
    return StoreMgr.MultiSigPartnerMgr
  }
  protected override record(): PartnerRecord | null {
    const { Address, PublicKey, Tag } = this
    return Address && PublicKey && Tag ? { MultiSigKey: PublicKey, Address, PublicKey, Tag } : null
  }
}
