import { BaseSequencer, type TestSpecification } from 'vitest/node'

/**
 * Chains first, while the app is built for the browser tests. They mostly wait for a node, so the others begin beside browsers,
 * which keep the machine busy. The others are short and fill up the end.
 */
export default class Order extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const bySize = await super.sort(files) // oxlint-disable-line unicorn/no-array-sort -- it is no array's
    const { root, maxWorkers } = this.ctx.config
    const isIn = (folder: string) => (file: TestSpecification) => file.moduleId.startsWith(root + folder)
    const [isOfChain, isOfPages] = [isIn('/test/chain/'), isIn('/test/e2e/')]
    const chains = bySize.filter(isOfChain)
    const pages = bySize.filter(isOfPages)
    const others = bySize.filter((file) => !isOfChain(file) && !isOfPages(file))
    const first = chains.splice(0, Number(maxWorkers))
    const mixed = chains.flatMap((chain) => [chain, ...pages.splice(0, 1)])
    return [...first, ...mixed, ...pages, ...others]
  }
}
