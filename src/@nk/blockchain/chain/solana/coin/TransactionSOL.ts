import { RedEvave, StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import type { Source } from '../../../model'
import { clientOf } from '../../account/AccountChain'
import { FixedFeeTransfer } from '../../account/accountTx'
import type { KeyNode } from '../../keys'
import { signTransfer } from '../encode'
import type { SolanaNetwork } from '../network'

type TransferRecord = NewRecord<'TransactionSOLMgr'>

export class TransactionSOL extends FixedFeeTransfer<TransferRecord> {
  override get RunInNetwork(): SolanaNetwork | null {
    return (this.BelongToWallet ?? RedEvave.Blockchain).SolanaNetwork
  }

  override async constructTransaction({ privateKey }: KeyNode): Promise<this> {
    const blockhash = await clientOf(this.RunInNetwork, 'Network === null').getRecentBlockhash()
    const { FromAddress: from, ToAddress: to, Amount: lamports } = this
    return this.signedAs(signTransfer({ from, to, lamports, blockhash }, privateKey))
  }

  protected override get changing() {
    return ['FromAddress', 'ToAddress', 'Amount']
  }
  /** A transfer made here keeps the time of its making. */
  protected override changedBy(info: Source<TransferRecord>): Source<TransferRecord> {
    const { Time: _, ...changed } = super.changedBy(info)
    return changed
  }

  protected override get store() {
    return StoreMgr.TransactionSOLMgr
  }
  protected override record(): TransferRecord | null {
    return this.transferRecord()
  }
}
