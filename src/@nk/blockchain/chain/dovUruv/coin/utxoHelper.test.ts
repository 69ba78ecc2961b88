import { expect, test } from 'vitest'
import { utxoHelper } from './utxoHelper'

const crystal = (claim: string, OwnerAddress = 'me') => ({ claim, OwnerAddress })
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
    .map(({ claim }) => claim)

test('pending transactions that spend each other are applied in any order', () => {
  const chain = [spend(['a'], ['b']), spend(['b'], ['c']), spend(['c'], ['d'])]
  expect(left(['a', 'x'], ...chain)).toEqual(['x', 'd'])
  expect(left(['a', 'x'], ...chain.toReversed())).toEqual(['x', 'd'])
})

test('thousands that spend each other, which a server may make up, don’t hold up the app', () => {
  const chain = Array.from({ length: 5000 }, (_, n) => spend([`${n}`], [`${n + 1}`]))
  expect(left(['0'], ...chain.toReversed())).toEqual(['5000'])
}, 4000)

test('one that the server counts already, or whose coins never appear, changes nothing', () => {
  expect(left(['b', 'x'], spend(['x'], ['b']))).toEqual(['b', 'x'])
  expect(left(['a'], spend(['unknown'], ['b']), spend(['a'], ['c']))).toEqual(['c'])
})
