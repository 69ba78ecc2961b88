import { BaseSequencer, type TestSpecification } from 'vitest/node'

/**
 * Chains first, while the app is built for the browser tests. They mostly wait for a node, so each begins beside a short file of
 * `src`. The other short ones fill up the end.
 */
export default class Order extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const bySize = await super.sort(files) // oxlint-disable-line unicorn/no-array-sort -- it is no array's
    const [chains, pages, short] = ['/test/chain/', '/test/e2e/', '/src/'].map((folder) =>
      bySize.filter(({ moduleId }) => moduleId.includes(folder)),
    )
    const first = chains!.flatMap((file) => [file, ...short!.splice(0, 1)])
    return [...first, ...pages!, ...short!]
  }
}
