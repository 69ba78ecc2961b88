import { BigNumber } from '@core/bigNumber'
import { RedEvave, StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import type { SignedAnswer } from '../../../coin/BlockchainTransaction'
import { ask, type Source } from '../../../model'
import { nextNonce } from '../../../payment/sentFrom'
import type { Found } from '../../../payment/state'
import { clientOf } from '../../account/AccountChain'
import { FixedFeeTransfer } from '../../account/accountTx'
import type { NonceReply } from '../../evm/source'
import { noNonce } from '../../evm/transaction'
import type { KeyNode } from '../../keys'
import type { TxDirection } from '../../registry'
import type { ChainState } from '../client'
import type { PolkadotNetwork } from '../network'
import { PolkadotUtil, type Receiver, receiversIn } from '../util'
import type { PolkadotDOT } from './PolkadotDOT'

type TransferRecord = NewRecord<'TransactionDOTMgr'>

const sumOf = (receivers: readonly Receiver[]) =>
  BigNumber.sum(0, ...receivers.map(({ amount }) => amount || 0)).toFixed()

/** An extrinsic may pay several accounts, so `ToAddress` is the JSON text of a list of receivers. */
export class TransactionDOT extends FixedFeeTransfer<TransferRecord> {
  declare Coin: PolkadotDOT | null
  /** What an offline device was told of the chain. */
  declare private requested?: ChainState

  override get RunInNetwork(): PolkadotNetwork | null {
    return (this.BelongToWallet ?? RedEvave.Blockchain).PolkadotNetwork
  }

  // Receivers and direction

  _processToAddress(): Receiver[] {
    return receiversIn(this.ToAddress, this.Amount)
  }

  override _analysisTxDirection(owner = this.Coin?.Address): { Direction: TxDirection; Amount: string } {
    const receivers = this._processToAddress()
    const ours = receivers.filter(({ toAddress }) => toAddress === owner)
    if (this.FromAddress !== owner) return { Direction: ours.length > 0 ? 'RECEIPT' : 'SEND', Amount: sumOf(ours) }
    if (ours.length === 1 && receivers.length === 1) return { Direction: 'SELF', Amount: sumOf(ours) }
    return { Direction: 'SEND', Amount: sumOf(receivers.filter((receiver) => !ours.includes(receiver))) }
  }

  // Signing and sending

  private get transfer() {
    const [receiver] = this._processToAddress()
    if (!receiver || !PolkadotUtil.isValidatdAduriAddress(receiver.toAddress)) throw new Error('invalid address!')
    return { from: this.FromAddress, to: receiver.toAddress, amount: BigInt(receiver.amount), nonce: this.Nonce }
  }

  override async constructTransaction({ privateKey }: KeyNode): Promise<this> {
    const client = clientOf(this.RunInNetwork, 'Network === null')
    const { transfer } = this
    const [info, signer, { signTransfer }] = await Promise.all([
      client.getRPCInfo(),
      PolkadotUtil.keypairFromPrivateKey(privateKey),
      import('../encode'),
    ])
    this.RawTxData = signTransfer(transfer, info, signer)
    this.Hash = PolkadotUtil.toHash(this.RawTxData)
    return this
  }

  override async contextForSigner() {
    const client = clientOf(this.RunInNetwork, 'Network === null')
    const [state, { ERA_PERIOD: eraPeriod }] = await Promise.all([client.getRPCInfo(), import('../encode')])
    this.requested = state
    return { ...state, eraPeriod }
  }
  protected override async readSigned({ txHex }: SignedAnswer): Promise<Source> {
    const { checkSigned } = await import('../encode')
    if (!this.requested) throw new Error('No signature was asked for.')
    const RawTxData = checkSigned(this.transfer, this.requested, txHex)
    return { Hash: PolkadotUtil.toHash(RawTxData), RawTxData }
  }

  override get SendParams() {
    return { checkNonce: true }
  }
  override async checkNonceForSending() {
    const client = clientOf(this.RunInNetwork, 'network error.')
    try {
      const { nonce } = await ask<NonceReply>((callback) => client.getTransactionCount(this.FromAddress, callback))
      return {
        txNonce: this.Nonce,
        chainNonce: nonce,
        pendingNonce: this.Coin ? nextNonce(this.Coin, nonce, this) : nonce,
      }
    } catch (cause) {
      throw new Error(noNonce(302), { cause })
    }
  }
  override async findUnlisted(): Promise<Found> {
    return (await this.checkNonceForSending()).chainNonce > this.Nonce ? 'unknown' : 'unlisted'
  }

  // The record

  protected override get changing() {
    return ['ToAddress', 'Nonce']
  }
  protected override get store() {
    return StoreMgr.TransactionDOTMgr
  }
}
