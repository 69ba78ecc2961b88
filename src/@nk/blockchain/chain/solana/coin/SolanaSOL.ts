import { AppConfig, StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import { FixedFeeCoin } from '../../account/AccountCoin'
import type { SolanaNetwork } from '../network'
import type { TransactionSOL } from './TransactionSOL'

type CoinRecord = NewRecord<'CoinSOLMgr'>

export class SolanaSOL extends FixedFeeCoin<CoinRecord, TransactionSOL> {
  override get EstimateFee(): string {
    return '0.000005'
  }
  /** Nodes call it the rent exemption of an account without data. */
  override get deposit(): number {
    return 890_880
  }
  get OfficeUrl(): string {
    return AppConfig.Settings.websites.Solana
  }
  override get RunInNetwork(): SolanaNetwork | null {
    return this.BelongToWallet?.SolanaNetwork ?? null
  }

  protected override get store() {
    return StoreMgr.CoinSOLMgr
  }
  protected override record(): CoinRecord | null {
    return this.accountRecord()
  }
}
