import { StoreMgr } from '@core/globals'
import { Tools } from '@core/tools'
import { notNoted } from '@nk/blockchain/payment/journals'
import type { StakeToken } from './StakeReader'
import type { StakeAction, UnansweredCall } from './states'

/**
 * Staking transactions join no history: only this note stops a second stake after a lost answer or a crash, or while the first
 * waits for its block: until then the contracts tell what was there before, and the second could fail at the cost of its fee. It
 * is on disk from before the broadcast until the contracts show a registration, or the next action of its kind takes its place.
 */
export class UnansweredNote {
  private readonly key: string

  /** By address and not by wallet: two wallets may hold the same one. */
  constructor({ BelongToChain, Address }: StakeToken, action: StakeAction) {
    this.key = `ApeStake:${BelongToChain}:${Address}:${action}`
  }

  async read(): Promise<UnansweredCall | null> {
    const text = await StoreMgr.AppAsyncStore.load({ key: this.key }).catch(() => null) // nothing stored
    return Tools.JSONParse<UnansweredCall>(text)
  }

  async write(call: UnansweredCall): Promise<void> {
    try {
      await StoreMgr.AppAsyncStore.save({ key: this.key, data: JSON.stringify(call) })
    } catch (cause) {
      throw new Error(notNoted(cause), { cause })
    }
  }

  /** Never rejects: a note that stays costs one question too many. */
  async resetTo(call: UnansweredCall | null): Promise<void> {
    const change = call ? this.write(call) : StoreMgr.AppAsyncStore.remove({ key: this.key })
    await change.catch((error: unknown) => console.error('the note of a staking call stays: ', error))
  }
}
