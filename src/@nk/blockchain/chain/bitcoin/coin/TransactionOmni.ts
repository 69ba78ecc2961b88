import { hexToBytes } from '@noble/hashes/utils.js'
import { RedEvave, StoreMgr } from '@core/globals'
import { pick } from '../../../coin/BlockchainTransaction'
import { ask, type Source, take } from '../../../model'
import { hear } from '../../../network/hear'
import type { TransactionBTC } from '../../utxo/TransactionBTC'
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

  /** Only a server of the tokens tells what the payload of another one says. */
  override async isSameAs({ Hash }: TransactionBTC): Promise<boolean> {
    const servers = this.RunInNetwork?.eachServer ?? []
    const told = await hear(
      servers.map(({ Network }) => ask<Source>((callback) => Network!.getTransaction(Hash, callback as never))),
    )
    return told.some(({ OmniTokenAmount }) => OmniTokenAmount === this.OmniTokenAmount)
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
  protected override record() {
    const record = this.layerRecord()
    const { PropertyID, OmniTokenAmount } = this
    return record && PropertyID !== null ? { ...record, PropertyID, OmniTokenAmount } : null
  }
}
