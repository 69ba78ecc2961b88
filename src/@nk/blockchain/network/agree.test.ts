import { expect, test } from 'vitest'
import { agreeing } from './agree'

const ask = (...answers: (number | null)[]) =>
  agreeing(answers, async (answer) => answer ?? Promise.reject(new Error('no answer')))

test.each([
  [[8, 8], { answer: 8, server: null }],
  [[11, 8, 8], { answer: 8, server: null }],
  [[11, 8], null],
  [[null, 8], { answer: 8, server: 8 }],
  [[8], { answer: 8, server: 8 }],
])('servers that answer %j', async (answers, agreed) => {
  expect(await ask(...answers)).toEqual(agreed)
})

test('where none answers, the reason of the first is told', async () => {
  await expect(ask(null, null)).rejects.toThrow('no answer')
})
