import type { ChildProcess } from 'node:child_process'

const signals = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const

/** Ends a program with this process, also when that is interrupted. */
export function endTogether(program: ChildProcess): void {
  const end = () => void program.kill()
  const interrupted = (signal: NodeJS.Signals) => {
    end()
    process.kill(process.pid, signal)
  }
  process.once('exit', end)
  for (const signal of signals) process.once(signal, interrupted)
  program.once('exit', () => {
    process.off('exit', end)
    for (const signal of signals) process.off(signal, interrupted)
  })
}
