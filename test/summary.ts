import type { Reporter, TestModule } from 'vitest/node'

/** Closes the run with why tests were skipped, and one plain line that CI reads. */
export default class Summary implements Reporter {
  onTestRunEnd(modules: readonly TestModule[]) {
    const results = modules.flatMap((module) => [...module.children.allTests()].map((test) => test.result()))
    for (const result of results) if (result.state === 'skipped' && result.note) console.log(`Skipped: ${result.note}`)
    const count = (state: string) => results.filter((result) => result.state === state).length
    console.log(`${count('passed')} passed, ${count('failed')} failed, ${count('skipped')} skipped`)
  }
}
