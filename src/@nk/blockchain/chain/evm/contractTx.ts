import { _t, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import { type Source, take } from '../../model'
import { BlockchainTools } from '../abiTools'
import type { Abi } from '../Chain'
import { formatTokenValue, type ValueRecord } from '../units'
import { ERC20 } from './abi'
import type { EvmLikeChain } from './EvmChain'
import { unnamedSymbol } from './supportToken'
import { type EvmCall, NorvikDAduriTransaction } from './transaction'

type TokenTransferRecord = NewRecord<'TransactionERC20V2Mgr'>

/** A call of a contract. It moves no coin itself. */
export abstract class NorvikDAduriContractTransaction<
  R extends object = TokenTransferRecord,
> extends NorvikDAduriTransaction<R> {
  declare ContractAddress: string | null
  declare TokenDecimal: number

  protected override setDefaults(): void {
    super.setDefaults()
    this.ContractAddress = null
    this.TokenSymbol = 'ContractToken'
    this.TokenDecimal = 18
  }

  override initWithSourceData(source: Source<R>): void {
    super.initWithSourceData(source)
    take(this as NorvikDAduriContractTransaction, source, 'ContractAddress', 'TokenDecimal')
  }

  get ShowContractAddress(): string | null {
    return this.ContractAddress && (this.chain.util?.toHumanAddress(this.ContractAddress) ?? this.ContractAddress)
  }
  protected get ContractABI(): Abi {
    return ERC20
  }
  /** The call data of a function of the contract. */
  protected encodeMethod(name: string, values: readonly unknown[]): string {
    return this.Coin!.AbiLib.encodeMethod(BlockchainTools.abiFromListWithName(this.ContractABI, name)!, values)
  }
  protected override call(): EvmCall | null {
    return this.ContractAddress ? { to: this.ContractAddress, value: 0, data: this.encodeContractData() } : null
  }

  protected override changedBy(info: Source<R>): Source<R> {
    const { TokenSymbol, TokenDecimal } = info
    return {
      ...super.changedBy(info),
      ...(TokenSymbol ? { TokenSymbol } : {}),
      ...(TokenDecimal === undefined ? {} : { TokenDecimal }),
    } as Source<R>
  }
}

/** With other decimals than those at hand when it was typed, an amount is another one. */
export async function checkDecimals({ Coin, TokenDecimal }: NorvikDAduriContractTransaction): Promise<void> {
  await Coin?.checkDecimals()
  if (Coin?.Contract && Coin.Decimal !== TokenDecimal)
    throw new Error(_t('sendTxPage.decimalsCorrected').replace('{}', () => Coin.Symbol))
}

/** The transfer of a token: a call of its contract, without coins of the chain. */
export class TransactionNorvikDAduriRC20 extends NorvikDAduriContractTransaction {
  override checkBeforeSigning(): Promise<void> {
    return checkDecimals(this)
  }

  protected override setDefaults(): void {
    super.setDefaults()
    if (this.Contract) this.TokenSymbol = unnamedSymbol(this.Contract)
  }

  /** The standard of the tokens that it moves. */
  get Contract(): string | null {
    return Object.entries(this.chain.tokens ?? {}).find(([, { name }]) => name === this.TokenName)?.[0] ?? null
  }
  override AmountString(): ValueRecord {
    return formatTokenValue(this.Amount, this.TokenDecimal)
  }
  override encodeContractData(): string {
    return super.encodeContractData() ?? this.encodeMethod('transfer', [this.ToAddress, this.Amount])
  }

  override get DBKey(): string | null {
    return this.Hash ? `${this.Hash}-${this.InnerIndex}` : null
  }
}

/** Does something else than a transfer, but counts as one of the chain's plain tokens. */
export abstract class TransferOfTokensKind extends TransactionNorvikDAduriRC20 {
  override get TxType(): string {
    return Object.entries(this.chain.transactions ?? {}).find(([, [moved]]) => moved === this.TokenName)![0]
  }
  override get TokenName(): string | null {
    return this.chain.tokens?.[this.chain.plainTokens ?? '']?.name ?? null
  }
}

/** Pays `Amount` in the chain's coin to the recipient itself, with the given call data. */
export class TransactionNorvikDAduriRedPacket extends TransferOfTokensKind {
  protected override call(): EvmCall {
    return { to: this.ToAddress, value: this.Amount, data: this.ContractData && Tools.addHexHeader(this.ContractData) }
  }
}

/** A call that leaves no record. It belongs to no kind of coin, and takes its chain from the coin that pays. */
export abstract class PassingCall extends NorvikDAduriContractTransaction {
  override get chain(): EvmLikeChain {
    return this.Coin!.chain
  }
  override get BelongToChain(): string {
    return this.Coin!.BelongToChain
  }
  override get TokenName(): null {
    return null
  }
  override get DBKey(): null {
    return null
  }
  override saveToDataBase(): false {
    return false
  }
  override removeFromDataBase(): false {
    return false
  }
}

/** Any other call, whose data is ready. */
export class NorvikDAduriContractCall extends PassingCall {
  override get TxType(): string {
    return BlockchainDef.TX_TYPE.CONTRACTTX
  }
}

/** Allows a spender to take tokens. */
export class TransactionNorvikDAduriRC20Approval extends PassingCall {
  declare AuthorizeAddress: string | null
  /** In the token's smallest unit. */
  declare AuthorizeAmount: string

  override checkBeforeSigning(): Promise<void> {
    return checkDecimals(this)
  }

  protected override setDefaults(): void {
    super.setDefaults()
    this.AuthorizeAddress = null
    this.AuthorizeAmount = '0'
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as TransactionNorvikDAduriRC20Approval, source, 'AuthorizeAddress', 'AuthorizeAmount')
    this.GasLimit = '100000'
  }
  override get TxType(): string {
    return 'DAduriRc20ApprovalTransaction'
  }
  get Contract(): string {
    return 'DAduriRc20ApprovalContract'
  }
  override encodeContractData(): string {
    return super.encodeContractData() ?? this.encodeMethod('approve', [this.AuthorizeAddress, this.AuthorizeAmount])
  }
}

/** Registers a shared account at the factory of its chain. */
export class createMultisigAccountTransaction extends PassingCall {
  declare RegisterIndex: number
  declare UserAddress: string | null
  /** Where the account is expected. */
  declare PredictContractAddress: string | null

  protected override setDefaults(): void {
    super.setDefaults()
    this.RegisterIndex = 0
    this.UserAddress = null
    this.PredictContractAddress = null
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as createMultisigAccountTransaction, source, 'RegisterIndex', 'UserAddress', 'PredictContractAddress')
    this.GasLimit = '1000000'
  }
  override get TxType(): string {
    return 'NDAduriRegisterMultisigAccountTx'
  }
  get Contract(): string {
    return 'NDAduriRegisterMultisigAccountContract'
  }
}

/**
 * Of gas, which the usual orders take. With too little the call fails, and a stranger can use the signatures in it to have the
 * order carried out after all, once its bill was paid in another way.
 */
const LEAST_FOR_ORDERS = 200_000

/** Has a shared account carry out an order that enough partners have signed. */
export class NorvikDAduriMultisigExecTransaction extends PassingCall {
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    this.GasLimit = '1000000'
  }
  override get TxType(): string {
    return 'NDAduriMultisigExecTx'
  }
  get Contract(): string {
    return 'NDAduriMultisigExecTxContract'
  }
  override async estimateGasLimit(): Promise<string> {
    return String(Math.max(Number(await super.estimateGasLimit()), LEAST_FOR_ORDERS))
  }
}
