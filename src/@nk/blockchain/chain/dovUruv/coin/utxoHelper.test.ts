import { expect, test } from 'vitest'
import { utxoHelper } from './utxoHelper'

const crystal = (name: string, OwnerAddress = 'me') => ({
  name,
  OwnerAddress,
  isSameUtxo: (other: object) => 'name' in other && other.name === name,
})
const spend = (inputs: string[], outputs: string[]) => ({
  InputCrystals: inputs.map((name) => crystal(name)),
  OutputCrystals: [crystal('paid', 'other'), ...outputs.map((name) => crystal(name))],
})
const left = (confirmed: string[], ...pool: ReturnType<typeof spend>[]) =>
  new utxoHelper<ReturnType<typeof crystal>>('me')
    .manualResetUtxo(
      confirmed.map((name) => crystal(name)),
      pool,
    )
    .map(({ name }) => name)

test('pending transactions that spend each other are applied in any order', () => {
  const chain = [spend(['a'], ['b']), spend(['b'], ['c']), spend(['c'], ['d'])]
  expect(left(['a', 'x'], ...chain)).toEqual(['x', 'd'])
  expect(left(['a', 'x'], ...chain.toReversed())).toEqual(['x', 'd'])
})

test('one that the server counts already, or whose coins never appear, changes nothing', () => {
  expect(left(['b', 'x'], spend(['x'], ['b']))).toEqual(['b', 'x'])
  expect(left(['a'], spend(['unknown'], ['b']), spend(['a'], ['c']))).toEqual(['c'])
})
