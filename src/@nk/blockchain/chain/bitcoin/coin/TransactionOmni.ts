import { hexToBytes } from '@noble/hashes/utils.js'
import { RedEvave, StoreMgr } from '@core/globals'
import { pick } from '../../../coin/BlockchainTransaction'
import { type Source, take } from '../../../model'
import { LayerTransaction } from './LayerTransaction'

export class TransactionOmni extends LayerTransaction {
  declare PropertyID: number | null
  /** In the token's smallest unit. */
  declare OmniTokenAmount: string

  protected override setDefaults(): void {
    super.setDefaults()
    this.PropertyID = null
    this.OmniTokenAmount = '0'
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as TransactionOmni, source, 'PropertyID', 'OmniTokenAmount')
  }
  override get TokenAmount(): string {
    return this.OmniTokenAmount
  }
  override get RunInNetwork() {
    return RedEvave.Blockchain.OmniNetwork
  }

  /** The payload travels in an output of its own, which nobody can spend. */
  protected override outputsToSign() {
    const payload = hexToBytes(this.ContractData!)
    const script = Uint8Array.of(0x6a, payload.length, ...payload) // RETURN
    return [...super.outputsToSign(), { script, amount: 0n }]
  }

  protected override changedBy(info: Source): Source {
    // Servers give a pending transaction the time of the question
    const { Time: _, ...changed } = super.changedBy(info)
    return changed
  }
  protected override contentOf(info: Source): Source {
    return { ...super.contentOf(info), ...pick(info, ['OmniTokenAmount']) }
  }
  protected override get store() {
    return StoreMgr.TransactionOmniMgr
  }
}
