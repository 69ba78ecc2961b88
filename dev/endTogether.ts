import type { ChildProcess } from 'node:child_process'

const signals = ['SIGINT', 'SIGTERM', 'SIGHUP'] as const
const programs = new Set<ChildProcess>()

function endAll() {
  for (const program of programs) program.kill()
}
function interrupted(signal: NodeJS.Signals) {
  endAll()
  process.kill(process.pid, signal)
}

/** Ends a program with this process, also when that is interrupted. */
export function endTogether(program: ChildProcess): void {
  if (programs.size === 0) {
    process.once('exit', endAll)
    for (const signal of signals) process.once(signal, interrupted)
  }
  programs.add(program)
  program.once('exit', () => {
    programs.delete(program)
    if (programs.size > 0) return
    process.off('exit', endAll)
    for (const signal of signals) process.off(signal, interrupted)
  })
}
