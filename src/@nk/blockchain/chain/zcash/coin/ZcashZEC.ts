import { AppConfig } from '@core/globals'
import { Tools } from '@core/tools'
import { AltCoin, AltTransaction } from '../../utxo/altChain'
import type { Target } from '../../utxo/selectCoins'
import type { SigningRule } from '../../utxo/sign'

/** Blocks for which a payment that expires stays valid. */
const LIFETIME = 20

export class TransactionZEC extends AltTransaction {
  /** The last block that may take it; 0: any. Never stored: the signed bytes have it. */
  declare ExpiryHeight: number

  protected override setDefaults(): void {
    super.setDefaults()
    this.ExpiryHeight = 0
  }
  /** Requests of version 2 have no room for the expiry, so a device may sign without one. */
  protected override async signingRule(signed?: string): Promise<SigningRule> {
    const { expiryOf, zcashRule } = await import('../sign')
    const neverExpires = signed !== undefined && expiryOf(Tools.hexToBytes(signed)) === 0
    return zcashRule({ ...AppConfig.Settings.zcash, expiry: neverExpires ? 0 : this.ExpiryHeight })
  }
  override async contextForSigner() {
    return { ...AppConfig.Settings.zcash, expiry: this.ExpiryHeight }
  }
}

export class ZcashZEC extends AltCoin {
  /** `expiry` is only a switch: with exactly 0 the payment never expires. */
  override async createNewTransaction(
    targets: readonly Target[],
    feeRate: string | number,
    expiry?: number,
  ): Promise<TransactionZEC> {
    const payment = (await super.createNewTransaction(targets, feeRate)) as TransactionZEC
    if (expiry === 0) return payment
    const client = this.clientOf(this.walletNetwork)
    const height = await this.ask<number>((callback) => client.getCurrentBlock(callback)).catch((cause: unknown) => {
      throw new Error('get currentBlock is error!', { cause })
    })
    payment.ExpiryHeight = height + LIFETIME
    return payment
  }
}
