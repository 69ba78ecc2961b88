import { _t, BlockchainDef, QRScanMgr, RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import type { TextKey } from '@app/base/texts'
import type { NewRecord } from '@store/storeMgr'
import { chains, type NetworkMember } from '../chain/chains'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { isEvmCoin } from '../coin/kinds'
import { notNoted } from '../payment/journals'
import { ask, type Callback, fresh, type Source, StoredModel, take, UncertainError } from '../model'
import type { ChainNetworkDescriptor } from '../network/ChainNetworkDescriptor'
import { descriptorClass } from '../network/chainNetworkSet'
import { WalletAccount } from './WalletAccount'

/** Negative: failed; up to `CreateTx`: on its way; above: its transaction went through. */
export const QRPaymentHashSigOrderStatus = {
  OrderTxRunFail: -4,
  InvalidTxHash: -3,
  HaveNoOrderHash: -2,
  OrderTimeOut: -1,
  NotSig: 0,
  HadSig: 1,
  CreateTx: 2,
  OrderTxConfirmed: 3,
  OrderTxRunSuccess: 4,
} as const

const statusTexts: Readonly<Record<number, TextKey>> = {
  [-4]: 'QRPaymentPage.orderStatus_orderTxRunFail',
  [-3]: 'QRPaymentPage.orderStatus_invalidTxHash',
  [-2]: 'QRPaymentPage.orderStatus_haveNoOrderHash',
  [-1]: 'QRPaymentPage.orderStatus_orderTimeOut',
  0: 'QRPaymentPage.orderStatus_noSig',
  1: 'QRPaymentPage.orderStatus_hadSig',
  2: 'QRPaymentPage.orderStatus_hadTx',
  3: 'QRPaymentPage.orderStatus_orderTxConfirmed',
  4: 'QRPaymentPage.orderStatus_orderTxRunSuccess',
}

/** The chains whose orders there are, with the line that serves them. */
const lines: Readonly<Record<string, NetworkMember>> = {
  [chains.Ethereum.name]: 'EthNetwork',
  [chains.DARUViduv.name]: 'RUDANetwork',
  [chains.VEZavov.name]: 'JXNetwork',
  [chains.YChain.name]: 'YChainNetwork',
}
const INTERVAL = 1000
const DELAY = 500

type OrderRecord = NewRecord<'QRPaymentHashSigORderMgr'>

/** An order of a payment server, of which the wallet signs nothing but a hash. */
export class QRPaymentHashSigOrder extends StoredModel<OrderRecord> {
  declare OrderID: string | null
  declare RawHash: string | null
  declare Descript: string | null
  declare BelongToChain: string | null
  /** When the signed order was handed in. */
  declare Time: number
  declare TimeOutTime: number
  declare OrderServer: string | null
  declare WalletID: string | null
  /** Hexadecimal: 64 digits of r, 64 of s, then v. */
  declare SignRSV: string | null
  declare OrderStatus: number
  declare TxHash: string | null
  declare GasPrice: string
  declare GasLimit: string
  declare TxStatus: number
  declare ContractStatus: number | string
  /** The server's last answer. */
  declare ExtraData: object | null
  declare DetailUpdateTime: number | null
  declare BlockNumber: number
  declare ConfirmBlock: number
  /** Of the transaction whose hash is signed. Not stored. */
  declare Nonce?: number

  protected override setDefaults(): void {
    Object.assign(this, { OrderID: null, RawHash: null, Descript: null, BelongToChain: null, OrderServer: null })
    Object.assign(this, { WalletID: null, SignRSV: null, TxHash: null, ExtraData: null, DetailUpdateTime: null })
    Object.assign(this, { Time: 0, TimeOutTime: 0, GasPrice: '0', GasLimit: '40000', BlockNumber: 0, ConfirmBlock: 0 })
    Object.assign(this, { OrderStatus: 0, TxStatus: BlockchainDef.TX_RECEIPT_STATUS.PENDING, ContractStatus: 0 })
  }

  override initWithSourceData(source: Source<OrderRecord>): void {
    take(this, source, 'OrderID', 'RawHash', 'Descript', 'BelongToChain', 'Time', 'TimeOutTime', 'OrderServer')
    take(this, source, 'WalletID', 'SignRSV', 'OrderStatus', 'TxHash', 'TxStatus', 'ContractStatus')
    take(this, source, 'GasPrice', 'GasLimit')
    if (source.ExtraData) this.ExtraData = Tools.JSONParse<object>(source.ExtraData)
  }

  protected override get store() {
    return StoreMgr.QRPaymentHashSigORderMgr
  }
  override get DBKey(): string | null {
    return this.OrderID || null
  }
  protected override record(): OrderRecord | null {
    const { OrderID, RawHash, BelongToChain, WalletID, ExtraData, ContractStatus } = this
    if (!OrderID || !RawHash || !BelongToChain || !WalletID) return null
    const { Descript, Time, TimeOutTime, GasPrice, GasLimit, SignRSV, OrderServer } = this
    const { OrderStatus, TxHash, TxStatus } = this
    const state = { OrderStatus, TxHash, TxStatus, ContractStatus: Number(ContractStatus) || 0 }
    const order = { OrderID, RawHash, BelongToChain, WalletID, Descript, Time, TimeOutTime, GasPrice, GasLimit }
    return { ...order, ...state, SignRSV, OrderServer, ExtraData: ExtraData && JSON.stringify(ExtraData) }
  }

  // Who signs, and where

  get BelongToWallet(): WalletAccount | null {
    return RedEvave.walletWithID(this.WalletID)
  }
  get SignerToken(): BlockChainCoin | null {
    const chain = this.BelongToChain ?? ''
    const coin = chain in lines ? this.BelongToWallet?.mainTokenOfChain(chain) : null
    return Array.isArray(coin) ? null : (coin ?? null)
  }
  get FromAddress(): string | null {
    return this.SignerToken?.Address ?? null
  }
  get SignerAddress(): string | null {
    return this.SignerToken?.ShowAddress ?? null
  }
  /** The line of the wallet; for one that is no longer there, the first of its kind. */
  get RunInNetwork(): ChainNetworkDescriptor | null {
    const member = lines[this.BelongToChain ?? '']
    if (!member) return null
    const wallet = this.BelongToWallet
    if (wallet) return wallet[member]
    const Descriptor = descriptorClass(member)
    if (!Descriptor || (!this.WalletID && member !== 'YChainNetwork')) return null
    const isMain = member === 'YChainNetwork' || Tools.WalletTestingID(this.WalletID) === 0
    const [line] = isMain ? Descriptor.networkConfigList() : Descriptor.defaultTestNetworkList()
    return Descriptor.networkFromDataJson(line)
  }
  get Sig(): { readonly R: string; readonly S: string; readonly V: string } | null {
    if (!this.SignRSV) return null
    const digits = Tools.removeHexHeader(this.SignRSV)
    return { R: `0x${digits.slice(0, 64)}`, S: `0x${digits.slice(64, 128)}`, V: `0x${digits.slice(128)}` }
  }

  // The way of an order

  /** Its transaction has run, well or not: the server will have nothing new to say. */
  get isFinished(): boolean {
    const { OrderTxRunSuccess, OrderTxRunFail } = QRPaymentHashSigOrderStatus
    return this.OrderStatus === OrderTxRunSuccess || this.OrderStatus === OrderTxRunFail
  }

  /** A new order is stored only once its server has taken it. */
  takeSignature(SignRSV: string): void {
    const signed = { SignRSV, OrderStatus: QRPaymentHashSigOrderStatus.HadSig }
    Object.assign(this, signed).updatePureProperty(signed)
  }

  /**
   * Hands in the signature, with which the server pays. So the order is in its wallet's list and on disk before it goes,
   * and leaves them only on the server's clear no to the first attempt. Resolves with the hash of the order's transaction.
   */
  async submitOrder(): Promise<string> {
    const client = await QRScanMgr.PaymentQRManager.loadNetworkMgr()
    const wallet = this.BelongToWallet
    const isListed = !!wallet?.HashSigOrder.some(({ OrderID }) => OrderID === this.OrderID)
    if (!this.saveToDataBase()) throw new Error(_t('sendTxPage.notNoted'))
    wallet?.saveSigHashOrder(this)
    try {
      await StoreMgr.flushed()
    } catch (cause) {
      if (!isListed) wallet?.deleteSigHashOrder(this)
      throw new Error(notNoted(cause), { cause })
    }
    const hash = await client.submitSignOrder(this).catch((error: unknown) => this.weighRefusal(error, isListed))
    this.holdNonce()
    this.OrderStatus = QRPaymentHashSigOrderStatus.CreateTx
    this.TxStatus = BlockchainDef.TX_RECEIPT_STATUS.PENDING
    this.TxHash = hash || this.TxHash
    this.saveToDataBase()
    return hash
  }
  /** After a lost answer a refusal may only mean that the server has the first attempt. */
  private async weighRefusal(error: unknown, wasListed: boolean): Promise<string> {
    const { HadSig } = QRPaymentHashSigOrderStatus
    if (error instanceof UncertainError) throw error
    if (!wasListed) this.BelongToWallet?.deleteSigHashOrder(this)
    else if (this.OrderStatus === HadSig) {
      await this.updateOrderStatus()
      if (this.OrderStatus >= HadSig) return ''
    }
    throw error
  }
  /** The server may take its time to send the transaction. Until then no count has it, and the next payment would replace it. */
  private holdNonce(): void {
    const { SignerToken: coin, Nonce } = this
    if (coin && isEvmCoin(coin) && Nonce !== undefined) coin.GasToken?.sentNonces.add(Nonce)
  }

  updateOrderStatus(): Promise<object> {
    return fresh(
      this,
      'DetailUpdateTime',
      INTERVAL,
      DELAY,
      (): object => this,
      async () => {
        const client = await QRScanMgr.PaymentQRManager.loadNetworkMgr()
        const answer = await client.queryOrderStatus(this)
        this.saveToDataBase()
        return answer
      },
    )
  }

  /** Reads the order's transaction from its chain. */
  updateOrderTransactionInfo(): Promise<this> {
    return fresh(
      this,
      'DetailUpdateTime',
      INTERVAL,
      DELAY,
      () => this,
      async () => {
        const { TxHash } = this
        if (!TxHash) throw new Error('transaction hash is null!!')
        const network = this.RunInNetwork?.Network
        if (!network) throw new Error('order network === null')
        const problem = this.updateOrderTransactionByInfo(
          await ask<Source>((callback) => network.getTransaction(TxHash, callback as Callback<object>)),
        )
        if (problem) throw problem
        return this
      },
    )
  }

  updateOrderTransactionByInfo(info: Source): 0 | Error {
    if (!Tools.isSameAddress(String(info.Hash), this.TxHash)) return new Error('found transaction, but different hash!')
    this.TxStatus = Number(info.ReceiptStatus ?? 0)
    this.ContractStatus = (info.ContractStatus as string | undefined) || '0x0'
    this.BlockNumber = Number(info.BlockNumber ?? 0)
    this.ConfirmBlock = Number(info.ConfirmBlock ?? 0)
    this.updatePureProperty({ TxStatus: this.TxStatus, ContractStatus: Number(this.ContractStatus) })
    return 0
  }

  /** Newest first. */
  static sortCompare(a: { readonly Time: number }, b: { readonly Time: number }): number {
    return b.Time - a.Time
  }
  static orderStatusToString(status: number): string {
    const text = statusTexts[status]
    return text ? _t(text) : String(status)
  }
}

WalletAccount.orderFromStore = (key) => {
  const order = new QRPaymentHashSigOrder()
  return order.loadFromDataBase(key) ? order : null
}
