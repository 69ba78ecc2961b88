import { BigNumber } from '@core/bigNumber'
import { AppConfig, StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import { clientOf } from '../../account/AccountChain'
import { FixedFeeCoin } from '../../account/AccountCoin'
import type { DotBalance } from '../client'
import type { PolkadotNetwork } from '../network'
import { PolkadotUtil, type Receiver } from '../util'
import type { TransactionDOT } from './TransactionDOT'
import { nextNonce } from '../../../payment/sentFrom'

type CoinRecord = NewRecord<'CoinDOTMgr'>

export class PolkadotDOT extends FixedFeeCoin<CoinRecord, TransactionDOT, DotBalance> {
  override get EstimateFee(): string {
    return '0.0152'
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
  override async isTooLittleFor(address: string, amount: string): Promise<boolean> {
    if (PolkadotUtil.isDeposit(amount)) return false
    const { balance } = await this.askForBalance(clientOf(this.RunInNetwork, this.chain.noClient), address)
    return !PolkadotUtil.isDeposit(BigNumber(balance).plus(amount))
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
