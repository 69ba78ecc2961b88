import { Tools } from '@core/tools'

/** Keeps an action from running twice at once. */
export class ActionLocker {
  readonly actionID = Tools.genUUID(8)
  private locked = false

  get isLocked(): boolean {
    return this.locked
  }
  lock(): void {
    this.locked = true
  }
  unlock(): void {
    this.locked = false
  }

  /** The action unlocks when its work has ended, whatever its end. Does nothing while locked. */
  lockRun(action?: () => void): void {
    if (!action || this.locked) return
    this.lock()
    action()
  }

  async asyncLockRun<T>(action?: () => Promise<T>): Promise<T> {
    if (!action) return Promise.reject('Reject: Action is null!')
    if (this.locked) return Promise.reject(`Reject: Action(${this.actionID}) is locked!`)
    this.lock()
    try {
      return await action()
    } finally {
      this.unlock()
    }
  }
}
