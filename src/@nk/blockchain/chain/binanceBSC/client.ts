import { AppConfig, BlockchainDef } from '@core/globals'
import type { Callback } from '../../model'
import { EvmServerClient } from '../evm/client'
import { readRows, type Row } from '../../coin/soundRows'
import type { TransactionInfo } from '../evm/rows'
import type { BalanceReply } from '../evm/source'

/** The BSC server knows no network names: under every one its client is that of the main network. */
export class NorvikBSCNetwork extends EvmServerClient {
  override readonly BROWSER_URL = AppConfig.Settings.explorers.BSC || null

  protected override idOfNetwork(): number {
    return 56
  }
  protected override get tokenNetwork() {
    return { ChainID: this.ChainID }
  }
  /** It says 0 for an unused address: its "nothing found" means that it doesn't know. */
  protected override orNothing(): undefined {
    return undefined
  }

  override getBalance(address: string, callback: Callback<BalanceReply & { readonly nonce?: number }>): void {
    super.getBalance(address, (balance) => {
      const amount = balance.data
      if (balance.error || !amount) return callback(balance)
      this.getTransactionCount(address, ({ data, ...reply }) =>
        callback({ ...reply, data: data && { ...amount, ...data } }),
      )
    })
  }

  /** Only "0x2" is a failure here. */
  protected override transactionOf(row: Row): TransactionInfo {
    const info = super.transactionOf(row)
    return info.ContractStatus === '0x0' ? { ...info, ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.PENDING } : info
  }

  override getTransaction(hash: string, callback: Callback<TransactionInfo>): void {
    const [path, key] = this.wire.detail
    this.post(path, { [key]: hash }, callback, (row: unknown) => {
      const [info] = readRows([row], (one) => this.transactionOf(one))
      if (!info) throw new Error('found no transaction!')
      return info
    })
  }

  /** The server answers no hash. */
  override sendRawTx(rawTx: string, callback: Callback<string>): void {
    const [path, key] = this.wire.send
    this.send(path, { [key]: rawTx }, callback, () => '')
  }
}
