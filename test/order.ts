import { BaseSequencer, type TestSpecification } from 'vitest/node'

/**
 * Chains first, while the app is built for the browser tests. They mostly wait for a node, so the others begin beside browsers,
 * which keep the machine busy. The short ones in `src` fill up the end.
 */
export default class Order extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const bySize = await super.sort(files) // oxlint-disable-line unicorn/no-array-sort -- it is no array's
    const { root, maxWorkers } = this.ctx.config
    const inFolder = (folder: string) => bySize.filter(({ moduleId }) => moduleId.startsWith(root + folder))
    const chains = inFolder('/test/chain/')
    const pages = inFolder('/test/e2e/')
    const first = chains.splice(0, Number(maxWorkers))
    const mixed = chains.flatMap((chain) => [chain, ...pages.splice(0, 1)])
    return [...first, ...mixed, ...pages, ...inFolder('/src/')]
  }
}
