import { BigNumber } from '@core/bigNumber'
import { pause, reasonOf, Tools } from '@core/tools'
import type { NorvikDAduriContractCall } from '@nk/blockchain/chain/evm/contractTx'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { type Source, StoredModel, take, UncertainError } from '@nk/blockchain/model'
import type { ExchangeNetwork } from './ExchangeNetwork'
import { ClaimMappingOrderStatus } from './order'
import { minBalanceForFee } from './pairTable'
import type { OrderRecord, UnclaimedRecord } from './records'
import { filled, type OrderSource, statusText, type StatusTexts, statusTexts, T2TDexOrderBase } from './T2TDexOrderBase'
import { callOfToken } from './wrappedToken'

// The user pays OKU, the service signs a mint permit, and the wallet signs the call that uses it. The service broadcasts that

export interface ClaimPermission {
  readonly canClaim: boolean
  readonly reason: string
}
type ClaimTx = Pick<BlockchainTransaction, 'Hash' | 'RawTxData' | 'onTaken'>

const { WaitingForSignPrintAuthorize, SignedPrintAuthorize, WaitingForClaimTxConfirm } = ClaimMappingOrderStatus
const claimTexts: StatusTexts = {
  ...statusTexts,
  [WaitingForSignPrintAuthorize]: 'T2TExchange.orderStatus_waitingForSignPrintAuthorize',
  [SignedPrintAuthorize]: 'T2TExchange.orderStatus_signedPrintAuthorize',
  [WaitingForClaimTxConfirm]: 'T2TExchange.orderStatus_waitingClaimTokenTxConfirm',
}
const permitDefaults = {
  ClaimOrderIndex: 0,
  ClaimTxInnerIndex: 0,
  ReclaimID: null,
  ReclaimDeadline: null,
  ClaimSignRSV: null,
} satisfies OrderRecord

/** An order of OKU for its wrapped token, on whichever chain. */
export class OkuToErc20OkuOrder extends T2TDexOrderBase {
  static override orderStatusToString(status: number): string {
    return statusText(claimTexts, status)
  }

  /** The permit's nonce. */
  declare ReclaimID: string | null
  declare ClaimSignRSV: string | null
  /** In milliseconds. */
  declare ReclaimDeadline: number | null
  declare ClaimOrderIndex: number
  /** The place of its mint among those of the claim. */
  declare ClaimTxInnerIndex: number
  /** The wallet's wrapped token, whose address sends the claim and pays its gas. Not stored. */
  ClaimToken: BlockChainCoin | null = null

  protected override setDefaults(): void {
    super.setDefaults()
    Object.assign(this, permitDefaults)
  }
  override initWithSourceData(source: OrderSource): void {
    super.initWithSourceData(source)
    Object.assign(this, filled(source, Object.keys(permitDefaults)))
  }

  override get needManualReclaim(): boolean {
    return true
  }
  get isClaimed(): boolean {
    return !!this.ProvideTxHash
  }
  get ClaimAmount(): string {
    return this.ProvideTokenAmount
  }
  get ClaimTxHash(): string | null {
    return this.ProvideTxHash
  }
  override statusToString(): string {
    return OkuToErc20OkuOrder.orderStatusToString(this.Status)
  }
  get StatusToString(): string {
    return this.statusToString()
  }

  get CanDoClaim(): ClaimPermission {
    if (this.stage !== 'claimable') return { canClaim: false, reason: this.StatusToString }
    return this.ClaimSignRSV
      ? { canClaim: true, reason: '' }
      : { canClaim: false, reason: 'NULL authorized signature!' }
  }

  createClaimTx(): NorvikDAduriContractCall | null {
    const { ProvideToAddress, ClaimAmount, ReclaimID, ReclaimDeadline, ClaimSignRSV } = this
    const deadline = ReclaimDeadline && Math.floor(ReclaimDeadline / 1000)
    return callOfToken(this.ClaimToken, 'permitMint', [
      ProvideToAddress,
      ClaimAmount,
      ReclaimID,
      deadline,
      ClaimSignRSV,
    ])
  }

  async sendClaimTransaction(claimTx: ClaimTx): Promise<void> {
    if (!this.ExchangeNetwork) throw new Error('no network to work!')
    try {
      await this.ExchangeNetwork.sendClaimTransaction(this, claimTx)
      Object.assign(this, { ProvideTxHash: claimTx.Hash, Status: WaitingForClaimTxConfirm, UpdateTime: Date.now() })
    } catch (error) {
      // The answer may be lost, and the next base then refuses what the first one has taken
      await this.updateOrderInfo().catch(() => Promise.reject(error))
      // One that can't be claimed any more has a claim, maybe from before the app was closed
      const Failure = this.CanDoClaim.canClaim ? Error : UncertainError
      if (!Tools.isSameAddress(this.ProvideTxHash, claimTx.Hash)) throw new Failure(reasonOf(error), { cause: error })
    }
    claimTx.onTaken()
    this.saveToDataBase()
  }

  override orderDbData(): OrderRecord & { isClaimed: boolean; ClaimAmount: string } {
    const { ClaimOrderIndex, ClaimTxInnerIndex, isClaimed, ClaimAmount } = this
    const { ReclaimID, ReclaimDeadline, ClaimSignRSV } = this
    const permit = { ReclaimID, ReclaimDeadline, ClaimSignRSV }
    return { ...super.orderDbData(), ClaimOrderIndex, ClaimTxInnerIndex, isClaimed, ClaimAmount, ...permit }
  }
}

/** One order inside a batch. */
export class ExchangeOrder {
  ExchangeTag: string | null = null
  ExchangeOrderID: string | null = null
  ReclaimID: string | null = null
  ClaimToAddress: string | null = null
  ClaimAmount = '0'
  ClaimSignRSV: string | null = null
  /** In seconds. */
  Deadline: number | null = null

  constructor(source: UnclaimedRecord) {
    this.initWithSourceData(source)
  }
  initWithSourceData(source: UnclaimedRecord): void {
    take(this as ExchangeOrder, source, 'ExchangeTag', 'ExchangeOrderID', 'ReclaimID', 'ClaimToAddress')
    take(this as ExchangeOrder, source, 'ClaimAmount', 'ClaimSignRSV', 'Deadline')
  }
}

const tClaimOrderState = {
  Unclaimed: 'typeClaimOrderState_Unclaimed',
  Claiming: 'typeClaimOrderState_Claiming',
  Claimed: 'typeClaimOrderState_Claimed',
} as const
const stateTexts: StatusTexts = {
  [tClaimOrderState.Unclaimed]: 'T2TExchange.claimState_unclaimed',
  [tClaimOrderState.Claiming]: 'T2TExchange.claimState_claiming',
  [tClaimOrderState.Claimed]: 'T2TExchange.claimState_claimed',
}

interface BatchSource {
  ExchangeTag: string
  ClaimToken: BlockChainCoin
  Status: string
  ClaimTransaction: ClaimTx
  ExchangeOrderList: readonly UnclaimedRecord[]
}

/** Several orders that one call claims together. It is never stored. */
export class EOkuTokenClaimOrder extends StoredModel<BatchSource> {
  static readonly tClaimOrderState = tClaimOrderState
  static orderStatusToString(status: string): string {
    return statusText(stateTexts, status)
  }

  declare ExchangeTag: string | null
  declare ClaimToken: BlockChainCoin | null
  declare ExchangeOrderList: ExchangeOrder[]
  declare Status: string
  declare private claim: ClaimTx | null
  ExchangeNetwork: ExchangeNetwork | null = null

  protected override setDefaults(): void {
    this.ExchangeTag = this.ClaimToken = this.claim = null
    this.ExchangeOrderList = []
    this.Status = tClaimOrderState.Unclaimed
  }
  override initWithSourceData(source: Source<BatchSource>): void {
    take(this as EOkuTokenClaimOrder, source, 'ExchangeTag', 'ClaimToken', 'Status')
    const { ExchangeTag } = this
    this.claim = source.ClaimTransaction ?? this.claim
    if (ExchangeTag && source.ExchangeOrderList)
      this.ExchangeOrderList = source.ExchangeOrderList.map((one) => new ExchangeOrder({ ...one, ExchangeTag }))
  }

  get ClaimTransaction(): ClaimTx | null {
    return this.claim
  }
  set ClaimTransaction(claim: ClaimTx | null) {
    this.claim = claim
    if (claim) this.Status = tClaimOrderState.Claiming
  }

  get OrderID(): string | null {
    const ids = this.ExchangeOrderList.map(({ ExchangeOrderID }) => ExchangeOrderID)
    return ids.length > 0 ? Tools.toHash(ids.join('')) : null
  }
  override get DBKey(): string | null {
    return this.OrderID
  }
  get ClaimToAddress(): string | null {
    return this.ClaimToken?.Address ?? this.ExchangeOrderList[0]?.ClaimToAddress ?? null
  }
  /** In the smallest unit. */
  get ClaimAmount(): string {
    return BigNumber.sum(0, ...this.ExchangeOrderList.map(({ ClaimAmount }) => ClaimAmount)).toFixed()
  }
  get ClaimAmountDefaultUnit(): string {
    return Tools.miniToDefaultDecimal(this.ClaimAmount, this.ClaimToken?.Decimal ?? 0)
  }
  get MinBalanceForFee(): string {
    return minBalanceForFee(this.ExchangeTag)
  }
  get StatusToString(): string {
    return EOkuTokenClaimOrder.orderStatusToString(this.Status)
  }

  canReclaimOrder(): ClaimPermission {
    const canClaim = this.Status === tClaimOrderState.Unclaimed
    return { canClaim, reason: canClaim ? '' : this.StatusToString }
  }

  createClaimTx(): NorvikDAduriContractCall | null {
    const columns = ['ClaimToAddress', 'ClaimAmount', 'ReclaimID', 'Deadline', 'ClaimSignRSV'] as const
    const lists = columns.map((column) => this.ExchangeOrderList.map((order) => order[column]))
    return callOfToken(this.ClaimToken, 'batchPermitMint', lists)
  }

  async sendClaimOrder(claimTx: ClaimTx): Promise<void> {
    if (!this.ExchangeNetwork) throw new Error('no network to work!')
    await this.ExchangeNetwork.sendClaimOrder(this, claimTx)
    claimTx.onTaken()
    this.ClaimTransaction = claimTx
  }

  /** The service knows nothing of batches: its next lists tell what has become of the orders. */
  async updateOrderInfo(): Promise<void> {
    await pause(400)
  }
}
