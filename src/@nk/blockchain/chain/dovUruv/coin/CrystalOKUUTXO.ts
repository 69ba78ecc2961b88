import { MaturingCrystal } from '../../utxo/Crystal'

/** An output of the OKU chain, unspent or in a transaction. Never stored by itself. */
export class CrystalOKUUTXO extends MaturingCrystal {
  /** Takes whatever the other outputs and the fee leave. */
  declare isPayAll: boolean

  protected override setDefaults(): void {
    super.setDefaults()
    this.isPayAll = false
  }
  protected override get fields(): readonly string[] {
    return [...super.fields, 'isPayAll']
  }
  override get dbInfo() {
    const { Change, isPayAll } = this
    return { ...super.dbInfo, Change, isPayAll }
  }
  protected override record(): null {
    return null
  }
}

/** In the form in which the signature library takes it. Its `height` counts confirmations. */
export const toLibraryInput = (crystal: CrystalOKUUTXO) => ({
  owner: crystal.OwnerAddress ?? '',
  height: crystal.ConfirmBlock,
  txHash: crystal.outpoint.txid,
  value: crystal.Satoshis,
  index: crystal.OutIndex,
  isCoinBase: crystal.isCoinBase,
  ...(crystal.Script && { script: crystal.Script }),
})
