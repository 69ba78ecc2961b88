import { createDecipheriv } from 'node:crypto'
import { AppConfig } from '@core/globals'
import { openWorld } from '@test/world'
import { expect, test } from 'vitest'
import { deFiBusinessUtil } from './deFiBusinessUtil'

test('the build offers its five pairs, and opens with one', async () => {
  await openWorld({ url: 'https://servers' })
  const pairs = await AppConfig.SupportT2TDExchangeSettings
  expect(pairs.map(({ FromTokenInfo, ToTokenInfo }) => `${FromTokenInfo.Symbol} > ${ToTokenInfo.Symbol}`)).toEqual([
    'USDT (OMNI) > ZUL-OKU',
    'USDT (ERC20) > ZUL-OKU',
    'USDT (TRC20) > ZUL-OKU',
    'OKU-ZUL (ERC20) > ZUL-OKU',
    'ZUL-OKU > OKU-ZUL (ERC20)',
  ])
  expect(pairs.map(({ Default }) => Default)).toEqual([undefined, undefined, undefined, undefined, true])
  expect(pairs[0]!.ServerAPI).toEqual(['https://servers/exchange/api'])
})

test('the server of the DeFi pages can read what it is asked', async () => {
  await openWorld()
  const { parameterKey, accessId } = AppConfig.Settings.defi
  const decipher = createDecipheriv(`aes-${parameterKey.length * 8}-ecb`, parameterKey, null)
  const text = new deFiBusinessUtil().getDeFiListUrlParams().parameter_data
  const asked = JSON.parse(decipher.update(text, 'base64', 'utf8') + decipher.final('utf8'))
  expect(asked).toEqual({ method: 'get_financials', sid: accessId, wallet_type: 'rureri' })
})
