import { _t, RedEvave, StoreMgr } from '@core/globals'
import { reasonOf, Tools } from '@core/tools'
import { pick, type SendReply } from '../../../coin/BlockchainTransaction'
import { isAlreadyKnown } from '../../../payment/isAlreadyKnown'
import { outputsOfDropped } from '../../../payment/sentFrom'
import { ask, type Source, take, UncertainError } from '../../../model'
import type { KeyNode } from '../../keys'
import { tokenUnits } from '../../units'
import type { CrystalBTC } from '../../utxo/Crystal'
import type { BTC20ApiNetwork } from '../BTC20Network'
import type { NorvikBTCNetwork } from '../BTCNetwork'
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
  /** The network may have some of them. */
  declare private wasSent: boolean
  /** The outputs of the BTC coin that may pay for all three. */
  declare private pool: CrystalBTC[] | null

  protected override setDefaults(): void {
    super.setDefaults()
    this.InscriptionId = null
    this.BTC20TokenAmount = '0'
    this.RawTxDataList = []
    this.wasSent = false
    this.pool = null
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as TransactionBTC20, source, 'InscriptionId', 'BTC20TokenAmount')
    if (typeof source.RawTxDataList !== 'string') return
    this.RawTxDataList = Tools.JSONParse<RawTransaction[]>(source.RawTxDataList) ?? []
    this.wasSent = this.RawTxDataList.length > 0
  }
  override get TokenAmount(): string {
    return this.BTC20TokenAmount
  }
  override get RunInNetwork() {
    return RedEvave.Blockchain.BTC20Network
  }

  get transfer(): Transfer {
    const pool = (this.pool ??= this.InputCrystals)
    return {
      pool,
      ...(this.Coin && outputsOfDropped(this.Coin, pool, this.ToAddress)),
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
    this.wasSent = false
    const { txId, rawTx } = transactions[2]
    this.Hash = txId
    this.RawTxData = rawTx
    return this
  }

  override sendTransaction(_params: object | null, callback: (reply: SendReply) => void): void {
    if (!this.RawTxData || !this.WalletID)
      return callback({ error: true, message: _t('sendTxPage.err'), data: _t('sendTxPage.noMoreInfo') })
    const { client } = this
    if (!client)
      return callback({ error: true, message: _t('sendTxPage.sendFail'), data: _t('sendTxPage.noNetworkConfig') })
    void this.sendSteps(client).then(callback)
  }
  /** Those that the network doesn't have yet, in their order. */
  private async sendSteps(client: NorvikBTCNetwork): Promise<SendReply> {
    const { wasSent, steps } = this
    this.wasSent = true
    const known = wasSent ? await this.askForSteps().catch(() => []) : []
    const start = known.findLastIndex(Boolean) + 1
    let hasBegun = start > 0
    for (const [index, { rawTx }] of steps.entries()) {
      if (index < start) continue
      try {
        await ask((answer) => client.sendRawTx(rawTx, answer))
        hasBegun = true
      } catch (error) {
        const isUncertain = error instanceof UncertainError
        const words = reasonOf(error)
        if (isAlreadyKnown(words)) {
          hasBegun = true
          continue
        }
        // Nodes also refuse what has its block, when the server doesn't list that yet: the next one tells
        if (!isUncertain && wasSent && index < steps.length - 1) continue
        // Once the first has gone, the payment has begun
        const reply = { error: true, message: _t('sendTxPage.sendFail'), data: words }
        return { ...reply, isUncertain: isUncertain || hasBegun }
      }
    }
    return { error: false, message: '', data: this.Hash }
  }

  /** Older records have only the last. */
  protected override get steps(): readonly RawTransaction[] {
    return this.RawTxDataList.length > 0 ? this.RawTxDataList : [{ txId: this.Hash, rawTx: this.RawTxData ?? '' }]
  }

  override get claims(): readonly string[] {
    return this.Hash ? super.claims : []
  }
  override get fundingInputs(): CrystalBTC[] {
    return this.InputCrystals.filter((input) => !this.steps.some(({ txId }) => txId === input.TransactionHash))
  }
  protected override askForHeight(): Promise<number> {
    return super.askForHeight(RedEvave.Blockchain.BtcNetwork)
  }

  override async askForDetails(client: BTC20ApiNetwork): Promise<Source> {
    const row = await ask<Source>((callback) => client.getTransaction(this.Hash, callback, this.TokenSymbol))
    const amount = tokenUnits.decimalToMiniToken(row.BTC20TokenAmount, this.TokenDecimal)
    return { ...row, BTC20TokenAmount: amount }
  }
  protected override contentOf(info: Source): Source {
    return { ...super.contentOf(info), ...pick(info, ['BTC20TokenAmount']) }
  }
  protected override get store() {
    return StoreMgr.TransactionBTC20Mgr
  }
  protected override get recordForms() {
    return { ...super.recordForms, RawTxDataList: JSON.stringify(this.RawTxDataList) }
  }
}
