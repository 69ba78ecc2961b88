import { BaseSequencer, type TestSpecification } from 'vitest/node'

const folders = ['/test/chain/', '/test/e2e/', '/src/']
const turnOf = ({ moduleId }: TestSpecification) => folders.findIndex((folder) => moduleId.includes(folder))

/** Chains first, while the app is built for the browser tests. The short ones in `src` fill up the end. */
export default class Order extends BaseSequencer {
  override async sort(files: TestSpecification[]) {
    const bySize = await super.sort(files) // oxlint-disable-line unicorn/no-array-sort -- it is no array's
    return bySize.toSorted((a, b) => turnOf(a) - turnOf(b))
  }
}
