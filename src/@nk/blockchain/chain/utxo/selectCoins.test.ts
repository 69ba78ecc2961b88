import { describe, expect, it } from 'vitest'
import { mostFor, selectCoins } from './selectCoins'

const coins = (...values: number[]) => values.map((value, vout) => ({ txId: 'a', vout, value }))
const to = (value: string | number, address = '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2') => ({ address, value })
const taproot = 'bc1p0xlxvlhemja6c4dqv22uapctqupfhlxm9h8z3k2e72q4k9hcz7vqzk5jj0'

describe('Coin selection', () => {
  it.each([
    ['one coin that is enough', coins(5000, 90000, 20000), [to(10000)], 10, { dust: 546 }, [20000], [10000, 7740]],
    [
      'the largest when none is enough',
      coins(5000, 9000, 8000),
      [to(12000)],
      1,
      { dust: 546 },
      [9000, 8000],
      [12000, 4626],
    ],
    ['change of 545 joins the fee', coins(10771), [to(10000)], 1, { dust: 546 }, [10771], [10000]],
    ['change of 546 stays', coins(10772), [to(10000)], 1, { dust: 546 }, [10772], [10000, 546]],
    [
      'amounts as text are summed, not joined',
      coins(5000),
      [to('1000'), to('2000')],
      1,
      { dust: 546 },
      [5000],
      [1000, 2000, 1740],
    ],
    ['no fee', coins(500), [to(500)], 0, { dust: 546 }, [500], [500]],
    [
      'longer inputs and extra bytes',
      coins(10000),
      [to(5000)],
      1,
      { dust: 546, inputBytes: 300, extraBytes: 31 },
      [10000],
      [5000, 4591],
    ],
    ['a longer output', coins(10000), [to(5000, taproot)], 1, { dust: 546 }, [10000], [5000, 4765]],
  ])('%s', (_, candidates, targets, rate, options, spent, paid) => {
    const { inputs, outputs, fee } = selectCoins(candidates, targets, rate, options)
    expect(inputs!.map(({ value }) => value)).toEqual(spent)
    expect(outputs!.map(({ value }) => Number(value))).toEqual(paid)
    expect(outputs!.map(({ address }) => address)).toEqual(
      [...targets.map((x) => x.address), undefined].slice(0, paid.length),
    )
    expect(fee).toBe(BigInt(spent.reduce((a, b) => a + b) - paid.reduce((a, b) => a + b)))
  })

  it('puts the coin that must be spent first, whatever else it takes', () => {
    const [small, large] = coins(546, 90000) as [ReturnType<typeof coins>[0], ReturnType<typeof coins>[0]]
    expect(selectCoins([large, small], [to(546)], 2, { dust: 546, must: small }).inputs).toEqual([small, large])
    expect(selectCoins([large, small], [to(546)], 2, { dust: 546, must: large }).inputs).toEqual([large])
    expect(selectCoins([large, small], [to(95000)], 2, { dust: 546, must: large }).inputs).toBeUndefined() // never twice
  })

  it('takes a doubtful coin only where the others are not enough, and then none that costs more than it brings', () => {
    const [large, close, fair, ...dust] = coins(9_000_000, 55_000, 60_000, ...Array<number>(50).fill(1000))
    const all = [{ ...large!, doubt: 2 }, { ...close!, doubt: 1 }, fair!, ...dust]
    const valuesFor = (amount: number) =>
      selectCoins(all, [to(amount)], 20, { dust: 546 }).inputs!.map(({ value }) => value)
    expect([valuesFor(50_000), valuesFor(5_000_000)]).toEqual([[60_000], [9_000_000]])
  })

  it('answers without inputs when the fee cannot be paid', () => {
    expect(selectCoins(coins(10000), [to(10000)], 1, { dust: 546 }).inputs).toBeUndefined()
    expect(selectCoins([], [to(0)], 0, { dust: 546 }).inputs).toBeUndefined()
  })

  it('tells what fits where it takes more coins than nodes pass on in one transaction', () => {
    const dust = coins(...Array<number>(800).fill(10_000))
    const { inputs, most } = selectCoins(dust, [to(7_000_000)], 1, { dust: 546 })
    expect(inputs).toBeUndefined()
    const partly = selectCoins(dust, [to(Number(most))], 1, { dust: 546 })
    expect(partly.inputs!.length * 148).toBeLessThan(100_000)
    expect(selectCoins(dust, [to(Number(most) + 1)], 1, { dust: 546 }).inputs).toBeUndefined()
  })

  it.each([
    [coins(5000, 90000, 20000), 10],
    [coins(90000, 500, 400), 7.3],
    [coins(...Array<number>(800).fill(10_000)), 1],
  ])('tells the most that can go, and not one more', (candidates, rate) => {
    const most = mostFor(to(0).address, candidates, [to(3000)], rate)
    const paid = (value: bigint) => selectCoins(candidates, [to(3000), to(String(value))], rate, { dust: 546 }).inputs
    expect([!!paid(most), !!paid(most + 1n)]).toEqual([true, false])
  })

  it('adds amounts beyond exact numbers', () => {
    const whale = [{ txId: 'a', vout: 0, value: '9007199254740993' }]
    const { outputs } = selectCoins(whale, [to('9007199254740000')], 0, { dust: 546 })
    expect(outputs!.map(({ value }) => value)).toEqual([9007199254740000n, 993n])
  })
})
