import { _t, RedEvave, StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { pick, type SendReply } from '../../../coin/BlockchainTransaction'
import { ask, type Source, take } from '../../../model'
import type { KeyNode } from '../../keys'
import { tokenUnits } from '../../units'
import type { CrystalBTC } from '../../utxo/Crystal'
import type { BTC20ApiNetwork } from '../BTC20Network'
import type { Transfer } from '../inscribedTransfer'
import { LayerTransaction } from './LayerTransaction'

export interface RawTransaction {
  readonly rawTx: string
  readonly txId: string
}

/** A transfer takes three Bitcoin transactions: commit to an inscription, reveal it, hand over the inscribed output. */
export class TransactionBTC20 extends LayerTransaction {
  declare InscriptionId: string | null
  /** In the token's smallest unit. */
  declare BTC20TokenAmount: string
  /** Signed, in the order in which they must be sent. */
  declare RawTxDataList: readonly RawTransaction[]
  /** So many of them the network has accepted. */
  declare private accepted: number
  /** So many of them it may have: an answer can get lost, and after a restart nothing is known. */
  declare private reached: number
  /** The outputs of the BTC coin that may pay for all three. */
  declare private pool: CrystalBTC[] | null

  protected override setDefaults(): void {
    super.setDefaults()
    this.InscriptionId = null
    this.BTC20TokenAmount = '0'
    this.RawTxDataList = []
    this.accepted = this.reached = 0
    this.pool = null
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as TransactionBTC20, source, 'InscriptionId', 'BTC20TokenAmount')
    if (typeof source.RawTxDataList !== 'string') return
    this.RawTxDataList = Tools.JSONParse<RawTransaction[]>(source.RawTxDataList) ?? []
    this.reached = this.RawTxDataList.length
  }
  override get TokenAmount(): string {
    return this.BTC20TokenAmount
  }
  override get RunInNetwork() {
    return RedEvave.Blockchain.BTC20Network
  }

  get transfer(): Transfer {
    return {
      pool: (this.pool ??= this.InputCrystals),
      from: this.FromAddress,
      to: this.ToAddress,
      ticker: this.TokenSymbol,
      amount: tokenUnits.miniToDefaultToken(this.BTC20TokenAmount, this.TokenDecimal),
      feeRate: this.FeeRate,
    }
  }
  override async constructTransaction(node: KeyNode): Promise<this> {
    const { signTransfer } = await import('../inscribedTransfer')
    const { spent, fee, transactions } = signTransfer(this.transfer, node)
    this.InputCrystals = spent
    this.TxFee = String(fee)
    this.RawTxDataList = transactions
    this.accepted = this.reached = 0
    const { txId, rawTx } = transactions[2]
    this.Hash = txId
    this.RawTxData = rawTx
    return this
  }

  override sendTransaction(_params: object | null, callback: (reply: SendReply) => void): void {
    if (!this.RawTxData || !this.WalletID)
      return callback({ error: true, message: _t('sendTxPage.err'), data: _t('sendTxPage.noMoreInfo') })
    const client = RedEvave.Blockchain.BtcNetwork?.Network
    if (!client)
      return callback({ error: true, message: _t('sendTxPage.sendFail'), data: _t('sendTxPage.noNetworkConfig') })
    // Older records have only the last
    const all = this.RawTxDataList.length > 0 ? this.RawTxDataList.map(({ rawTx }) => rawTx) : [this.RawTxData]
    const { accepted, reached } = this
    const next = (index: number) => {
      const raw = all[index]
      if (!raw) return callback({ error: false, message: '', data: this.Hash })
      client.sendRawTx(raw, ({ error, msg = '', isUncertain = false }) => {
        if (!error) this.accepted = Math.max(this.accepted, index + 1)
        if (!error || isUncertain) this.reached = Math.max(this.reached, index + 1)
        // Nodes also refuse what has its block by now: the next one tells
        const mayBeMined = !isUncertain && index < reached && index < all.length - 1
        if (!error || mayBeMined) return next(index + 1)
        // Once the first has gone, the payment has begun
        const hasBegun = this.accepted > 0 && this.accepted < all.length
        callback({ error: true, message: _t('sendTxPage.sendFail'), data: msg, isUncertain: isUncertain || hasBegun })
      })
    }
    next(accepted < all.length ? accepted : 0)
  }

  /** An indexer knows nothing of the pool: only Bitcoin's own server can say that a transfer is not there. */
  protected override async lookUp(): Promise<unknown> {
    const client = RedEvave.Blockchain.BtcNetwork?.Network
    if (!client) throw new Error('BtcNetwork === null')
    return super.lookUp().catch(() => ask((callback) => client.getTransaction(this.Hash, callback)))
  }
  protected override async probeServer(): Promise<void> {
    await this.askForHeight(RedEvave.Blockchain.BtcNetwork)
  }

  protected override async askForDetails(client: BTC20ApiNetwork): Promise<Source> {
    const row = await ask<Source>((callback) => client.getTransaction(this.Hash, callback, this.TokenSymbol))
    const amount = tokenUnits.toldToMiniToken(row.BTC20TokenAmount, this.TokenDecimal)
    return { ...row, BTC20TokenAmount: amount }
  }
  protected override changedBy(info: Source): Source {
    return { ...super.changedBy(info), ...pick(info, ['BTC20TokenAmount']) }
  }
  protected override get store() {
    return StoreMgr.TransactionBTC20Mgr
  }
  protected override record() {
    const record = this.layerRecord()
    const { InscriptionId, BTC20TokenAmount } = this
    const RawTxDataList = JSON.stringify(this.RawTxDataList)
    return record && InscriptionId ? { ...record, InscriptionId, BTC20TokenAmount, RawTxDataList } : null
  }
}
