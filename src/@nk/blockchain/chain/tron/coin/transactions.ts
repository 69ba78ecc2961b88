import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { BigNumber } from '@core/bigNumber'
import { RedEvave } from '@core/globals'
import { MINUTE } from '@core/spans'
import { Tools } from '@core/tools'
import type { SignedAnswer } from '../../../coin/BlockchainTransaction'
import type { Nonces } from '../../../payment/nonces'
import { ask, RefusedError, type Source } from '../../../model'
import type { Found } from '../../../payment/state'
import type { Signature } from '../../evm/codec'
import {
  createMultisigAccountTransaction,
  NorvikDAduriMultisigExecTransaction,
  TransactionNorvikDAduriRC20,
} from '../../evm/contractTx'
import { TransactionStableTokenAdminAction } from '../../evm/stableToken'
import {
  type EvmCall,
  type EvmTransactionRecord,
  type NorvikDAduriTransaction,
  TransactionNorvikDAduriMainToken,
} from '../../evm/transaction'
import { NorvikDAduriUtil } from '../../evm/util'
import type { KeyNode } from '../../keys'
import type { ValueRecord } from '../../units'
import type { Cost, TronBlock } from '../client'
import { names } from '../names'
import type { TronNetwork } from '../network'
import { Raw, Transaction } from '../protobuf'
import { type ContractDescription, contractJsonToProtobuf, signTransaction } from '../sign'
import { formatTRXValue, TronUtil } from '../util'
import {
  type Bandwidth,
  coinTransfer,
  energyFee,
  feeParams,
  openingFee,
  priceOf,
  tokenTransfer,
  tokenTransferFee,
} from './fees'

/** The server hears of a block's transactions a little after the block. */
const INDEXING = MINUTE

/** What TRON changes in each kind of transaction of the EVM family. `limit` is what a call may cost at most, in sun. */
// oxlint-disable-next-line typescript/no-explicit-any -- TypeScript takes no other constructor for a mixin
function onTron<Base extends abstract new (...args: any[]) => NorvikDAduriTransaction>(
  Parent: Base,
  limit = TronUtil.FeeLimit,
) {
  abstract class TronTransaction extends Parent {
    declare Cost: Cost | null
    /** In whole TRX. 0 stands for the usual limit of its kind. */
    declare GasLimit: string
    /** What an offline device was last asked to sign. */
    declare requested?: Transaction

    protected override setDefaults(): void {
      super.setDefaults()
      Object.assign(this, { Cost: null, GasLimit: '0' })
    }
    override initWithSourceData(source: Source): void {
      super.initWithSourceData(source)
      const { Cost } = source
      if (Cost) this.Cost = typeof Cost === 'string' ? Tools.JSONParse<Cost>(Cost) : (Cost as Cost)
    }

    override get RunInNetwork(): TronNetwork | null {
      return (this.BelongToWallet ?? RedEvave.Blockchain).TronNetwork
    }
    protected override get Network(): TronNetwork['Network'] {
      return this.RunInNetwork?.Network ?? null
    }
    override get SendParams() {
      return { checkNonce: false }
    }
    /** The chain counts no transactions. */
    override async checkNonceForSending(): Promise<Nonces> {
      return { txNonce: 0, chainNonce: 0, pendingNonce: 0 }
    }
    override get TxFeeString(): ValueRecord {
      return formatTRXValue(this.Cost?.Fee)
    }

    /** Free bandwidth and energy decide. */
    override get MaxFeeString(): null {
      return null
    }
    protected get payer(): Bandwidth | null {
      return this.BelongToWallet?.HoldingChainCoinTRX ?? null
    }
    /** In TRX. */
    protected bandwidthFee({ bytes }: typeof coinTransfer): string {
      return priceOf(feeParams(this.payer, { bytes, energy: 0 }))
    }
    override async estimateFee(): Promise<ValueRecord> {
      const fee = BigNumber(await this.estimateGasLimit()).plus(this.bandwidthFee(tokenTransfer))
      return formatTRXValue(TronUtil.toSun(fee))
    }
    protected override feeOf(_gasPrice: BigNumber.Value, gasLimit: BigNumber.Value): BigNumber {
      return BigNumber(TronUtil.toSun(gasLimit))
    }
    override async estimateGasLimit(): Promise<string> {
      return energyFee(this.Network, await super.estimateGasLimit())
    }

    protected get feeLimit(): bigint {
      return TronUtil.feeLimitOf(this.GasLimit, limit)
    }
    override get FeeLimitString(): ValueRecord | null {
      return this.feeLimit > 0n ? formatTRXValue(String(this.feeLimit)) : null
    }
    /** What the transaction does, as the chain words it. */
    protected contract(): ContractDescription {
      const { to, data } = this.call()!
      return callOf(this.FromAddress, to, data ?? '')
    }

    protected async unsigned(): Promise<Transaction> {
      if (!this.Network) throw new Error('network is null')
      const unsigned = contractJsonToProtobuf(this.contract())
      unsigned.raw_data.fee_limit = this.feeLimit
      return TronUtil.addBlockData(this.Network, unsigned)
    }

    override async contextForSigner() {
      this.requested = await this.unsigned()
      const { ref_block_bytes: refBlockBytes, ref_block_hash: refBlockHash, ...raw } = this.requested.raw_data
      const times = { expiration: Number(raw.expiration), timestamp: Number(raw.timestamp) }
      return { refBlockBytes, refBlockHash, ...times, feeLimit: String(raw.fee_limit) }
    }
    /** For a signer of bare hashes; known once `contextForSigner` has settled. */
    override rawRlpHash(): string {
      if (!this.requested) throw new Error('No signature was asked for.')
      return Tools.addHexHeader(TronUtil.toTronHash(bytesToHex(Raw.encode(this.requested.raw_data))))
    }
    protected override takeSignature({ r, s, v }: Signature): this {
      const signature = [`${r}${s}0${Number.parseInt(v, 16) % 27}`]
      this.Hash = Tools.removeHexHeader(this.rawRlpHash())
      this.RawTxData = bytesToHex(Transaction.encode({ raw_data: this.requested!.raw_data, signature }))
      return this
    }
    protected override async readSigned({ txHex }: SignedAnswer): Promise<Source> {
      const { checkSigned } = await import('../signedOutside')
      if (!this.requested) throw new Error('No signature was asked for.')
      return checkSigned(this.requested, this.FromAddress, txHex)
    }

    override async constructTransaction(node: KeyNode): Promise<this> {
      if (!node?.privateKey) throw new Error('No sign key')
      if (!this.WalletID) throw new Error('No WalletID')
      const { transaction, hex } = signTransaction(node.privateKey, await this.unsigned())
      this.Hash = TronUtil.toTronHash(bytesToHex(Raw.encode(transaction.raw_data)))
      this.RawTxData = hex
      return this
    }

    /** Its time is over by the chain's clock, since the phone's may be wrong. */
    override async findUnlisted(): Promise<Found> {
      const { Network: client, RawTxData } = this
      if (!client || !RawTxData) return 'unknown'
      const { expiration } = Transaction.decode(hexToBytes(Tools.removeHexHeader(RawTxData))).raw_data
      const { timestamp } = await ask<TronBlock>((callback) => client.getCurrentBlock(callback))
      const known = await this.askNode()
      this.takesNoMore = !!Reflect.get(Object(known), 'blockNumber')
      if (this.takesNoMore) return 'listed'
      return !known && timestamp > Number(expiration) + INDEXING ? 'dead' : 'unlisted'
    }
    override get givesWayAfter(): number {
      return Infinity
    }
    protected override async newestHeight(): Promise<number> {
      return (await ask<TronBlock>((callback) => this.Network!.getCurrentBlock(callback))).blockNum
    }
    /** The server's index may stand still for hours while its node goes on. */
    private async askNode(): Promise<unknown> {
      const asked = (method: string, ...params: unknown[]) =>
        NorvikDAduriUtil.callRpcMethod<unknown>(this.Network, method, params)
      try {
        return await asked('eth_getTransactionByHash', Tools.addHexHeader(this.signedHash))
      } catch (error) {
        if (!(error instanceof RefusedError)) throw error
        await asked('eth_gasPrice') // a server that refuses this as well is busy, and knows nothing for sure
        return null
      }
    }
    /** The chain counts no transactions of an address. */
    override get claims(): readonly string[] {
      return []
    }

    /** A row that doesn't know something yet takes nothing back. */
    protected override changedBy(info: Source) {
      const known = Object.entries(super.changedBy(info)).filter(([, value]) => value || value === false)
      return { ...Object.fromEntries(known), ...(info.Cost ? { Cost: JSON.stringify(info.Cost) } : {}) }
    }
    protected override get recordForms(): object {
      return { Cost: this.Cost && JSON.stringify(this.Cost) }
    }
  }
  return TronTransaction
}
export type TronTransaction = InstanceType<
  ReturnType<typeof onTron<typeof NorvikDAduriTransaction<EvmTransactionRecord>>>
>

export const paymentOf = (from: string, to: string, amount: string): ContractDescription => ({
  type: 'TransferContract',
  parameter: {
    value: {
      owner_address: TronUtil.addressToHex(from),
      to_address: TronUtil.addressToHex(to),
      amount: BigInt(amount),
    },
  },
})
export const callOf = (from: string, contract: string, data: string): ContractDescription => ({
  type: 'TriggerSmartContract',
  parameter: {
    value: {
      owner_address: TronUtil.addressToHex(from),
      contract_address: TronUtil.addressToHex(contract),
      data: Tools.removeHexHeader(data),
    },
  },
})

const noBytes = { bytes: 0, energy: 0 }

export class TransactionTRX extends onTron(TransactionNorvikDAduriMainToken) {
  protected override call(): EvmCall {
    return { ...super.call()!, to: TronUtil.addressToContractHex(this.ToAddress) }
  }
  protected override get feeLimit(): bigint {
    return 0n
  }
  protected override contract(): ContractDescription {
    return paymentOf(this.FromAddress, this.ToAddress, this.Amount)
  }
  /** A plain payment takes no energy. */
  override async estimateGasLimit(): Promise<string> {
    const opening = await openingFee(this.Network, this.ToAddress)
    return opening > 0 ? BigNumber(this.bandwidthFee(noBytes)).plus(opening).toFixed() : this.bandwidthFee(coinTransfer)
  }
  override async estimateFee(): Promise<ValueRecord> {
    return formatTRXValue(TronUtil.toSun(await this.estimateGasLimit()))
  }
}

export class TransactionTRC20 extends onTron(TransactionNorvikDAduriRC20) {
  protected override call(): EvmCall | null {
    const call = super.call()
    return call && { ...call, to: TronUtil.addressToContractHex(call.to) }
  }
  /** Always the transfer that the user sees, whatever `ContractData` says. */
  protected override contract(): ContractDescription {
    const data = this.encodeMethod('transfer', [this.ToAddress, this.Amount])
    return callOf(this.FromAddress, this.ContractAddress!, data)
  }
  override async estimateGasLimit(): Promise<string> {
    if (this.ContractData) return super.estimateGasLimit()
    if (!this.Network) throw new Error('trx getEstimatedFee network is error')
    try {
      return await tokenTransferFee(this.Network, this.FromAddress, this.ContractAddress!, this.ToAddress)
    } catch (cause) {
      throw new Error('network getEstimatedFee is error', { cause })
    }
  }
}

/** Signs its call data as it is. */
export class TransactionTrxstAdminAction extends onTron(TransactionStableTokenAdminAction) {}

/** The calls of a shared account carry data that is ready, and may cost more. */
const multisigLimit = TronUtil.FeeLimit * 3n

export class TransactionCreateMultisigAccount extends onTron(createMultisigAccountTransaction, multisigLimit) {
  override get TxType(): string {
    return names.TX_TYPE.MultisigTRXTX
  }
}
export class TransactionCreateMultisigExec extends onTron(NorvikDAduriMultisigExecTransaction, multisigLimit) {
  override get TxType(): string {
    return names.TX_TYPE.MultisigTRXTX
  }
}
