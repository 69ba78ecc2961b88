import { StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import { type Source, take } from '../../../model'
import { FixedFeeCoin } from '../../account/AccountCoin'
import type { BinanceNetwork } from '../network'
import type { TransactionBNB } from './TransactionBNB'

type CoinRecord = NewRecord<'CoinBNBMgr'>

export class BinanceBNB extends FixedFeeCoin<CoinRecord, TransactionBNB> {
  /** Given by the chain when the account first receives. "0" until it is known. */
  declare AccountNumber: string

  protected override setDefaults(): void {
    super.setDefaults()
    this.AccountNumber = '0'
  }
  override initWithSourceData(source: Source<CoinRecord>): void {
    super.initWithSourceData(source)
    take(this as BinanceBNB, source, 'AccountNumber')
  }

  override get EstimateFee(): string {
    return '0.000075'
  }
  override get RunInNetwork(): BinanceNetwork | null {
    return this.BelongToWallet?.BinanceNetwork ?? null
  }

  /** The balance doesn't wait for it, and after a failure the next refresh asks again. */
  protected override takeWithBalance(): void {
    if (this.AccountNumber !== '0') return
    this.RunInNetwork?.Network?.getAccountNumber(this.Address!, ({ data }) => {
      if (data) this.takeAccountNumber(data.accountNumber)
    })
  }
  takeAccountNumber(AccountNumber: string): void {
    this.AccountNumber = AccountNumber
    this.updatePureProperty({ AccountNumber })
  }

  /** Services compare the memo with the one they gave: pasted blanks around it would make it another one. */
  override async createNewTransaction(ToAddress: string, Amount: string, memo?: string | null) {
    return this.newPayment({ ToAddress, Amount, Memo: memo?.trim(), Nonce: this.Nonce })
  }

  protected override get store() {
    return StoreMgr.CoinBNBMgr
  }
  protected override record(): CoinRecord | null {
    const record = this.accountRecord()
    return record && { ...record, Nonce: this.Nonce, AccountNumber: this.AccountNumber }
  }
  override cleanAllInfo(): void {
    this.AccountNumber = '0'
    super.cleanAllInfo()
  }
}
