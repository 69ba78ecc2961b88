import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t } from '@core/globals'
import { MINUTE } from '@core/spans'
import { timeLimit } from '@core/timeLimit'
import { reasonOf } from '@core/tools'
import type { PassingCall } from '@nk/blockchain/chain/evm/contractTx'
import { standingOf } from '@nk/blockchain/payment/nonces'
import type { Journal } from '@nk/blockchain/payment/journals'
import { sendPayment } from '@nk/blockchain/payment/send'
import { UncertainError } from '@nk/blockchain/model'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { StakeToken } from './StakeReader'
import {
  type StakeAction,
  type StakeListener,
  type StakeMatter,
  type StakeNotice,
  type StakePassword,
  type StakeQuestion,
  type StakeReport,
  steps,
  type UnansweredCall,
} from './states'
import { UnansweredNote } from './unanswered'

/** For up to three transactions, each with its block. */
const TIME_LIMIT = 10 * MINUTE

/** The user has said no to a question. */
export class CancelledError extends Error {}

/** Puts a step's name before the reason of its failure. What is no failure for sure passes as it is. */
export async function during<T>(prefix: string, step: () => Promise<T>): Promise<T> {
  try {
    return await step()
  } catch (error) {
    if (error instanceof UncertainError || error instanceof CancelledError) throw error
    throw new Error(prefix + reasonOf(error), { cause: error })
  }
}

const noted = ({ Hash, Nonce, RawTxData }: PassingCall, Amount: string | null = null): UnansweredCall => {
  return { Hash, Nonce, RawTxData, Time: Date.now(), Amount }
}

/** One running action: its password, its listener, and the road of its transactions. Once ended, it does no more. */
export class StakeTask {
  /** Carried from one transaction to the next: the chain doesn't count those that it hasn't mined. */
  _CurrentNonce = 0
  /** A transaction has left and has no answer yet. */
  isBroadcasting = false
  /** Notes that the user has heard of the success. */
  private noteTold: (() => Promise<void>) | null = null
  private hasSigned = false
  private readonly limit: ReturnType<typeof timeLimit>

  constructor(
    private readonly token: StakeToken,
    private readonly wallet: HDWallet,
    public Password: StakePassword | null,
    private readonly listener: StakeListener,
    onTimeUp: () => void,
  ) {
    this.limit = timeLimit(TIME_LIMIT, onTimeUp)
  }

  get isRunning(): boolean {
    return this.Password !== null
  }
  private checkRunning(): void {
    if (!this.isRunning) throw new Error('the action has ended')
  }
  /** Every step begins with it, so a task that has timed out stops at its next one. */
  report(...report: StakeReport): void {
    this.checkRunning()
    this.listener(...report)
  }
  end(...last: StakeReport): void {
    this.limit.stop()
    this.Password = null
    this.listener(...last)
    if (last[0] !== 'Error') void this.noteTold?.()
  }

  private async ask(question: StakeQuestion, matter?: StakeMatter): Promise<void> {
    const isAgreed = await this.limit.whileAsked(
      new Promise<boolean>((answer) => this.report(question, answer, matter)),
    )
    if (!isAgreed) throw new CancelledError()
  }

  /** Takes fee and nonce, asks the user what has to be asked, and signs. */
  async sign(action: StakeAction, transaction: PassingCall, earlier: UnansweredCall | null = null): Promise<void> {
    const [syncing, signing] = steps[action]
    this.report(syncing)
    await transaction.updatePreSendInfos()
    transaction.Nonce = Math.max(transaction.Nonce, this._CurrentNonce)
    if (earlier) await this.takePlaceOf(earlier, transaction)
    if (!this.hasSigned && standingOf(await transaction.checkNonceForSending()) === 'taken')
      await this.ask('WaitingForUserAuthorizeReplace', { earlier: earlier ?? undefined })
    const password = await this.agreedPassword(transaction, signing)
    this.report(signing)
    await this.wallet.signTransaction(transaction, password)
    this.hasSigned = true
    this._CurrentNonce = transaction.Nonce + 1
  }

  /** The user agrees to the fee with it. */
  private async agreedPassword(transaction: PassingCall, next: StakeNotice): Promise<string> {
    const { Password } = this
    if (typeof Password !== 'function') {
      await this.ask('WaitingForUserAuthorizeCost', { transaction, next })
      return Password ?? ''
    }
    const given = await this.limit.whileAsked(Password(transaction))
    if (given === null) throw new CancelledError()
    return (this.Password = given)
  }

  /** Of two transactions with one nonce the chain takes only one: so a repeat can't move the tokens again. */
  private async takePlaceOf(earlier: UnansweredCall, transaction: PassingCall): Promise<void> {
    const { chainNonce } = await transaction.checkNonceForSending()
    if (earlier.Nonce >= chainNonce) transaction.Nonce = earlier.Nonce
    else if (!earlier.isTold) await this.ask('WaitingForUserAuthorizeRepeat', { earlier })
  }

  /**
   * Sends a call whose result the contracts will show: a note of it stays until then. `onSent` runs once the network has
   * it, or may have, also when the task has timed out by then.
   */
  async sendAwaited(action: StakeAction, transaction: PassingCall, onSent: () => void): Promise<void> {
    const [, , sending, sent] = steps[action]
    const note = new UnansweredNote(this.token, action)
    this.report(sending)
    await note.write(noted(transaction))
    try {
      await this.broadcast(transaction)
    } catch (error) {
      if (error instanceof UncertainError) onSent()
      else await note.resetTo(null)
      throw error
    }
    onSent()
    this.report(sent)
  }

  /**
   * Signs and sends what the `next` call needs. What there is to ask about an earlier call of that kind comes first:
   * afterwards the user has agreed to both, or the earlier one has lost its nonce to this transaction.
   */
  async sendBefore(next: StakeAction, action: StakeAction, transaction: PassingCall): Promise<void> {
    const note = new UnansweredNote(this.token, next)
    await this.sign(action, transaction, await note.read())
    const [, , sending, sent] = steps[action]
    this.report(sending)
    await this.broadcast(transaction)
    this.report(sent)
    await note.resetTo(null)
  }

  /** The whole road of a call that would move tokens again if it were repeated. */
  async signAndSendOnce(action: StakeAction, transaction: PassingCall, Amount: string | null): Promise<void> {
    const [, , sending, sent] = steps[action]
    const note = new UnansweredNote(this.token, action)
    const earlier = await note.read()
    await this.sign(action, transaction, earlier)
    this.report(sending)
    const call = noted(transaction, Amount)
    await note.write(call)
    try {
      await this.broadcast(transaction, transaction.Hash === earlier?.Hash)
    } catch (error) {
      // A server may refuse it and pass it on all the same. After a time-out the note may be that of the next action
      if (earlier && !(error instanceof UncertainError) && this.isRunning) await note.resetTo(earlier)
      throw error
    }
    this.noteTold = () => note.resetTo({ ...call, isTold: true })
    this.report(sent)
  }

  /** `isRepeat`: these very bytes went out before, so a refusal may only mean that the network has them. */
  private async broadcast(transaction: PassingCall, isRepeat = false): Promise<void> {
    const journal: Journal = { has: () => isRepeat, add: () => true, remove() {} }
    this.isBroadcasting = true
    const reply = await sendPayment(transaction, { journal, isWanted: () => this.isRunning }).catch(
      (error: unknown) => {
        // Nobody knows how far it got
        throw new UncertainError(`send tx error: ${reasonOf(error)}`, { cause: error })
      },
    )
    this.isBroadcasting = false
    if (reply.error && !reply.isUncertain)
      throw new Error(`send tx fail: ${reply.message}${reply.data ? ` (${reply.data})` : ''}`)
    this.token.GasToken?.expectNewBalance()
    sendAppEvent(APP_EVENT.hadSendStakeTransaction)
    if (reply.error) throw new UncertainError(_t('ApeStake.noAnswer'))
  }
}
