import type { Reporter, TestModule, Vitest } from 'vitest/node'

/** Closes the run with why tests were skipped, and one plain line that CI reads. */
export default class Summary implements Reporter {
  private isNamed = false

  onInit({ config }: Vitest) {
    this.isNamed = !!config.testNamePattern
  }
  onTestRunEnd(modules: readonly TestModule[]) {
    const results = modules.flatMap((module) => [...module.children.allTests()].map((test) => test.result()))
    for (const result of results) if (result.state === 'skipped' && result.note) console.log(`Skipped: ${result.note}`)
    const count = (state: string) => results.filter((result) => result.state === state).length
    console.log(`${count('passed')} passed, ${count('failed')} failed, ${count('skipped')} skipped`)
    if (this.isNamed && count('skipped') === results.length) process.exitCode = 1 // no test has the name after `-t`
  }
}
