import { BigNumber } from '@core/bigNumber'
import { AppConfig, StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import { clientOf } from '../../account/AccountChain'
import { FixedFeeCoin } from '../../account/AccountCoin'
import type { DotBalance } from '../client'
import type { PolkadotNetwork } from '../network'
import { PolkadotUtil } from '../util'
import type { Receiver, TransactionDOT } from './TransactionDOT'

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

  protected override async takeWithBalance({ nonce }: DotBalance): Promise<void> {
    await this.readStoredHistory()
    const Nonce = this.nonceBehind(nonce)
    this.Nonce = Nonce
    this.updatePureProperty({ Nonce })
  }
  /**
   * The server doesn't count what waits for a block. One that stands still doesn't count what has one, either. And one that lies
   * may have listed what this address has never sent.
   */
  nonceBehind(told: number): number {
    const isMined = (one: TransactionDOT) =>
      one.isLocalSendTx && one.BlockNumber > 0 && one.FromAddress === this.Address
    const mined = this.recentTransactions.filter(isMined)
    return this.sentNonces.behind(Math.max(told, ...mined.map(({ Nonce }) => Nonce + 1)))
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
