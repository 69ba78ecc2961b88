import { vi } from 'vitest'

/** A user who answers after a time limit: it ends whatever still runs against it then. */
export function thinkLonger(limit: number) {
  const [timers, cleared] = [vi.spyOn(globalThis, 'setTimeout'), vi.spyOn(globalThis, 'clearTimeout')]
  return async <Answer>(answer: Answer): Promise<Answer> => {
    await Promise.resolve() // the question is on the screen
    const { calls, results } = timers.mock
    for (const [index, [timeUp, ms]] of calls.entries())
      if (ms === limit && !cleared.mock.calls.some(([timer]) => timer === results[index]!.value)) timeUp()
    return answer
  }
}
