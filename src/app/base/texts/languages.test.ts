import { expect, test } from 'vitest'
import { packOf, type Texts } from './languages'

test('a group of texts that two files define is refused', () => {
  const shell: Texts = { common: { ok: ['OK', '好', '好', 'OK'] } }
  const payment: Texts = { common: { ok: ['Pay', '付款', '付款', '支払う'] } }
  expect(packOf({ payment }, 3)).toEqual({ 'common.ok': '支払う' })
  expect(() => packOf({ shell, payment }, 0)).toThrow('"common" stand in shell.ts and in payment.ts')
})
