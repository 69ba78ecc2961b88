import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import { reasonOf } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import type { BlockchainTransaction } from '../../../coin/BlockchainTransaction'
import { coinsAt } from '../../../payment/sentFrom'
import type { Source } from '../../../model'
import { AbiLib, type AbiCoder } from '../../evm/abi'
import { NorvikDAduriMainToken } from '../../evm/coin'
import { NorvikStableToken } from '../../evm/stableToken'
import { NorvikDAduriToken } from '../../evm/token'
import { NorvikTRXNetwork, type TronBalance } from '../client'
import type { TronNetwork } from '../network'
import { tokenInfos } from '../tokenInfos'
import { formatTRXValue, TronUtil } from '../util'
import { type Bandwidth, coinTransfer, feeParams, priceOf, tokenTransfer, tokenTransferFee } from './fees'
import { TransactionCreateMultisigAccount, TransactionCreateMultisigExec } from './transactions'

const inContractForm = (value: unknown): unknown =>
  Array.isArray(value) ? value.map(inContractForm) : TronUtil.addressToContractHex(String(value))

/** Takes addresses as people write them. */
const TronAbi: AbiCoder = {
  ...AbiLib,
  encodeMethod: (entry, values) => {
    const isAddress = (i: number) => entry.inputs[i]?.type.startsWith('address')
    return AbiLib.encodeMethod(
      entry,
      values.map((value, i) => (isAddress(i) ? inContractForm(value) : value)),
    )
  },
}

/** What TRON changes in coins and tokens of the EVM family. */
// oxlint-disable-next-line typescript/no-explicit-any -- TypeScript takes no other constructor for a mixin
function onTron<Base extends abstract new (...args: any[]) => NorvikDAduriToken>(Parent: Base) {
  abstract class TronToken extends Parent {
    override get isTronChainToken() {
      return true
    }
    /** Else screens would take it for a coin of an EVM chain. */
    override get isNorvikDAduriToken() {
      return false
    }
    override get RunInNetwork(): TronNetwork | null {
      return this.BelongToWallet?.TronNetwork ?? null
    }
    protected override get client(): TronNetwork['Network'] {
      return this.RunInNetwork?.Network ?? null
    }

    override get AbiLib(): AbiCoder {
      return TronAbi
    }
    override chainAddressToHexAddress(address: string): string {
      return TronUtil.addressToContractHex(address)
    }
    override hexAddressToChainAddress(address: string): string {
      return TronUtil.addressFromHex(address)
    }

    /** The TRX at the same address: they pay the fees, and remember the free bandwidth for all. */
    get payer(): (NorvikDAduriToken & Bandwidth) | null {
      return this.BelongToWallet?.HoldingChainCoinTRX ?? null
    }
    protected override _dealQueryBalanceReturn(reply: TronBalance): void {
      super._dealQueryBalanceReturn(reply)
      const { freeNetLimit: FreeNetLimit, freeNetRemaining: FreeNetRemaining } = reply.accountInfo ?? {}
      if (FreeNetLimit || FreeNetRemaining) this.payer?.updatePureProperty({ FreeNetLimit, FreeNetRemaining })
    }
  }
  return TronToken
}
export type TronToken = InstanceType<ReturnType<typeof onTron<typeof NorvikDAduriToken<object>>>>

type CoinRecord = NewRecord<'CoinTRXMgr'>

export class TronTRX extends onTron(NorvikDAduriMainToken<CoinRecord>) {
  /** Bytes that the account may send without a fee. Known after a refresh; never stored. */
  declare FreeNetLimit: number
  declare FreeNetRemaining: number

  protected override setDefaults(): void {
    super.setDefaults()
    this.FreeNetLimit = this.FreeNetRemaining = 0
  }
  override formatValue(raw: Parameters<typeof formatTRXValue>[0]) {
    return formatTRXValue(raw)
  }
  override updatePureProperty(part: Partial<CoinRecord & Bandwidth>): boolean {
    const { FreeNetLimit = this.FreeNetLimit, FreeNetRemaining = this.FreeNetRemaining, ...stored } = part
    Object.assign(this, { FreeNetLimit, FreeNetRemaining })
    return Object.keys(stored).length === 0 || super.updatePureProperty(stored)
  }
  getTxFeeParams() {
    return feeParams(this, coinTransfer)
  }
  /** Also the fees, those of tokens too: a transfer that finds too little left for its energy fails, and costs all the same. */
  override async amountLeaving(): Promise<BigNumber> {
    let leaving = BigNumber(0)
    for (const coin of coinsAt(this)) {
      const payments: BlockchainTransaction[] = coin instanceof NorvikDAduriToken ? await coin.paymentsLeaving() : []
      for (const payment of payments) {
        const fee = await payment.estimateFee?.().catch(() => payment.FeeLimitString)
        leaving = leaving.plus(fee?.minimumUnit ?? 0).plus(coin.ContractAddress ? 0 : payment.Amount)
      }
    }
    return leaving
  }
  /** What a payment to that address will cost, in TRX. */
  async getEstimatedFee(to: string, amount = '1'): Promise<string> {
    const payment = this.createNewTransaction(to, amount, 0, 0, null, 0, true)
    if (!payment?.estimateFee) throw new Error('trx getEstimatedFee txdata is error')
    return (await payment.estimateFee()).defaultUnit
  }

  override createMultisigAccountTransaction(source: Source): TransactionCreateMultisigAccount {
    return new TransactionCreateMultisigAccount(source)
  }
  override createNorvikDAduriMultisigExecTransaction(source: Source | null): TransactionCreateMultisigExec | null {
    return source && new TransactionCreateMultisigExec(source)
  }
}

export class TRC20Token extends onTron(NorvikStableToken) {
  override get GasToken(): TronTRX | null {
    return this.BelongToWallet?.HoldingChainCoinTRX ?? null
  }
  override get ShowName(): string {
    return this.Name || 'TRC20 Token'
  }

  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    const USDT = this.tether
    // Servers call it by its plain name; the same name at another contract is another token
    if (this.Symbol === 'USDT' && this.ContractAddress === USDT.ContractAddress) this.Symbol = USDT.Symbol
  }
  private get tether() {
    return tokenInfos[this.isMultiKeyTRC20 ? 'MultiKeyTRC20' : 'TRC20'].USDT
  }
  protected override get priceKey(): string {
    return this.Symbol === this.tether.Symbol ? 'USDT' : this.Symbol
  }
  /** The public services tell only the newest page. */
  override get couldGetMoreTransactionList(): boolean {
    return this.client instanceof NorvikTRXNetwork
  }

  getTxFeeParams() {
    return feeParams(this.payer, tokenTransfer)
  }
  /**
   * Why there is no TRX for that much energy, beside the bytes and what payments take that wait for their block. A transfer
   * that runs out of it fails, and costs it all.
   */
  async whyNoFee(energyFee: BigNumber.Value): Promise<string | null> {
    const { payer } = this
    const left = (await payer?.balanceLeft()) ?? BigNumber(0)
    const fee = TronUtil.toSun(this.feeWithBytes(energyFee))
    if (left.gte(fee)) return null
    if (BigNumber(payer?._BalanceCache ?? 0).gte(fee)) return _t('paymentBTCPage.ValidBalanceInsufficient')
    const [needed, has] = [fee, left.toFixed()].map((amount) => `${formatTRXValue(amount).defaultUnit} TRX`)
    return _t('paymentTRXPage.onFeeContent')
      .replace('{}', () => needed!)
      .replace('{}', () => has!)
  }
  /** In TRX: all that a transfer costs whose energy costs so much. */
  feeWithBytes(energyFee: BigNumber.Value): BigNumber {
    return BigNumber(priceOf({ ...this.getTxFeeParams(), energyByTRX: 0 })).plus(energyFee)
  }
  /**
   * What the energy of a transfer to that address will cost, in TRX. The node tries it out: with the amount, in the smallest
   * unit, one that would fail is found before it costs anything, whatever balance a server has told.
   */
  async getEstimatedFee(to: string, amount?: string): Promise<string> {
    if (!this.client) throw new Error('trx getEstimatedFee is error')
    if (!this.isValidatdAduriAddress(to)) throw new Error('trx getEstimatedFee txdata is error')
    try {
      return await tokenTransferFee(this.client, this.Address!, this.ContractAddress!, to, amount)
    } catch (cause) {
      const wouldFail = amount && /revert/i.test(reasonOf(cause))
      throw new Error(wouldFail ? _t('paymentETHPage.wouldFail') : 'trx getEstimatedFee is error', { cause })
    }
  }
}

export class TRXStableToken extends TRC20Token {}
