import { AppConfig, StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import { FixedFeeCoin } from '../../account/AccountCoin'
import type { DotBalance } from '../client'
import type { PolkadotNetwork } from '../network'
import type { Receiver } from '../util'
import type { TransactionDOT } from './TransactionDOT'
import { nextNonce } from '../../../payment/sentFrom'

type CoinRecord = NewRecord<'CoinDOTMgr'>

export class PolkadotDOT extends FixedFeeCoin<CoinRecord, TransactionDOT, DotBalance> {
  override get EstimateFee(): string {
    return '0.0152'
  }
  /** That of Asset Hub. */
  override get deposit(): number {
    return 100_000_000
  }
  get OfficeUrl(): string {
    return AppConfig.Settings.websites.Polkadot
  }
  override get RunInNetwork(): PolkadotNetwork | null {
    return this.BelongToWallet?.PolkadotNetwork ?? null
  }

  protected override takeWithBalance({ nonce }: DotBalance): void {
    const Nonce = nextNonce(this, nonce)
    this.Nonce = Nonce
    this.updatePureProperty({ Nonce })
  }
  override async createNewTransaction(toAddress: string, amount: string): Promise<TransactionDOT> {
    const receivers: Receiver[] = [{ toAddress, amount }]
    return this.newPayment({ ToAddress: JSON.stringify(receivers), Amount: amount, Nonce: this.Nonce })
  }

  protected override get store() {
    return StoreMgr.CoinDOTMgr
  }
  protected override record(): CoinRecord | null {
    const record = this.accountRecord()
    return record && { ...record, Nonce: this.Nonce }
  }
}
